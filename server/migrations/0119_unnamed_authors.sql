-- Whose profile a reader may not see is “A player” on their card. The game behind it named them all the same.
create or replace view rights.cards as
  select f.id, f.author_id, p.username as author_handle, p.display_name as author_name, f.kind, f.visibility,
    f.club_id, c.name as club_name, v.id as venue_id, v.name as venue_name, e.id as event_id,
    e.name as event_name, case when p.id is null then f.payload - 'myName' else f.payload end as payload,
    f.created_at, v.lat as venue_lat, v.lng as venue_lng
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

-- The log of a battle without the teammates whose calls are in it.
create function rights.unnamed_log(p_log json) returns json
language sql immutable set search_path = '' as $$
  select coalesce(json_agg(entry - 'by' - 'owner'), '[]')
  from jsonb_path_query(p_log::jsonb, '$[*] ? (@.type() == "object")') entry
$$;
revoke execute on function rights.unnamed_log from public, anon, authenticated;

create or replace function public.community_game_record(p_id uuid) returns json
language sql stable security definer set search_path = '' as $$
  select (select json_object_agg(key, case when key in ('cpLog', 'armyChoices') and not named
      then rights.unnamed_log(value) else value end)
    from json_each(case json_typeof(b.data) when 'object' then b.data end)
    where key in (
    'date', 'opponentName', 'myFactionId', 'opponentFactionId', 'myPartnerFactionId',
    'opponentPartnerFactionId', 'rosterName', 'myDetachments', 'opponentDetachments', 'doubles', 'result',
    'conceded', 'myScore', 'opponentScore', 'primaryMission', 'opponentPrimaryMission', 'secondaryMission',
    'twist', 'pointsLimit', 'gameType', 'firstTurn', 'defender', 'roundsPlayed', 'primaryByRound',
    'secondaryEvents', 'cpLog', 'destroyedLog', 'armyChoices')
    or key = 'myName' and named)
  from rights.cards c join public.feed_items f on f.id = c.id
  join public.battles b on b.user_id = f.author_id and b.id = f.game_key and not b.deleted
  cross join lateral (select num_nonnulls(c.author_handle, c.author_name) > 0 as named) author
  where c.id = p_id
$$;
