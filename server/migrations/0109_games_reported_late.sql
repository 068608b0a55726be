-- A phone without a connection tells of its battle later, and the opponent or the organizer may have told of the game by
-- then. Two reports are of one game if their scores are the same, or if they ended within half an hour.

-- When the game was over, as far as anybody has told. Those known so far were told of at once.
alter table public.event_pairings add column ended_at timestamptz;
update public.event_pairings g set ended_at = coalesce(
  (select created_at from public.game_results where pairing_id = g.id), case when g.stage is null then g.created_at end);

create function public.note_end() returns trigger language plpgsql set search_path = '' as $$
begin
  new.ended_at := now();
  return new;
end $$;
create trigger note_end before update of result on public.event_pairings
  for each row when (new.result is not null and new.ended_at is null) execute function public.note_end();

create function rights.end_of(p_battle json) returns timestamptz language sql stable set search_path = '' as $$
  select now() - coalesce((p_battle ->> 'secondsAgo')::int, 0) * interval '1 second'
$$;

-- Which of their games a player’s report is of: the one that it fits best, from 1 on. Null means that it is of another one.
create function rights.fits(game public.event_pairings, p_entry uuid, p_mine int, p_theirs int, p_key text, p_battle json,
  p_meant uuid)
returns int language plpgsql stable set search_path = '' as $$
declare
  own jsonb := case p_entry when game.p1 then game.p1_report else game.p2_report end;
  scores jsonb := case p_entry when game.p1 then jsonb_build_object('p1', p_mine, 'p2', p_theirs)
    else jsonb_build_object('p1', p_theirs, 'p2', p_mine) end;
  is_meant boolean := coalesce(game.id = p_meant, false);
  is_open boolean := game.result is null and not game.disputed;
  is_tracked boolean := coalesce(game.p1_report ->> 'battle', game.p2_report ->> 'battle') is not null;
  -- Once a result is typed in, the game has ended; nobody knows when.
  late interval := case when p_battle is not null then rights.end_of(p_battle) - game.ended_at end;
begin
  return case
    -- The same report, or a correction.
    when own ->> 'battle' = left(p_battle ->> 'id', 64)
      or exists (select from rights.logged_games where pairing_id = game.id and game_key = p_key) then 1
    -- Who has told of the game tells of the next one, unless a battle is of what its player has typed in, or the two don’t
    -- agree and have played or tracked it anew.
    when own is not null and (p_battle is null or own ->> 'battle' is not null) and not (is_meant and game.disputed) then null
    when scores <@ any (array[game.p1_report, game.p2_report, jsonb_build_object('p1', game.p1_score, 'p2', game.p2_score)])
      then 2
    when is_tracked and late between interval '-30 minutes' and interval '30 minutes' then 3
    when late between interval '-30 minutes' and interval '0' then 4
    -- Others may type the result in while the player’s tracker is still open. What ends an hour later is the next game;
    -- earlier versions of the app don’t tell when that was.
    when is_meant and (is_open or game.disputed or coalesce(late <= interval '1 hour', true)
      or p_battle ->> 'secondsAgo' is null) then 5
    when own is null and game.stage is null and not game.organizer_ruled
      and late between interval '0' and interval '30 minutes' then 6
    when is_open and game.stage is not null then 7
  end;
end $$;

-- A ruling stays, and a report that comes after it names the battle: its player’s log follows the ruling, too.
create or replace function rights.take_report(p_game uuid, p_entry uuid, p_mine int, p_theirs int, p_result text, p_battle json)
returns void language plpgsql security definer set search_path = '' as $$
declare
  game public.event_pairings;
  first_seat boolean;
  report jsonb;
  agreed boolean;
  winner text;
  -- What makes up no difference between two reports.
  beside constant text[] := '{result,battle}';
begin
  perform rights.check_scores(p_mine, p_theirs);
  select * into game from public.event_pairings where id = p_game for update;
  first_seat := game.p1 = p_entry;
  if game.organizer_ruled
      and (p_battle is null or case when first_seat then game.p1_report else game.p2_report end ->> 'battle' is not null) then
    raise exception 'The organizer has ruled on this game.' using hint = 'organizer_ruled';
  end if;
  -- Whoever concedes can lose with the higher score.
  winner := case p_result when 'win' then case when first_seat then 'p1' else 'p2' end
    when 'loss' then case when first_seat then 'p2' else 'p1' end when 'draw' then 'draw' end;
  report := json_build_object('p1', case when first_seat then p_mine else p_theirs end,
    'p2', case when first_seat then p_theirs else p_mine end, 'result', winner,
    'battle', coalesce(left(p_battle ->> 'id', 64),
      case when first_seat then game.p1_report else game.p2_report end ->> 'battle'));
  if first_seat then
    game.p1_report := report;
  else
    game.p2_report := report;
  end if;
  if game.organizer_ruled then
    update public.event_pairings set p1_report = game.p1_report, p2_report = game.p2_report where id = game.id;
    return;
  end if;
  agreed := game.p1_report is null or game.p2_report is null
    or (game.p1_report - beside = game.p2_report - beside
      and coalesce(game.p1_report ->> 'result' = game.p2_report ->> 'result', true));
  winner := coalesce(game.p1_report ->> 'result', game.p2_report ->> 'result',
    case sign((report ->> 'p1')::int - (report ->> 'p2')::int) when 1 then 'p1' when -1 then 'p2' else 'draw' end);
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
    disputed = not agreed,
    p1_score = case when agreed then (report ->> 'p1')::int end,
    p2_score = case when agreed then (report ->> 'p2')::int end,
    result = case when agreed then winner end,
    status = case when agreed then 'complete' else 'pending' end,
    battle_id = coalesce(game.battle_id, left(p_battle ->> 'id', 64)),
    ended_at = least(game.ended_at, rights.end_of(p_battle))
    where id = game.id;
