-- Everybody can read where an event is pinned. A home's pin stays its player's own, also where an older app sends it
-- along with the event.
create function public.hide_home() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.venues where id = new.venue_id and visibility = 'private') then
    new.lat := null;
    new.lng := null;
  end if;
  return new;
end $$;
create trigger hide_home before insert or update of venue_id, lat, lng on public.events
  for each row when (new.venue_id is not null) execute function public.hide_home();
revoke execute on function public.hide_home from public, anon, authenticated;

-- Who searched around their home and added a venue has pinned that there, too. With up to four decimals it is no home
-- but the middle of a city, which venues may share.
update public.venues v set lat = null, lng = null from public.venues home
  where v.visibility = 'public' and home.visibility = 'private' and home.created_by = v.created_by
    and (home.lat, home.lng) = (v.lat, v.lng) and home.lat::numeric <> round(home.lat::numeric, 4);

-- Stored events forget homes that were pinned anew since, or are gone with their players: of a venue that is gone
-- nobody can tell whether it was one.
update public.events set lat = null, lng = null
  where lat is not null and not exists (select from public.venues where id = venue_id and visibility = 'public');
