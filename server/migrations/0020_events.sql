create table public.events (
  id uuid primary key default gen_random_uuid(),
  code text not null unique check (code ~ '^([A-HJ-NP-Z2-9]{6}|[A-HJ-NP-Z2-9]{8})$'),
  name text not null check (length(btrim(name)) between 1 and 120),
  kind text not null check (kind in ('tournament', 'league', 'crusade', 'narrative', 'doubles', 'teams', 'dominatus',
    'combat-patrol', 'boarding-actions')),
  status text not null default 'setup' check (status in ('setup', 'active', 'complete', 'cancelled')),
  organizer_id uuid references auth.users on delete set null,
  points_limit int not null check (points_limit between 0 and 100000),
  rounds int not null check (rounds between 0 and 1000),
  pairing text not null check (pairing in ('swiss', 'open', 'elimination')),
  current_round int not null default 0 check (current_round >= 0),
  registration_open boolean default true,
  max_players int check (max_players >= 0),
  cut_size int check (cut_size >= 0),
  starts_on date,
  location text check (length(location) <= 200),
  city text check (length(city) <= 100),
  lat double precision check (lat between -90 and 90),
  lng double precision check (lng between -180 and 180),
  description text check (length(description) <= 4000),
  league jsonb check (jsonb_typeof(league) = 'object' and octet_length(league::text) <= 16384),
  campaign_phase jsonb check (octet_length(campaign_phase::text) <= 16384),
  campaign jsonb check (jsonb_typeof(campaign) = 'object' and octet_length(campaign::text) <= 65536),
  club_id uuid references public.clubs on delete set null,
  venue_id uuid references public.venues on delete set null,
  private boolean not null default false,
  created_at timestamptz not null default now()
);
create index on public.events (organizer_id);
create index on public.events (club_id);
create index on public.events (venue_id);
create index on public.events (created_at) where not private;
create index on public.events (lat) where not private;

-- Games, teams and adjustments refer to entries together with the event, so that none is taken from another event.
create table public.event_teams (
  id uuid primary key default gen_random_uuid(),
  event_id uuid not null references public.events on delete cascade,
  name text not null check (length(btrim(name)) between 1 and 80),
  captain_id uuid,
  dropped boolean not null default false,
  created_at timestamptz not null default now(),
  unique (id, event_id)
);
create index on public.event_teams (event_id);

create table public.event_players (
  id uuid primary key default gen_random_uuid(),
  event_id uuid not null references public.events on delete cascade,
  -- None for a guest, and once the account is gone.
  user_id uuid references auth.users on delete set null,
  name text not null check (length(btrim(name)) between 1 and 200),
  faction_id text check (length(faction_id) <= 64),
  detachments text[] default '{}' check (octet_length(detachments::text) <= 1024),
  army_name text check (length(army_name) <= 200),
  dropped boolean not null default false,
  team_id uuid,
  seat int,
  alliance text check (length(alliance) <= 80),
  disposition text check (length(disposition) <= 80),
  crusade jsonb check (jsonb_typeof(crusade) = 'object' and octet_length(crusade::text) <= 65536),
  created_at timestamptz not null default now(),
  unique (event_id, user_id),
  unique (id, event_id),
  foreign key (team_id, event_id) references public.event_teams (id, event_id) on delete set null (team_id)
);
create index on public.event_players (user_id);
create index on public.event_players (team_id);
alter table public.event_teams add foreign key (captain_id, event_id)
  references public.event_players (id, event_id) on delete set null (captain_id);

create table public.event_team_matches (
  id uuid primary key default gen_random_uuid(),
  event_id uuid not null references public.events on delete cascade,
  round int not null,
  table_no int,
  t1 uuid not null,
  t2 uuid,
  t1_score int,
  t2_score int,
  t1_tp int,
  t2_tp int,
  result text check (result in ('p1', 'p2', 'draw')),
  status text not null default 'pending' check (status in ('pending', 'complete')),
  room_code text,
  disputed boolean not null default false,
  t1_report jsonb,
  t2_report jsonb,
  organizer_ruled boolean not null default false,
  created_at timestamptz not null default now(),
  check (t1 <> t2),
  foreign key (t1, event_id) references public.event_teams (id, event_id),
  foreign key (t2, event_id) references public.event_teams (id, event_id)
);
create index on public.event_team_matches (event_id);

