-- ---- Two teams pair their players ----

-- A match has games of its own event only.
alter table public.event_team_matches add unique (id, event_id);
alter table public.event_pairings drop constraint event_pairings_match_id_fkey,
  add foreign key (match_id, event_id) references public.event_team_matches (id, event_id) on delete cascade not valid;

-- Whoever has dropped out or left the team is its captain no more. For a team without a captain, or whose captain has
-- no account, chooses whoever runs the event. What only one team has reported ends no pairing.
create function rights.chooses_for(p_team uuid, p_match uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.event_team_matches m
    join public.event_teams t on t.id = p_team and t.id in (m.t1, m.t2)
    left join public.event_players p on p.id = t.captain_id and p.team_id = t.id and not p.dropped
    where m.id = p_match and m.t2 is not null and not m.organizer_ruled
      and (m.t1_report = m.t2_report) is not true
      and case when p.user_id is null then m.event_id in (select rights.run_events()) else p.user_id = auth.uid() end)
$$;
drop policy "its captain" on public.event_ritual_bids;
drop function rights.captained;
create policy "who chooses for the team" on public.event_ritual_bids for insert to authenticated
  with check (rights.chooses_for(team_id, match_id));

-- Who is left to play a match for its teams. Whoever came from another team may have a game of the round already.
create function rights.line_up(p_match uuid) returns table (player_id uuid, team_id uuid)
language sql stable security definer set search_path = '' as $$
  select p.id, p.team_id from public.event_team_matches m
  join public.event_players p on p.team_id in (m.t1, m.t2) and not p.dropped
  where m.id = p_match and not exists (select from public.event_pairings g
    where g.event_id = m.event_id and g.round = m.round and p.id in (g.p1, g.p2))
$$;

-- Both teams make one choice after the other: whoever tried a later one early could find out what is still hidden.
-- A team chooses its own players who have no game yet, of the Attackers one that the other team has offered.
create function public.check_choice() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  steps text[] := array['defender', 'attackers', 'choice', 'layout'];
  turn int := array_position(steps, new.step);
  choosable jsonb;
begin
  -- Of two last choices at the same moment the later one finds both.
  perform rights.hold_running_event(event_id) from public.event_team_matches where id = new.match_id;
  choosable := case new.step
    when 'layout' then '["A", "B", "C"]'
    when 'choice' then (select value from public.event_ritual_bids where match_id = new.match_id
      and team_id <> new.team_id and module_index = new.module_index and step = 'attackers')
    else (select jsonb_agg(player_id) from rights.line_up(new.match_id) p where team_id = new.team_id
      and not exists (select from public.event_ritual_bids b where b.match_id = new.match_id
        and b.step = case b.team_id when new.team_id then 'defender' else 'choice' end
        and (b.module_index, b.step) <> (new.module_index, new.step) and b.value ? p.player_id::text)) end;
  if (new.value <@ choosable and jsonb_array_length(new.value) = case new.step when 'attackers' then 2 else 1 end
      and new.value -> 0 is distinct from new.value -> 1
      and (select count(*) from sent) = 1
      and 8 * new.module_index + 2 * (turn - 1) = (select count(*) from public.event_ritual_bids
        where match_id = new.match_id and (module_index, array_position(steps, step)) < (new.module_index, turn)))
      is not true then
    raise exception 'The team can’t choose that.' using errcode = '22023';
  end if;
  return null;
end $$;
create trigger check_choice after insert on public.event_ritual_bids referencing new table as sent
  for each row execute function public.check_choice();

-- With the last choice the games of the match stand, for both teams at once.
create function public.place_games() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  match public.event_team_matches;
  sizes int[];
  last_module int;
begin
  select * into match from public.event_team_matches where id = new.match_id;
  select array[count(*) filter (where team_id = match.t1), count(*) filter (where team_id = match.t2)] into sizes
    from rights.line_up(match.id);
  last_module := (sizes[1] - 3) / 2;
  if sizes[1] <> sizes[2] or sizes[1] not between 3 and 8
      or 8 * (last_module + 1) > (select count(*) from public.event_ritual_bids where match_id = match.id) then
    return null;
  end if;
  -- They lie side by side, from the table of the match on or where the next ones are free.
  with taken as (select table_no from public.event_pairings where event_id = match.event_id and round = match.round)
  select min(place) into match.table_no
    from (select coalesce(match.table_no, 1) union select table_no + 1 from taken) places (place)
    where place >= coalesce(match.table_no, 1)
      and not exists (select from taken where table_no between place and place + sizes[1] - 1);
  -- What was reported before tells nothing of them.
  update public.event_team_matches set table_no = match.table_no, status = 'pending', result = null, disputed = false,
    t1_score = null, t2_score = null, t1_report = null, t2_report = null where id = match.id;
  insert into public.event_pairings (event_id, round, table_no, stage, layout, p1, p2, match_id, role)
    with choices as (
      select module_index, team_id = match.t2 as second, jsonb_object_agg(step, value -> 0) as made
      from public.event_ritual_bids where match_id = match.id group by 1, 2)
    select match.event_id, match.round, match.table_no - 1 + row_number() over (order by module_index, second), 'swiss',
      made ->> 'layout',
      (made ->> case when second then 'choice' else 'defender' end)::uuid,
      (made ->> case when second then 'defender' else 'choice' end)::uuid,
      match.id, case module_index when last_module then 'main' else 'skirmish' end
    from choices;
  -- Whoever is left plays, too: first the two whom the last module refused, then the champions.
  insert into public.event_pairings (event_id, round, table_no, stage, layout, p1, p2, match_id, role)
    with others as (
      select player_id, team_id, exists (select from public.event_ritual_bids where match_id = match.id
        and module_index = last_module and step = 'attackers' and value ? player_id::text) as refused
      from rights.line_up(match.id))
    select match.event_id, match.round,
      match.table_no - 1 + sizes[1] - case when one.refused and sizes[1] % 2 = 0 then 1 else 0 end, 'swiss',
      (array['A', 'B', 'C'])[(match.round - 1) % 3 + 1], one.player_id, two.player_id, match.id,
      case when one.refused then 'refused' else 'champion' end
    from others one join others two on two.refused = one.refused
    where one.team_id = match.t1 and two.team_id = match.t2;
  return null;
