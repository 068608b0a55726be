-- ---- What is found by it when an account is deleted ----

create index on public.game_stats (event_name) where event_name is not null;
create index on public.game_claims using gin ((array[claim_a ->> 'event_name', claim_b ->> 'event_name',
  claim_a ->> 'entry_a', claim_a ->> 'entry_b', claim_b ->> 'entry_a', claim_b ->> 'entry_b']));

create or replace function public.forget_entrant() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  event text := (select name from public.events where id = old.event_id);
begin
  update public.game_stats set player_a = 'Player'
    where entry_a = old.id or entry_a is null and event_name = event and player_a = old.name;
  update public.game_stats set player_b = 'Player'
    where entry_b = old.id or entry_b is null and event_name = event and player_b = old.name;
  -- From these a game's row is made anew.
  update public.game_claims set claim_a = rights.without_name(claim_a, old.id, old.name, event),
      claim_b = rights.without_name(claim_b, old.id, old.name, event)
    where array[claim_a ->> 'event_name', claim_b ->> 'event_name', claim_a ->> 'entry_a', claim_a ->> 'entry_b',
      claim_b ->> 'entry_a', claim_b ->> 'entry_b'] && array[event, old.id::text];
  new.name := 'Player';
  return new;
end $$;

-- ---- What strangers may have stored ----

alter table public.game_claims add constraint short_claims
  check (octet_length(claim_a::text) <= 32768 and octet_length(claim_b::text) <= 32768) not valid;
alter table public.army_lists add constraint short_units check (octet_length(units::text) <= 32768) not valid;

-- ---- Invitations to events: the limits of those to clubs ----

-- Who said no to which event. For 30 days nobody asks them again.
create table rights.refused_events (
  event_id uuid not null references public.events on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  at timestamptz not null default now(),
  primary key (event_id, user_id)
);
create index on rights.refused_events (user_id);

-- Counted by who invites, since anybody can create one event after the other.
create table rights.event_invite_days (
  user_id uuid primary key references auth.users on delete cascade,
  day date not null,
  sent int not null
);

create function public.limit_event_invites() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.event_invites where event_id = new.event_id and user_id = new.user_id) then
    return new;
  end if;
  if exists (select from rights.refused_events
      where event_id = new.event_id and user_id = new.user_id and at > now() - interval '720 hours') then
    raise exception 'This player said no to an invite in the last 30 days.' using hint = 'invite_declined';
  end if;
  -- Friends and clubs come to an event together.
  if new.user_id in (select rights.known_players()) then
    return new;
  end if;
  insert into rights.event_invite_days as d values (auth.uid(), current_date, 1)
    on conflict (user_id) do update set day = current_date,
      sent = case d.day when current_date then d.sent + 1 else 1 end;
  if 50 < (select sent from rights.event_invite_days where user_id = auth.uid()) then
    raise exception 'Too many invites today. Try again tomorrow.' using hint = 'invite_rate';
  end if;
  if 100 <= (select count(*) from public.event_invites
      where event_id = new.event_id and user_id not in (select rights.known_players())) then
    raise exception '100 invites are waiting. Take some back first.' using hint = 'invite_cap';
  end if;
  return new;
end $$;
create trigger limit_event_invites before insert on public.event_invites
  for each row when (auth.uid() is not null) execute function public.limit_event_invites();

-- An invitation also ends with joining, with its event and with the player's account.
create function public.note_refused_event() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into rights.refused_events (event_id, user_id)
    select e.id, u.id from public.events e, auth.users u
    where e.id = old.event_id and u.id = old.user_id
      and not exists (select from public.event_players p where p.event_id = e.id and p.user_id = u.id)
    on conflict (event_id, user_id) do update set at = now();
  return null;
end $$;
create trigger note_refused_event after delete on public.event_invites
  for each row when (old.user_id = auth.uid()) execute function public.note_refused_event();

create or replace function public.invite_club_members(p_event uuid, p_club uuid) returns int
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
      and not exists (select from rights.refused_events r
        where r.event_id = p_event and r.user_id = m.user_id and r.at > now() - interval '720 hours')
    on conflict do nothing;
  get diagnostics invited = row_count;
  return invited;
end $$;

revoke execute on function public.limit_event_invites, public.note_refused_event from public, anon, authenticated;
