-- A card tells where its venue is: friends' games are in the feed wherever they were played, and not all of them near.
create or replace view rights.cards as
  select f.id, f.author_id, p.username as author_handle, p.display_name as author_name, f.kind, f.visibility,
    f.club_id, c.name as club_name, v.id as venue_id, v.name as venue_name, e.id as event_id,
    e.name as event_name, f.payload, f.created_at, v.lat as venue_lat, v.lng as venue_lng
  from public.feed_items f
  left join public.profiles p on p.id = f.author_id
    and (p.discoverable or p.id = (select auth.uid()) or p.id in (select rights.known_players()))
  left join public.clubs c on c.id = f.club_id
  left join public.venues v on v.id = f.venue_id and v.visibility = 'public'
  left join public.events e on e.id = f.event_id
    and (not e.private or e.id in (select rights.open_events()))
  where f.visibility = 'public' or f.author_id = (select auth.uid())
    or f.visibility = 'friends' and f.author_id in (select rights.friends())
    or f.visibility = 'club' and f.club_id in (select rights.clubs_as('owner', 'admin', 'member'));