create table public.event_pairings (
  id uuid primary key default gen_random_uuid(),
  event_id uuid not null references public.events on delete cascade,
  round int not null,
  table_no int,
  -- None for a game that the players logged themselves.
  stage text check (stage in ('swiss', 'cut')),
  layout text check (length(layout) <= 80),
  p1 uuid not null,
  p2 uuid,
  p1_score int,
  p2_score int,
  result text check (result in ('p1', 'p2', 'draw')),
  status text not null default 'pending' check (status in ('pending', 'complete')),
  room_code text,
  battle_id text,
  disputed boolean not null default false,
  p1_report jsonb,
  p2_report jsonb,
  organizer_ruled boolean not null default false,
  match_id uuid references public.event_team_matches on delete cascade,
  role text check (role in ('champion', 'main', 'skirmish', 'refused')),
  created_at timestamptz not null default now(),
  check (p1 <> p2),
  -- Whoever was paired stays, or the opponents would lose their games.
  foreign key (p1, event_id) references public.event_players (id, event_id),
  foreign key (p2, event_id) references public.event_players (id, event_id)
);
create index on public.event_pairings (event_id, round);
create index on public.event_pairings (p1);
create index on public.event_pairings (p2);
create index on public.event_pairings (match_id);

create table public.event_adjustments (
  id uuid primary key default gen_random_uuid(),
  event_id uuid not null references public.events on delete cascade,
  player_id uuid not null,
  points int not null check (points between -100 and 100 and points <> 0),
  reason text not null check (length(btrim(reason)) between 3 and 140),
  created_by uuid default auth.uid() references auth.users on delete set null,
  created_at timestamptz not null default now(),
  foreign key (player_id, event_id) references public.event_players (id, event_id) on delete cascade
);
create index on public.event_adjustments (event_id);

create table public.event_admins (
  event_id uuid not null references public.events on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  added_by uuid references auth.users on delete set null,
  created_at timestamptz not null default now(),
  primary key (event_id, user_id)
);
create index on public.event_admins (user_id);

create table public.event_invites (
  event_id uuid not null references public.events on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  invited_by uuid references auth.users on delete set null,
  created_at timestamptz not null default now(),
  primary key (event_id, user_id)
);
create index on public.event_invites (user_id);

-- With its code, whoever played as a guest takes the entry over.
create table public.event_guest_claims (
  entry_id uuid primary key references public.event_players on delete cascade,
  code text not null unique
);

-- ---- Who may do what ----

-- Who opened a private event with its present code. The id alone opens nothing.
create table rights.code_holders (
  event_id uuid not null references public.events on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  primary key (event_id, user_id)
);
create table rights.deleted_event_codes (code text primary key);
create table rights.guest_code_tries (
  user_id uuid primary key references auth.users on delete cascade,
  wrong int not null default 0,
  last_at timestamptz not null default now()
);

create function rights.run_events() returns setof uuid
language sql stable security definer set search_path = '' as $$
  select id from public.events where organizer_id = auth.uid()
  union select event_id from public.event_admins where user_id = auth.uid()
$$;

-- The events that the user runs or plays in.
create function rights.own_events() returns setof uuid
language sql stable security definer set search_path = '' as $$
  select rights.run_events() union select event_id from public.event_players where user_id = auth.uid()
$$;

-- The private events that the user may read without a code.
create function rights.open_events() returns setof uuid
language sql stable security definer set search_path = '' as $$
  select rights.own_events() union select event_id from public.event_invites where user_id = auth.uid()
$$;

alter table public.events enable row level security;
alter table public.event_teams enable row level security;
alter table public.event_players enable row level security;
alter table public.event_team_matches enable row level security;
alter table public.event_pairings enable row level security;
alter table public.event_adjustments enable row level security;
alter table public.event_admins enable row level security;
alter table public.event_invites enable row level security;
alter table public.event_guest_claims enable row level security;

revoke all on public.events, public.event_teams, public.event_players, public.event_team_matches,
  public.event_pairings, public.event_adjustments, public.event_admins, public.event_invites,
  public.event_guest_claims from anon, authenticated;
