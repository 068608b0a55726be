-- The games of a match between teams are drawn anew as long as none of them was played, whatever others have played.
create or replace function public.keep_played_round() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' and (
      tg_table_name = 'event_team_matches' and exists (select from public.event_team_matches
        where event_id = old.event_id and round = old.round and (result is not null or disputed))
      or tg_table_name = 'event_pairings' and exists (select from public.event_pairings g
        join public.events e on e.id = g.event_id and e.pairing <> 'open'
        where g.event_id = old.event_id and g.round = old.round
          and g.match_id is not distinct from (to_jsonb(old) ->> 'match_id')::uuid
          and (g.result is not null or g.disputed))) then
    raise exception 'A game of this round was played, so the round stays.' using hint = 'round_played';
  end if;
  return old;
end $$;
