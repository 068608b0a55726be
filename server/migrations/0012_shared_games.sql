create table public.feed_items (
  id uuid primary key default gen_random_uuid(),
  author_id uuid not null references auth.users on delete cascade,
  kind text not null default 'game',
  game_key text check (length(game_key) between 1 and 64),
  visibility text not null check (visibility in ('public', 'friends', 'club')),
  club_id uuid references public.clubs on delete cascade,
  venue_id uuid references public.venues on delete set null,
  event_id uuid,
  payload jsonb not null,
  created_at timestamptz not null default now(),
  check ((visibility = 'club') = (club_id is not null)),
  unique (author_id, game_key)
);
create index on public.feed_items (created_at desc);
create index on public.feed_items (club_id);
create index on public.feed_items (venue_id);

alter table public.feed_items enable row level security;
revoke all on public.feed_items from anon, authenticated;
grant select, delete on public.feed_items to authenticated;
create policy "own: select" on public.feed_items for select to authenticated
  using (author_id = (select auth.uid()));
create policy "own: delete" on public.feed_items for delete to authenticated
  using (author_id = (select auth.uid()));

-- The cards that the user may see, with the names that go with them. No private venue is named.
create view rights.cards as
  select f.id, f.author_id, p.username as author_handle, p.display_name as author_name, f.kind, f.visibility,
    f.club_id, c.name as club_name, v.id as venue_id, v.name as venue_name, f.event_id,
    null::text as event_name, f.payload, f.created_at
  from public.feed_items f
  left join public.profiles p on p.id = f.author_id
    and (p.discoverable or p.id = (select auth.uid()) or p.id in (select rights.known_players()))
  left join public.clubs c on c.id = f.club_id
  left join public.venues v on v.id = f.venue_id and v.visibility = 'public'
  where f.visibility = 'public' or f.author_id = (select auth.uid())
    or f.visibility = 'friends' and f.author_id in (select rights.friends())
    or f.club_id in (select rights.clubs_as('owner', 'admin', 'member'));

create function public.share_game(p_game_key text, p_visibility text, p_payload jsonb, p_venue uuid default null,
  p_club uuid default null, p_event uuid default null) returns public.feed_items
language plpgsql security definer set search_path = '' as $$
declare
  club uuid := case p_visibility when 'club' then p_club end;
  -- A venue that is gone, or that somebody else keeps to themselves, is left out.
  venue uuid := (select id from public.venues
    where id = p_venue and (visibility = 'public' or created_by = auth.uid()));
  item public.feed_items;
begin
  if p_visibility = 'club' and (club in (select rights.clubs_as('owner', 'admin', 'member'))) is not true then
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

-- ---- Places ----

-- The public venues around a place. The index finds the zone, a comparison the box, and only there is measured.
create function rights.venues_near(p_lat float8, p_lng float8, p_radius_km float8)
returns table (venue_id uuid, km float8)
language sql stable security definer set search_path = '' as $$
  with place as (
    select degrees(p_radius_km / 6371) as up,
      case when abs(p_lat) + degrees(p_radius_km / 6371) >= 90 then 180
        else degrees(asin(sin(p_radius_km / 6371) / cos(radians(p_lat)))) end as across
  ), boxed as materialized (
    select v.id, radians(v.lat) as lat, radians(v.lng) as lng from public.venues v, place
    where v.visibility = 'public' and v.lat between p_lat - up and p_lat + up
      and (abs(v.lng - p_lng) <= across or abs(v.lng - p_lng) >= 360 - across)
  ), measured as (
    select id, 2 * 6371 * asin(sqrt(least(1, sin((lat - radians(p_lat)) / 2) ^ 2
      + cos(lat) * cos(radians(p_lat)) * sin((lng - radians(p_lng)) / 2) ^ 2))) as km
    from boxed
  )
  select id, km from measured where km <= p_radius_km
$$;

create function public.nearby(p_lat float8, p_lng float8, p_radius_km float8)
returns table (kind text, id uuid, name text, sub text, km float8)
language sql stable security definer set search_path = '' as $$
  with near as materialized (
    select * from rights.venues_near(p_lat, p_lng, p_radius_km) order by km limit 60
  )
  select 'venue', v.id, v.name, v.city, n.km from near n join public.venues v on v.id = n.venue_id
  union all
  select 'club', c.id, c.name, '@' || c.handle, n.km from near n join public.clubs c on c.home_venue_id = n.venue_id
  order by 5, 1 limit 60
$$;

-- ---- The feed ----

-- Around a place, strangers' games count only where they were played there.
create function public.community_feed(p_lat float8 default null, p_lng float8 default null,
  p_radius_km float8 default null, p_since timestamptz default null, p_limit int default 60,
  p_author uuid default null) returns setof rights.cards
language sql stable security definer set search_path = '' as $$
  select * from rights.cards c
  where (p_author is null or c.author_id = p_author) and (p_since is null or c.created_at > p_since)
    and (p_lat is null or p_lng is null or p_radius_km is null
      or c.visibility = 'club' or c.author_id = auth.uid() or c.author_id in (select rights.friends())
      or c.venue_id in (select venue_id from rights.venues_near(p_lat, p_lng, p_radius_km)))
  order by c.created_at desc limit least(greatest(coalesce(p_limit, 60), 0), 200)
$$;

create function public.community_game(p_id uuid) returns setof rights.cards
language sql stable security definer set search_path = '' as $$ select * from rights.cards where id = p_id $$;

-- The battle behind a card, as its author's log has it: how it went, and nothing of lists, notes or rooms.
create function public.community_game_record(p_id uuid) returns json
language sql stable security definer set search_path = '' as $$
  select (select json_object_agg(key, value) from json_each(case json_typeof(b.data) when 'object' then b.data end)
    where key in (
    'date', 'myName', 'opponentName', 'myFactionId', 'opponentFactionId', 'myPartnerFactionId',
    'opponentPartnerFactionId', 'rosterName', 'myDetachments', 'opponentDetachments', 'doubles', 'result',
    'conceded', 'myScore', 'opponentScore', 'primaryMission', 'opponentPrimaryMission', 'secondaryMission',
    'twist', 'pointsLimit', 'gameType', 'firstTurn', 'defender', 'roundsPlayed', 'primaryByRound',
    'secondaryEvents', 'cpLog', 'destroyedLog', 'armyChoices'))
  from rights.cards c join public.feed_items f on f.id = c.id
  join public.battles b on b.user_id = f.author_id and b.id = f.game_key and not b.deleted
  where c.id = p_id
$$;

revoke execute on function
  public.share_game, public.nearby, public.community_feed, public.community_game, public.community_game_record
  from public, anon, authenticated;
grant execute on function
  public.nearby, public.community_feed, public.community_game, public.community_game_record
  to anon, authenticated;
grant execute on function public.share_game to authenticated;