end $$;
create trigger place_games after insert on public.event_ritual_bids
  for each row execute function public.place_games();

-- How many choices there are follows from the players. Once others play for a team, both teams choose anew, unless the
-- games stand.
create function public.drop_choices() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- A last choice at the same moment comes first or not at all.
  perform from public.events where id = old.event_id for update;
  delete from public.event_ritual_bids b using public.event_team_matches m
    where m.id = b.match_id and m.event_id = old.event_id
      and (old.team_id in (m.t1, m.t2) or new.team_id in (m.t1, m.t2))
      and not exists (select from public.event_pairings g where g.match_id = m.id);
  return null;
end $$;
create trigger drop_choices after update of team_id, dropped on public.event_players
  for each row when ((new.team_id, new.dropped) is distinct from (old.team_id, old.dropped))
  execute function public.drop_choices();
create trigger drop_choices_of_removed after delete on public.event_players
  for each row when (old.team_id is not null) execute function public.drop_choices();

revoke execute on function public.check_choice, public.place_games, public.drop_choices
  from public, anon, authenticated;

-- With its matches a round also loses their games, so that it stays once one of them was played.
create or replace function public.keep_played_round() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' and (
      tg_table_name = 'event_team_matches' and exists (select from public.event_team_matches
        where event_id = old.event_id and round = old.round and (result is not null or disputed))
      or exists (select from public.event_pairings g
        join public.events e on e.id = g.event_id and e.pairing <> 'open'
        where g.event_id = old.event_id and g.round = old.round
          and (tg_table_name = 'event_team_matches'
            or g.match_id is not distinct from (to_jsonb(old) ->> 'match_id')::uuid)
          and (g.result is not null or g.disputed))) then
    raise exception 'A game of this round was played, so the round stays.' using hint = 'round_played';
  end if;
  return old;
end $$;

-- ---- What a captain reports ----

-- For a team speaks its captain, or anybody in it where that one is gone or has no account. Teams win by a lead that
-- grows with their size, pairs by any.
create or replace function public.report_team_match(in_match_id uuid, in_my_score int, in_opp_score int,
  in_battle json default null)
returns void language plpgsql security definer set search_path = '' as $$
declare
  match public.event_team_matches;
  first_team boolean;
  report jsonb;
  agreed boolean;
  size int;
  lead int;
begin
  select m.* into match from public.event_team_matches m
    join public.event_teams t on t.id in (m.t1, m.t2)
    join public.event_players p on p.team_id = t.id and p.user_id = auth.uid() and not p.dropped
    where m.id = in_match_id and m.t2 is not null
      and not exists (select from public.event_players captain where captain.id = t.captain_id
        and captain.team_id = t.id and not captain.dropped and captain.user_id <> auth.uid());
  if not found then
    raise exception 'You are not a player in this pairing.' using errcode = '42501';
  end if;
  perform rights.hold_running_event(match.event_id);
  perform rights.check_scores(in_my_score, in_opp_score);
  -- A choice that waits for the event holds the match's key.
  select * into match from public.event_team_matches where id = in_match_id for no key update;
  if match.organizer_ruled then
    raise exception 'The organizer has ruled on this match.' using hint = 'organizer_ruled';
  end if;
  first_team := exists (select from public.event_players where team_id = match.t1 and user_id = auth.uid());
  report := json_build_object('t1', case when first_team then in_my_score else in_opp_score end,
    't2', case when first_team then in_opp_score else in_my_score end);
  if first_team then
    match.t1_report := report;
  else
    match.t2_report := report;
  end if;
  agreed := coalesce(match.t1_report = match.t2_report, true);
  -- Once the games stand, they tell the size, whoever has left since.
  size := coalesce(nullif((select count(*) from public.event_pairings where match_id = match.id), 0),
    (select count(*) from public.event_players where team_id = match.t1 and not dropped));
  lead := case (select kind from public.events where id = match.event_id)
    when 'teams' then (array[4, 6, 6, 8, 10, 12])[least(greatest(size, 3), 8) - 2] else 1 end;
  update public.event_team_matches set
    t1_report = match.t1_report,
    t2_report = match.t2_report,
    disputed = not agreed,
    t1_score = case when agreed then (report ->> 't1')::int end,
    t2_score = case when agreed then (report ->> 't2')::int end,
    result = case when agreed then case
      when (report ->> 't1')::int - (report ->> 't2')::int >= lead then 'p1'
      when (report ->> 't2')::int - (report ->> 't1')::int >= lead then 'p2'
      else 'draw' end end,
    status = case when agreed then 'complete' else 'pending' end
    where id = match.id;
end $$;
