-- An event is looked for where its venue is, also once that gets its pin or another one. A home's pin nobody learns.
create function public.move_events() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.events set lat = new.lat, lng = new.lng
    where venue_id = new.id and (lat, lng) is not distinct from (old.lat, old.lng);
  return null;
end $$;
create trigger move_events after update of lat, lng on public.venues
  for each row when (new.visibility = 'public' and (new.lat, new.lng) is distinct from (old.lat, old.lng))
  execute function public.move_events();
revoke execute on function public.move_events from public, anon, authenticated;

-- Events that were stored with the pin of a home forget it.
update public.events e set lat = null, lng = null from public.venues v
  where v.id = e.venue_id and v.visibility = 'private' and (e.lat, e.lng) = (v.lat, v.lng);