grant select on public.events, public.event_teams, public.event_players, public.event_team_matches,
  public.event_pairings, public.event_adjustments, public.event_admins, public.event_invites,
  public.event_guest_claims to anon, authenticated;
grant delete on public.event_teams, public.event_players, public.event_team_matches, public.event_pairings,
  public.event_adjustments, public.event_admins, public.event_invites to authenticated;
grant
  insert (code, name, kind, status, organizer_id, points_limit, rounds, pairing, registration_open, max_players,
    starts_on, location, city, lat, lng, description, league, campaign, club_id, venue_id, private),
  update (code, name, status, points_limit, rounds, current_round, registration_open, max_players, cut_size,
    starts_on, location, city, lat, lng, description, league, campaign_phase, campaign, club_id, venue_id, private)
  on public.events to authenticated;
grant insert (event_id, name), update (name, captain_id, dropped) on public.event_teams to authenticated;
-- Joining again writes the event and the user once more; a trigger holds them.
grant
  insert (event_id, user_id, name, faction_id, detachments, army_name, alliance, crusade),
  update (event_id, user_id, name, faction_id, detachments, army_name, alliance, crusade, dropped, team_id, seat,
    disposition)
  on public.event_players to authenticated;
grant
  insert (event_id, round, table_no, t1, t2, status),
  update (table_no, t1, t2, t1_score, t2_score, t1_tp, t2_tp, result, status, disputed, room_code)
  on public.event_team_matches to authenticated;
grant
  insert (event_id, round, table_no, stage, layout, p1, p2, match_id, role, status),
  update (table_no, layout, p1, p2, p1_score, p2_score, result, status, disputed, room_code)
  on public.event_pairings to authenticated;
grant insert (event_id, player_id, points, reason) on public.event_adjustments to authenticated;
grant insert (event_id, user_id, invited_by) on public.event_invites to authenticated;

create policy "public ones" on public.events for select to anon using (not private);
create policy "public ones, and those one is in" on public.events for select to authenticated
  using (not private or organizer_id = (select auth.uid()) or id in (select rights.open_events()));
create policy "creating" on public.events for insert to authenticated
  with check (organizer_id = (select auth.uid()));
create policy "who runs it" on public.events for update to authenticated
  using (id in (select rights.run_events()));

-- What belongs to an event is read by who may read the event.
create policy "the event’s readers" on public.event_teams for select to anon, authenticated
  using (exists (select from public.events e where e.id = event_id));
create policy "own ones, and the event’s readers" on public.event_players for select to anon, authenticated
  using (user_id = (select auth.uid()) or exists (select from public.events e where e.id = event_id));
create policy "the event’s readers" on public.event_team_matches for select to anon, authenticated
  using (exists (select from public.events e where e.id = event_id));
create policy "the event’s readers" on public.event_pairings for select to anon, authenticated
  using (exists (select from public.events e where e.id = event_id));
create policy "the event’s readers" on public.event_adjustments for select to anon, authenticated
  using (exists (select from public.events e where e.id = event_id));
create policy "the event’s readers" on public.event_admins for select to anon, authenticated
  using (exists (select from public.events e where e.id = event_id));
create policy "the invited, and who runs it" on public.event_invites for select to authenticated
  using (user_id = (select auth.uid()) or event_id in (select rights.run_events()));
create policy "who runs it" on public.event_guest_claims for select to authenticated
  using (exists (select from public.event_players p
    where p.id = entry_id and p.event_id in (select rights.run_events())));

create policy "who runs it: insert" on public.event_teams for insert to authenticated
  with check (event_id in (select rights.run_events()));
create policy "who runs it: update" on public.event_teams for update to authenticated
  using (event_id in (select rights.run_events()));
create policy "who runs it: delete" on public.event_teams for delete to authenticated
  using (event_id in (select rights.run_events()));
create policy "who runs it: insert" on public.event_team_matches for insert to authenticated
  with check (event_id in (select rights.run_events()));
create policy "who runs it: update" on public.event_team_matches for update to authenticated
  using (event_id in (select rights.run_events()));
create policy "who runs it: delete" on public.event_team_matches for delete to authenticated
  using (event_id in (select rights.run_events()));
create policy "who runs it: insert" on public.event_pairings for insert to authenticated
  with check (event_id in (select rights.run_events()));
