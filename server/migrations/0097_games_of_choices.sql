-- ---- Two teams pair their players ----

-- For a team without a captain, or whose captain has no account, chooses whoever runs the event.
create or replace function rights.captained() returns table (match_id uuid, team_id uuid)
language sql stable security definer set search_path = '' as $$
  select m.id, t.id from public.event_players p
  join public.event_teams t on t.captain_id = p.id and t.id = p.team_id
  join public.event_team_matches m on t.id in (m.t1, m.t2) and m.t2 is not null and m.status = 'pending'
  where p.user_id = auth.uid()
  union
  select m.id, t.id from public.event_team_matches m
  join public.event_teams t on t.id in (m.t1, m.t2)
  left join public.event_players p on p.id = t.captain_id and p.team_id = t.id
  where m.event_id in (select rights.run_events()) and m.t2 is not null and m.status = 'pending' and p.user_id is null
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
    else (select jsonb_agg(id) from public.event_players p where team_id = new.team_id and not dropped
      and not exists (select from public.event_ritual_bids b where b.match_id = new.match_id
        and b.step = case b.team_id when new.team_id then 'defender' else 'choice' end
        and (b.module_index, b.step) <> (new.module_index, new.step) and b.value ? p.id::text)) end;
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
    from public.event_players where team_id in (match.t1, match.t2) and not dropped;
  last_module := (sizes[1] - 3) / 2;
  if sizes[1] <> sizes[2] or sizes[1] not between 3 and 8
      or 8 * (last_module + 1) > (select count(*) from public.event_ritual_bids where match_id = match.id) then
    return null;
  end if;
  insert into public.event_pairings (event_id, round, table_no, stage, layout, p1, p2, match_id, role)
    with choices as (
      select module_index, team_id = match.t2 as second, jsonb_object_agg(step, value -> 0) as made
      from public.event_ritual_bids where match_id = match.id group by 1, 2)
    select match.event_id, match.round, row_number() over (order by module_index, second), 'swiss', made ->> 'layout',
      (made ->> case when second then 'choice' else 'defender' end)::uuid,
      (made ->> case when second then 'defender' else 'choice' end)::uuid,
      match.id, case module_index when last_module then 'main' else 'skirmish' end
    from choices;
  -- Whoever is left plays, too: first the two whom the last module refused, then the champions.
  insert into public.event_pairings (event_id, round, table_no, stage, layout, p1, p2, match_id, role)
    with others as (
      select p.id, p.team_id, exists (select from public.event_ritual_bids where match_id = match.id
        and module_index = last_module and step = 'attackers' and value ? p.id::text) as refused
      from public.event_players p where p.team_id in (match.t1, match.t2) and not p.dropped
        and not exists (select from public.event_pairings g where g.match_id = match.id and p.id in (g.p1, g.p2)))
    select match.event_id, match.round, sizes[1] - case when one.refused and sizes[1] % 2 = 0 then 1 else 0 end, 'swiss',
      (array['A', 'B', 'C'])[(match.round - 1) % 3 + 1], one.id, two.id, match.id,
      case when one.refused then 'refused' else 'champion' end
    from others one join others two on two.refused = one.refused
    where one.team_id = match.t1 and two.team_id = match.t2;
  return null;
end $$;
create trigger place_games after insert on public.event_ritual_bids
  for each row execute function public.place_games();

-- Whoever was chosen and leaves the team before the games stand can’t play for it: both teams choose anew.
create function public.drop_choices() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.event_ritual_bids where match_id in (
    select m.id from public.event_team_matches m join public.event_ritual_bids b on b.match_id = m.id
    where m.event_id = old.event_id and b.value ? old.id::text
      and not exists (select from public.event_pairings g where g.match_id = m.id));
  return null;
end $$;
create trigger drop_choices after update of team_id, dropped on public.event_players
  for each row when (new.team_id is distinct from old.team_id or new.dropped and not old.dropped)
  execute function public.drop_choices();
create trigger drop_choices_of_removed after delete on public.event_players
  for each row execute function public.drop_choices();

revoke execute on function public.check_choice, public.place_games, public.drop_choices
  from public, anon, authenticated;

-- ---- What a captain reports ----

-- Teams win by a lead that grows with their size, pairs by any.
create or replace function public.report_team_match(in_match_id uuid, in_my_score int, in_opp_score int,
  in_battle json default null)
returns void language plpgsql security definer set search_path = '' as $$
declare
  match public.event_team_matches;
  first_team boolean;
  report jsonb;
  agreed boolean;
  lead int;
begin
  select m.* into match from public.event_team_matches m
    join public.event_teams t on t.id in (m.t1, m.t2)
    join public.event_players p on p.team_id = t.id and p.user_id = auth.uid() and p.id = coalesce(t.captain_id, p.id)
    where m.id = in_match_id and m.t2 is not null;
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
  select case when e.kind = 'teams'
      then (array[4, 6, 6, 8, 10, 12])[least(greatest(count(p.id), 3), 8)::int - 2] else 1 end
    into lead from public.events e left join public.event_players p on p.team_id = match.t1
    where e.id = match.event_id group by e.id;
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
