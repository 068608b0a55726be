-- ---- How two teams pair their players ----

-- Each choice that a team's captain has committed. It stands: a second one for the same step is a duplicate.
create table public.event_ritual_bids (
  match_id uuid not null references public.event_team_matches on delete cascade,
  team_id uuid not null references public.event_teams on delete cascade,
  module_index int not null check (module_index between 0 and 3),
  step text not null check (step in ('defender', 'attackers', 'choice', 'layout')),
  value jsonb not null check (jsonb_typeof(value) = 'array' and octet_length(value::text) <= 256),
  created_at timestamptz not null default now(),
  primary key (match_id, team_id, module_index, step)
);

-- The matches in which the user is captain of a team, with that team.
create function rights.captained() returns table (match_id uuid, team_id uuid)
language sql stable security definer set search_path = '' as $$
  select m.id, t.id from public.event_players p
  join public.event_teams t on t.captain_id = p.id
  join public.event_team_matches m on t.id in (m.t1, m.t2) and m.t2 is not null and m.status = 'pending'
  where p.user_id = auth.uid()
$$;

create function rights.own_teams() returns setof uuid
language sql stable security definer set search_path = '' as $$
  select team_id from public.event_players where user_id = auth.uid() and team_id is not null
$$;

create function rights.both_chose(p_match uuid, p_module int, p_step text) returns boolean
language sql stable security definer set search_path = '' as $$
  select count(*) = 2 from public.event_ritual_bids
  where match_id = p_match and module_index = p_module and step = p_step
$$;

alter table public.event_ritual_bids enable row level security;
revoke all on public.event_ritual_bids from anon, authenticated;
grant select on public.event_ritual_bids to anon, authenticated;
grant insert (match_id, team_id, module_index, step, value), delete on public.event_ritual_bids to authenticated;

-- Whoever chooses second must not know the other's choice.
create policy "once both have chosen" on public.event_ritual_bids for select to anon, authenticated
  using (rights.both_chose(match_id, module_index, step)
    and exists (select from public.event_team_matches m where m.id = match_id));
create policy "the own team, and who runs the event" on public.event_ritual_bids for select to authenticated
  using (team_id in (select rights.own_teams())
    or exists (select from public.event_team_matches m
      where m.id = match_id and m.event_id in (select rights.run_events())));
create policy "its captain" on public.event_ritual_bids for insert to authenticated
  with check ((match_id, team_id) in (select c.match_id, c.team_id from rights.captained() c));
create policy "who runs the event" on public.event_ritual_bids for delete to authenticated
  using (exists (select from public.event_team_matches m
    where m.id = match_id and m.event_id in (select rights.run_events())));

alter table public.event_ritual_bids replica identity full;
alter publication supabase_realtime add table public.event_ritual_bids;

-- ---- Campaigns ----

-- A client sends the whole campaign as it knew it. It may close one phase more, and no closed one is lost; the next
-- phase begins by this clock, since the games do too.
create function public.keep_phases() returns trigger language plpgsql set search_path = '' as $$
declare
  closed jsonb := coalesce(old.campaign -> 'phases', '[]');
  phases jsonb := coalesce(new.campaign -> 'phases', '[]');
  adds int;
begin
  -- What was stored before this rule may be of any shape.
  if jsonb_typeof(closed) <> 'array' then
    closed := '[]';
  end if;
  if jsonb_typeof(phases) <> 'array' then
    raise exception 'The campaign is damaged.' using errcode = '22023';
  end if;
  adds := jsonb_array_length(phases) - jsonb_array_length(closed);
  if adds not in (0, 1) or closed is distinct from
      (select coalesce(jsonb_agg(phase order by at), '[]') from jsonb_array_elements(phases)
        with ordinality as each (phase, at) where at <= jsonb_array_length(closed)) then
    raise exception 'This phase was already ended.' using hint = 'phase_closed';
  end if;
  if adds = 1 then
    new.campaign := new.campaign || jsonb_build_object('phaseStartedAt', clock_timestamp());
  end if;
  return new;
end $$;
create trigger keep_phases before update of campaign on public.events
  for each row when (new.campaign is distinct from old.campaign) execute function public.keep_phases();

-- ---- Rounds ----

-- Two people who run an event may store its next round at the same moment. Nobody sits at two tables.
create function public.one_game_a_round() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.events where id = new.event_id for update;
  if exists (select from public.event_pairings
      where event_id = new.event_id and round = new.round and stage is not null
        and (p1 in (new.p1, new.p2) or p2 in (new.p1, new.p2))) then
    raise exception 'Somebody is already paired in this round.' using hint = 'round_paired';
  end if;
  return new;
end $$;
create trigger one_game_a_round before insert on public.event_pairings
  for each row when (new.stage is not null) execute function public.one_game_a_round();

create function public.one_match_a_round() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.events where id = new.event_id for update;
  if exists (select from public.event_team_matches
      where event_id = new.event_id and round = new.round
        and (t1 in (new.t1, new.t2) or t2 in (new.t1, new.t2))) then
    raise exception 'Somebody is already paired in this round.' using hint = 'round_paired';
  end if;
  return new;
end $$;
create trigger one_match_a_round before insert on public.event_team_matches
  for each row execute function public.one_match_a_round();
