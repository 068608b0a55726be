-- Earlier migrations changed these functions by replacing parts of their text, and no file said what they do now. They do
-- the same as before.

-- What a player tells of a game, typed in or with the battle that they tracked. The first report sets the result, since not
-- everybody reports. An equal one confirms it; a different one takes it back, until the organizer rules.
create or replace function rights.take_report(p_game uuid, p_entry uuid, p_mine int, p_theirs int, p_result text, p_battle json)
returns void language plpgsql security definer set search_path = '' as $$
declare
  game public.event_pairings;
  first_seat boolean;
  -- What the two seats are called in reports and results.
  my_seat text;
  their_seat text;
  my_report jsonb;
  their_report jsonb;
  scores jsonb;
  agreed boolean;
  winner text;
begin
  perform rights.check_scores(p_mine, p_theirs);
  select * into game from public.event_pairings where id = p_game for update;
  first_seat := game.p1 = p_entry;
  if first_seat then
    my_seat := 'p1';
    their_seat := 'p2';
    my_report := game.p1_report;
    their_report := game.p2_report;
  else
    my_seat := 'p2';
    their_seat := 'p1';
    my_report := game.p2_report;
    their_report := game.p1_report;
  end if;

  -- A ruling stays. A report may still name its player's battle, so that their log follows the ruling.
  if game.organizer_ruled and (p_battle is null or my_report ->> 'battle' is not null) then
    raise exception 'The organizer has ruled on this game.' using hint = 'organizer_ruled';
  end if;

  scores := jsonb_build_object(my_seat, p_mine, their_seat, p_theirs);
  my_report := scores || jsonb_build_object(
    -- Whoever concedes can lose with the higher score.
    'result', case p_result when 'win' then my_seat when 'loss' then their_seat when 'draw' then 'draw' end,
    -- A result that is typed in corrects the battle that was told before it.
    'battle', coalesce(left(p_battle ->> 'id', 64), my_report ->> 'battle'));
  if first_seat then
    game.p1_report := my_report;
  else
    game.p2_report := my_report;
  end if;

  -- A tracker may be opened early and closed late: the game began at the latest beginning that was told, and was over at the
  -- earliest end.
  game.ended_at := least(game.ended_at, rights.end_of(p_battle));
  game.began_at := greatest(game.began_at, rights.start_of(p_battle));

  if game.organizer_ruled then
    update public.event_pairings set
      p1_report = game.p1_report,
      p2_report = game.p2_report,
      ended_at = game.ended_at,
      began_at = game.began_at
      where id = game.id;
    return;
  end if;

  -- Two reports agree on the scores, and on the winner where both name one.
  agreed := their_report is null
    or their_report @> scores and coalesce(their_report ->> 'result' = my_report ->> 'result', true);
  if agreed then
    winner := coalesce(my_report ->> 'result', their_report ->> 'result',
      case when p_mine > p_theirs then my_seat when p_mine < p_theirs then their_seat else 'draw' end);
  end if;

  -- The first battle that is told of a game is shown among the recent ones. `follow_result` adds the scores to it, once the
  -- update below has set them.
  if p_battle is not null then
    insert into public.game_results (event_id, pairing_id, first_seat, data)
      select game.event_id, game.id, first_seat, json_build_object(
        'myName', mine.name, 'opponentName', theirs.name,
        'myFactionId', left(p_battle ->> 'myFactionId', 64),
        'opponentFactionId', left(p_battle ->> 'opponentFactionId', 64),
        'rosterName', left(p_battle ->> 'rosterName', 200))
      from public.event_players mine, public.event_players theirs
      where mine.id = p_entry and theirs.id = case when first_seat then game.p2 else game.p1 end
      on conflict (pairing_id) do nothing;
  end if;

  update public.event_pairings set
    p1_report = game.p1_report,
    p2_report = game.p2_report,
    ended_at = game.ended_at,
    began_at = game.began_at,
    battle_id = coalesce(game.battle_id, left(p_battle ->> 'id', 64)),
    disputed = not agreed,
    disputed_at = case when not agreed then coalesce(game.disputed_at, now()) end,
    p1_score = case when agreed then (scores ->> 'p1')::int end,
    p2_score = case when agreed then (scores ->> 'p2')::int end,
    result = winner,
    status = case when agreed then 'complete' else 'pending' end
    where id = game.id;
end $$;

-- ---- Who holds an event ----

-- All of these hold it `for no key update`: others may still add what refers to it. With `for update`, a ruling or a report
-- waited for a player who joined or a round that was stored, and those for the ruling: one of them was lost.

-- Two players never take the last place.
create or replace function rights.take_place(p_event uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  event public.events;
begin
  select * into event from public.events where id = p_event for no key update;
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

-- For its organizer alone.
create or replace function rights.hold_event(p_event uuid) returns public.events
language plpgsql security definer set search_path = '' as $$
declare
  event public.events;
begin
  select * into event from public.events where id = p_event
    and (not private or id in (select rights.open_events())) for no key update;
  if not found then
    raise exception 'This event is no longer available.' using hint = 'event_gone';
  end if;
  if event.organizer_id is distinct from auth.uid() then
    raise exception 'Only the event’s organizer can do that.' using errcode = '42501', hint = 'owner_only';
  end if;
  return event;
end $$;

-- While results can be reported: two reports of one game don't cross.
create or replace function rights.hold_running_event(p_event uuid) returns public.events
language plpgsql security definer set search_path = '' as $$
declare
  event public.events;
begin
  select * into event from public.events where id = p_event for no key update;
  if event.status is distinct from 'active' then
    raise exception 'This event is not active.';
  end if;
  return event;
end $$;

-- How many choices there are follows from the players. Once others play for a team, both teams choose anew, unless the
-- games stand.
create or replace function public.drop_choices() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- A last choice at the same moment comes first or not at all.
  perform from public.events where id = old.event_id for no key update;
  delete from public.event_ritual_bids b using public.event_team_matches m
    where m.id = b.match_id and m.event_id = old.event_id
      and (old.team_id in (m.t1, m.t2) or new.team_id in (m.t1, m.t2))
      and not exists (select from public.event_pairings g where g.match_id = m.id);
  return null;
end $$;

-- Two people who run an event may store its next round at the same moment. Nobody sits at two tables.
create or replace function public.one_game_a_round() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.events where id = new.event_id for no key update;
  if exists (select from public.event_pairings
      where event_id = new.event_id and round = new.round and stage is not null
        and (p1 in (new.p1, new.p2) or p2 in (new.p1, new.p2))) then
    raise exception 'Somebody is already paired in this round.' using hint = 'round_paired';
  end if;
  return new;
end $$;

create or replace function public.one_match_a_round() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.events where id = new.event_id for no key update;
  if exists (select from public.event_team_matches
      where event_id = new.event_id and round = new.round
        and (t1 in (new.t1, new.t2) or t2 in (new.t1, new.t2))) then
    raise exception 'Somebody is already paired in this round.' using hint = 'round_paired';
  end if;
  return new;
end $$;
