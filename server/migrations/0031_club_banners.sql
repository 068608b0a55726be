-- A game for friends or for everybody can stand under a club's banner, too. That lets nobody else read it, and it
-- outlives the club.
alter table public.feed_items
  drop constraint feed_items_check,
  add constraint feed_items_check check (visibility <> 'club' or club_id is not null);

create function public.take_banner_down() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.feed_items set club_id = null where club_id = old.id and visibility <> 'club';
  return old;
end $$;
create trigger take_banner_down before delete on public.clubs
  for each row execute function public.take_banner_down();
revoke execute on function public.take_banner_down from public, anon, authenticated;

create or replace view rights.cards as
  select f.id, f.author_id, p.username as author_handle, p.display_name as author_name, f.kind, f.visibility,
    f.club_id, c.name as club_name, v.id as venue_id, v.name as venue_name, e.id as event_id,
    e.name as event_name, f.payload, f.created_at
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

create or replace function public.share_game(p_game_key text, p_visibility text, p_payload jsonb,
  p_venue uuid default null, p_club uuid default null, p_event uuid default null) returns public.feed_items
language plpgsql security definer set search_path = '' as $$
declare
  -- A club that the player has left, a venue that is gone or that somebody else keeps to themselves: left out.
  club uuid := (select p_club where p_club in (select rights.clubs_as('owner', 'admin', 'member')));
  venue uuid := (select id from public.venues
    where id = p_venue and (visibility = 'public' or created_by = auth.uid()));
  item public.feed_items;
begin
  if p_visibility = 'club' and club is null then
    raise exception 'You are not a member of that club.' using hint = 'not_a_member';
  end if;
  if jsonb_typeof(p_payload) is distinct from 'object' or length(p_game_key) between 1 and 64 is not true
      or p_visibility in ('public', 'friends', 'club') is not true then
    raise exception 'Could not share: bad card.' using hint = 'bad_card';
  end if;
  if octet_length(p_payload::text) > 16384 then
    raise exception 'Could not share: card too large.' using hint = 'card_too_large';
  end if;
  -- The name of a known venue is read where the card is shown, by who may read it.
  if p_venue is not null then
    p_payload := p_payload - 'venueName';
  end if;
  insert into public.feed_items (author_id, game_key, visibility, club_id, venue_id, event_id, payload)
    values (auth.uid(), p_game_key, p_visibility, club, venue, p_event, p_payload)
    on conflict (author_id, game_key) do update set
      visibility = excluded.visibility, club_id = excluded.club_id, venue_id = excluded.venue_id,
      event_id = excluded.event_id, payload = excluded.payload
    returning * into item;
  return item;
end $$;