end $$;

-- A game of an event whose players meet as they like. A phone without a connection may take a battle for a round’s game that
-- was played: which one it means decides only where nobody has told of any that fits.
create function rights.report_free_game(event public.events, p_entry uuid, p_opponent uuid, p_mine int, p_theirs int,
  p_key text, p_battle json, p_meant uuid default null)
returns uuid language plpgsql security definer set search_path = '' as $$
declare
  game uuid;
begin
  -- The organizer may just be taking its round back.
  select g.id into game
    from public.event_pairings g, rights.fits(g, p_entry, p_mine, p_theirs, p_key, p_battle, p_meant) fits
    where g.event_id = event.id and (g.p1, g.p2) in ((p_entry, p_opponent), (p_opponent, p_entry)) and fits is not null
    order by fits, g.created_at desc limit 1 for update of g;
  if not found then
    insert into public.event_pairings (event_id, round, p1, p2, created_at)
      values (event.id, greatest(event.current_round, 1), p_entry, p_opponent,
        -- It counts for the day on which it ended; phones tell of it for a week. A phase of a campaign that has ended takes
        -- no new games.
        case when event.campaign is null then least(greatest(rights.end_of(p_battle), now() - interval '7 days'), now())
          else now() end)
      returning id into game;
  end if;
  if p_key is not null then
    insert into rights.logged_games
      values (event.id, p_key, array[least(p_entry, p_opponent), greatest(p_entry, p_opponent)], game) on conflict do nothing;
  end if;
  perform rights.take_report(game, p_entry, p_mine, p_theirs, p_battle ->> 'result', p_battle);
  return game;
end $$;

create or replace function public.report_league_game(in_event_id uuid, in_opponent uuid, in_my_score int, in_opp_score int,
  in_key text default null, in_battle json default null)
returns uuid language plpgsql security definer set search_path = '' as $$
declare
  event public.events;
  me public.event_players;
begin
  select * into me from public.event_players where event_id = in_event_id and user_id = auth.uid();
  if not found then
    raise exception 'You are not a member of this event.' using errcode = '42501';
  end if;
  if in_opponent = me.id then
    raise exception 'You have to pick a different opponent.';
  end if;
  if not exists (select from public.event_players where id = in_opponent and event_id = in_event_id) then
    raise exception 'Your opponent is not a member.';
  end if;
  event := rights.hold_running_event(in_event_id);
  if event.pairing <> 'open' then
    raise exception 'This event generates its own pairings.';
  end if;
  return rights.report_free_game(event, me.id, in_opponent, in_my_score, in_opp_score, in_key, in_battle);
end $$;

create or replace function public.report_pairing_result(in_pairing_id uuid, in_my_score int, in_opp_score int,
  in_battle json default null, in_my_result text default null)
returns void language plpgsql security definer set search_path = '' as $$
declare
  game public.event_pairings;
  event public.events;
  me public.event_players;
begin
  select p.* into me from public.event_pairings g
    join public.event_players p on p.id in (g.p1, g.p2) and p.user_id = auth.uid()
    where g.id = in_pairing_id and g.p2 is not null;
  if found then
    event := rights.hold_running_event(me.event_id);
    -- The organizer may just have taken the round back, or paired the opponent with somebody else.
    select * into game from public.event_pairings where id = in_pairing_id and me.id in (p1, p2) for update;
  end if;
  if not found then
    raise exception 'You are not a player in this pairing.' using errcode = '42501';
  end if;
  if event.pairing = 'open' and in_battle is not null then
    perform rights.report_free_game(event, me.id, case me.id when game.p1 then game.p2 else game.p1 end,
      in_my_score, in_opp_score, null, in_battle, game.id);
  else
    perform rights.take_report(game.id, me.id, in_my_score, in_opp_score, in_my_result, in_battle);
  end if;
end $$;
