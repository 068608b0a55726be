-- Recent games call their players as their entries do: of a deleted account they showed the name.
create function public.rename_in_results() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.game_results r set data = r.data || jsonb_build_object(
      case when r.first_seat = (g.p1 = new.id) then 'myName' else 'opponentName' end, new.name)
    from public.event_pairings g where g.id = r.pairing_id and new.id in (g.p1, g.p2);
  return null;
end $$;
revoke execute on function public.rename_in_results from public, anon, authenticated;
create trigger rename_in_results after update on public.event_players
  for each row when (old.name <> new.name) execute function public.rename_in_results();

update public.game_results r set data = r.data || jsonb_build_object('myName', mine.name, 'opponentName', theirs.name)
  from public.event_pairings g, public.event_players mine, public.event_players theirs
  where g.id = r.pairing_id and mine.id = case when r.first_seat then g.p1 else g.p2 end
    and theirs.id = case when r.first_seat then g.p2 else g.p1 end;
