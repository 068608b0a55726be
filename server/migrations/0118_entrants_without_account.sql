-- Whoever deletes their account has left the events that still run. Their entry was paired on, and its opponents met nobody.
create function public.drop_forgotten() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.event_players set dropped = true
    where id = new.id and exists (select from public.events
      where id = new.event_id and status in ('setup', 'active'));
  return null;
end $$;
revoke execute on function public.drop_forgotten from public, anon, authenticated;
create trigger drop_forgotten after update of user_id on public.event_players
  for each row when (old.user_id is not null and new.user_id is null) execute function public.drop_forgotten();