create policy "who runs it: update" on public.event_pairings for update to authenticated
  using (event_id in (select rights.run_events()));
create policy "who runs it: delete" on public.event_pairings for delete to authenticated
  using (event_id in (select rights.run_events()));
create policy "who runs it: insert" on public.event_adjustments for insert to authenticated
  with check (event_id in (select rights.run_events()));
create policy "who runs it: delete" on public.event_adjustments for delete to authenticated
  using (event_id in (select rights.run_events()));

create policy "joining, and adding guests" on public.event_players for insert to authenticated
  with check (user_id = (select auth.uid()) or user_id is null and event_id in (select rights.run_events()));
create policy "own ones, and who runs it" on public.event_players for update to authenticated
  using (user_id = (select auth.uid()) or event_id in (select rights.run_events()));
create policy "who runs it: delete" on public.event_players for delete to authenticated
  using (event_id in (select rights.run_events()));

create policy "leaving, and its organizer" on public.event_admins for delete to authenticated
  using (user_id = (select auth.uid())
    or exists (select from public.events e where e.id = event_id and e.organizer_id = (select auth.uid())));
create policy "who runs it: insert" on public.event_invites for insert to authenticated
  with check (invited_by = (select auth.uid()) and event_id in (select rights.run_events()));
create policy "the invited, and who runs it: delete" on public.event_invites for delete to authenticated
  using (user_id = (select auth.uid()) or event_id in (select rights.run_events()));

-- ---- What follows from a change ----

create function public.check_event_host() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.club_id not in (select rights.clubs_as('owner', 'admin')) then
    raise exception 'Only an admin of that club can hold an event under its name.'
      using errcode = '42501', hint = 'host_club_admin';
  end if;
  return new;
end $$;
create trigger check_host before insert on public.events
  for each row when (new.club_id is not null) execute function public.check_event_host();
create trigger check_new_host before update of club_id on public.events
  for each row when (new.club_id is not null and new.club_id is distinct from old.club_id)
  execute function public.check_event_host();

create function public.forget_code_holders() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from rights.code_holders where event_id = new.id;
  return null;
end $$;
create trigger forget_code_holders after update of code on public.events
  for each row when (new.code <> old.code) execute function public.forget_code_holders();

-- Holds the event's row, so that two players never take the last place.
create function rights.take_place(p_event uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  event public.events;
begin
  select * into event from public.events where id = p_event for update;
  -- Whoever joins again changes their entry.
  if exists (select from public.event_players where event_id = p_event and user_id = auth.uid()) then
    return;
  end if;
  if event.id is null or event.private and p_event not in (select rights.open_events())
      and not exists (select from rights.code_holders where event_id = p_event and user_id = auth.uid()) then
    raise exception 'This event is no longer available.' using hint = 'event_gone';
  end if;
  if event.status not in ('setup', 'active') or event.registration_open is false then
    raise exception 'Registration is closed.' using hint = 'registration_closed';
  end if;
  if event.max_players > 0 and event.max_players <=
      (select count(*) from public.event_players where event_id = p_event and not dropped) then
    raise exception 'This event is full.' using hint = 'event_full';
  end if;
end $$;

-- Clients write as `authenticated`; the procedures below write as their owner and know what they do.
create function public.check_entry() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' and new.user_id is not null then
    perform rights.take_place(new.event_id);
  end if;
  return new;
end $$;
create trigger check_entry before insert on public.event_players
  for each row execute function public.check_entry();

create function public.guard_entry() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user <> 'authenticated' then
    return new;
  end if;
  if (new.event_id, new.user_id) is distinct from (old.event_id, old.user_id)
      or (new.team_id, new.seat, new.dropped, new.disposition)
        is distinct from (old.team_id, old.seat, old.dropped, old.disposition)
      and old.event_id not in (select rights.run_events()) then
    raise exception 'Only who runs the event can change that.' using errcode = '42501', hint = 'not_running';
  end if;
  if old.user_id = auth.uid() and old.army_name is not null
      and (new.faction_id, new.detachments, new.army_name)
        is distinct from (old.faction_id, old.detachments, old.army_name)
      and exists (select from public.events where id = old.event_id
        and status in ('setup', 'active') and league -> 'lockLists' = 'true') then
    raise exception 'The organizer has locked the lists.' using hint = 'lists_locked';
  end if;
  return new;
end $$;
create trigger guard_entry before update on public.event_players
  for each row execute function public.guard_entry();

-- Of a deleted account the results stay, and not the name.
create function public.forget_entrant() returns trigger language plpgsql set search_path = '' as $$
begin
  new.name := 'Player';
  return new;
end $$;
create trigger forget_entrant before update of user_id on public.event_players
  for each row when (old.user_id is not null and new.user_id is null) execute function public.forget_entrant();

create function public.end_event_invite() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.event_invites where event_id = new.event_id and user_id = new.user_id;
  return null;
end $$;
create trigger end_event_invite after insert or update of user_id on public.event_players
  for each row when (new.user_id is not null) execute function public.end_event_invite();

create function public.draw_guest_code() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  loop
    -- Six letters from the six first bytes of a random id.
    insert into public.event_guest_claims
      select new.id, string_agg(chr(65 + get_byte(bytes, n) % 26), '')
      from (select uuid_send(gen_random_uuid()) as bytes) drawn, generate_series(0, 5) n
      on conflict (code) do nothing;
    exit when found;
  end loop;
  return null;
end $$;
create trigger draw_guest_code after insert on public.event_players
  for each row when (new.user_id is null) execute function public.draw_guest_code();

-- A result that somebody who runs the event sets is the organizer's word.
create function public.note_ruling() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' then
    new.organizer_ruled := new.result is not null;
  end if;
  return new;
end $$;
create trigger note_ruling before update of p1_score, p2_score, result on public.event_pairings
  for each row execute function public.note_ruling();
create trigger note_ruling before update of t1_score, t2_score, result on public.event_team_matches
  for each row execute function public.note_ruling();

-- ---- Procedures ----

-- A page of an event for everybody who has its code.
create function public.event_page(p_code text) returns json
language plpgsql security definer set search_path = '' as $$
declare
  event public.events;
begin
  select * into event from public.events where code = upper(p_code);
  if not found then
    return null;
  end if;
  if event.private and auth.uid() is not null and event.id not in (select rights.open_events()) then
    insert into rights.code_holders values (event.id, auth.uid()) on conflict do nothing;
  end if;
  return json_build_object(
    'event', event,
    'players', (select json_agg(r order by r.created_at, r.id) from public.event_players r
      where r.event_id = event.id),
    'pairings', (select json_agg(r order by r.round, r.table_no, r.created_at, r.id)
      from public.event_pairings r where r.event_id = event.id),
    'teams', (select json_agg(r order by r.created_at, r.id) from public.event_teams r
      where r.event_id = event.id),
    'matches', (select json_agg(r order by r.round, r.table_no, r.id) from public.event_team_matches r
      where r.event_id = event.id),
    'adjustments', (select coalesce(json_agg(r order by r.created_at, r.id), '[]')
      from public.event_adjustments r where r.event_id = event.id));
end $$;

create function public.event_code_deleted(p_code text) returns boolean
language sql stable security definer set search_path = '' as
  $$ select exists (select from rights.deleted_event_codes where code = upper(p_code)) $$;

-- Holds the event for its organizer.
create function rights.hold_event(p_event uuid) returns public.events
language plpgsql security definer set search_path = '' as $$
declare
  event public.events;
begin
  select * into event from public.events where id = p_event
    and (not private or id in (select rights.open_events())) for update;
  if not found then
    raise exception 'This event is no longer available.' using hint = 'event_gone';
  end if;
  if event.organizer_id is distinct from auth.uid() then
    raise exception 'Only the event’s organizer can do that.' using errcode = '42501', hint = 'owner_only';
  end if;
  return event;
end $$;

create function public.delete_event(p_event uuid, p_code text) returns json
language plpgsql security definer set search_path = '' as $$
declare
  event public.events := rights.hold_event(p_event);
  removed json;
begin
  if upper(btrim(p_code)) is distinct from event.code then
    raise exception 'The code didn’t match. Nothing was deleted.' using hint = 'code_mismatch';
  end if;
  removed := json_build_object(
    'players', (select count(*) from public.event_players where event_id = p_event),
    'games', (select count(*) from public.event_pairings where event_id = p_event));
  insert into rights.deleted_event_codes values (event.code) on conflict do nothing;
  delete from public.events where id = p_event;
  return removed;
end $$;

create function public.add_event_admin(p_event uuid, p_user uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  event public.events := rights.hold_event(p_event);
begin
  if p_user = event.organizer_id
      or exists (select from public.event_admins where event_id = p_event and user_id = p_user) then
    raise exception 'That player already runs this event.' using hint = 'already_runs';
  end if;
  if (p_user in (select rights.friends())
      or exists (select from public.event_players where event_id = p_event and user_id = p_user)
      or exists (select from public.club_members
        where club_id = event.club_id and user_id = p_user and status = 'active')) is not true then
    raise exception 'Add a friend, a player in this event or a member of its club.' using hint = 'not_known';
  end if;
  if 4 <= (select count(*) from public.event_admins where event_id = p_event) then
    raise exception 'Up to 5 people can run an event.' using hint = 'event_admin_cap';
  end if;
  insert into public.event_admins (event_id, user_id, added_by) values (p_event, p_user, auth.uid());
end $$;

create function public.hand_over_event(p_event uuid, p_to uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform rights.hold_event(p_event);
  delete from public.event_admins where event_id = p_event and user_id = p_to;
  if not found then
    raise exception 'Hand the event to one of its co-organizers.' using hint = 'hand_to_coadmin';
  end if;
  update public.events set organizer_id = p_to where id = p_event;
  insert into public.event_admins (event_id, user_id, added_by) values (p_event, auth.uid(), p_to);
end $$;

create function public.invite_club_members(p_event uuid, p_club uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  invited int;
begin
  if p_event not in (select rights.run_events())
      or p_club not in (select rights.clubs_as('owner', 'admin', 'member')) then
    raise exception 'You no longer run this event.' using errcode = '42501', hint = 'not_running';
  end if;
  insert into public.event_invites (event_id, user_id, invited_by)
    select p_event, m.user_id, auth.uid() from public.club_members m
    where m.club_id = p_club and m.status = 'active' and m.user_id <> auth.uid()
      and not exists (select from public.event_players p where p.event_id = p_event and p.user_id = m.user_id)
    on conflict do nothing;
  get diagnostics invited = row_count;
  return invited;
end $$;

create function public.event_guest_codes(p_event uuid) returns table (guest_entry uuid, guest_code text)
language sql stable security definer set search_path = '' as $$
  select c.entry_id, c.code from public.event_guest_claims c
  join public.event_players p on p.id = c.entry_id
  where p.event_id = p_event and p.user_id is null and p_event in (select rights.run_events())
$$;

-- Refuses with a code, not an exception: a wrong try has to be remembered.
create function public.claim_guest_entry(p_code text) returns json
language plpgsql security definer set search_path = '' as $$
declare
  tries rights.guest_code_tries;
  entry public.event_players;
begin
  insert into rights.guest_code_tries (user_id) values (auth.uid()) on conflict do nothing;
  select * into tries from rights.guest_code_tries where user_id = auth.uid() for update;
  if tries.last_at < now() - interval '1 hour' then
    tries.wrong := 0;
  end if;
  if tries.wrong >= 10 then
    return json_build_object('error', 'too_many');
  end if;
  select p.* into entry from public.event_guest_claims c join public.event_players p on p.id = c.entry_id
    where c.code = p_code for update of p;
  if not found then
    update rights.guest_code_tries set wrong = tries.wrong + 1, last_at = now() where user_id = auth.uid();
    return json_build_object('error', 'no_code');
  end if;
  if entry.user_id is not null then
    return json_build_object('error', case entry.user_id when auth.uid() then 'yours' else 'claimed' end);
  end if;
  if exists (select from public.event_players where event_id = entry.event_id and user_id = auth.uid()) then
    return json_build_object('error', 'in_event');
  end if;
  update public.event_players set user_id = auth.uid() where id = entry.id;
  return (select json_build_object('event_code', code, 'event_name', name)
    from public.events where id = entry.event_id);
end $$;

revoke execute on function
  public.event_page, public.event_code_deleted, public.delete_event, public.add_event_admin,
  public.hand_over_event, public.invite_club_members, public.event_guest_codes, public.claim_guest_entry
  from public, anon, authenticated;
grant execute on function public.event_page, public.event_code_deleted to anon, authenticated;
grant execute on function
  public.delete_event, public.add_event_admin, public.hand_over_event, public.invite_club_members,
  public.event_guest_codes, public.claim_guest_entry
  to authenticated;

-- ---- Live notices ----

-- The hosted service tells of deleted rows by all their columns only with this.
alter table public.events replica identity full;
alter table public.event_players replica identity full;
alter table public.event_pairings replica identity full;
alter table public.event_teams replica identity full;
alter table public.event_team_matches replica identity full;
alter table public.event_adjustments replica identity full;
alter table public.event_admins replica identity full;
alter publication supabase_realtime add table public.events, public.event_players, public.event_pairings,
  public.event_teams, public.event_team_matches, public.event_adjustments, public.event_admins;

-- ---- Events in the community ----

-- Whose name the user may read though they can't be found: friends, who shares a club or an event, and who asks
-- to join a club of theirs.
create or replace function rights.known_players() returns setof uuid
language sql stable security definer set search_path = '' as $$
  select rights.close_players() union
  select user_id from public.club_members
  where status = 'active' and club_id in (select rights.clubs_as('owner', 'admin', 'member'))
    or club_id in (select rights.clubs_as('owner', 'admin'))
  union
  select user_id from public.event_players
  where user_id is not null and event_id in (select rights.own_events())
  union
  select user_id from public.event_admins where event_id in (select rights.own_events())
  union
  select organizer_id from public.events
  where organizer_id is not null and id in (select rights.own_events())
$$;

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
    or f.club_id in (select rights.clubs_as('owner', 'admin', 'member'));

create function public.friend_events(p_friend uuid)
returns table (event_id uuid, code text, name text, kind text, status text, starts_on date, club_name text,
  dropped boolean, i_play boolean)
language sql stable security definer set search_path = '' as $$
  select e.id, e.code, e.name, e.kind, e.status, e.starts_on, c.name, p.dropped,
    exists (select from public.event_players m where m.event_id = e.id and m.user_id = auth.uid())
  from public.event_players p
  join public.events e on e.id = p.event_id
  left join public.clubs c on c.id = e.club_id
  where p.user_id = p_friend and p_friend in (select rights.friends())
    and exists (select from public.community_settings s where s.user_id = p_friend and s.friends_see_events)
    and (not e.private or e.id in (select rights.open_events()))
  order by e.starts_on desc nulls last, e.created_at desc
$$;
revoke execute on function public.friend_events from public, anon, authenticated;
grant execute on function public.friend_events to authenticated;

-- The public events around a place that can still be joined or followed.
create function rights.events_near(p_lat float8, p_lng float8, p_radius_km float8)
returns table (event_id uuid, km float8)
language sql stable security definer set search_path = '' as $$
  select id, km from public.events e, lateral (select 2 * 6371 * asin(sqrt(least(1,
    sin(radians(e.lat - p_lat) / 2) ^ 2
    + cos(radians(e.lat)) * cos(radians(p_lat)) * sin(radians(e.lng - p_lng) / 2) ^ 2))) as km) measured
  where not private and status in ('setup', 'active') and km <= p_radius_km
    and lat between p_lat - degrees(p_radius_km / 6371) and p_lat + degrees(p_radius_km / 6371)
$$;

create or replace function public.nearby(p_lat float8, p_lng float8, p_radius_km float8)
returns table (kind text, id uuid, name text, sub text, km float8)
language sql stable security definer set search_path = '' as $$
  with near as materialized (
    select * from rights.venues_near(p_lat, p_lng, p_radius_km) order by km limit 60
  )
  select 'venue', v.id, v.name, v.city, n.km from near n join public.venues v on v.id = n.venue_id
  union all
  select 'club', c.id, c.name, '@' || c.handle, n.km from near n join public.clubs c on c.home_venue_id = n.venue_id
  union all
  select 'event', e.id, e.name, coalesce(e.city, e.location), n.km
  from rights.events_near(p_lat, p_lng, p_radius_km) n join public.events e on e.id = n.event_id
  order by 5, 1 limit 60
$$;
