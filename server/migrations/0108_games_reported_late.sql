-- When a tracked game ended. A phone without a connection tells of it later; those known so far were told of at once.
alter table rights.logged_games add column ended_at timestamptz;
update rights.logged_games l set ended_at = g.created_at
  from public.event_pairings g where g.id = l.pairing_id and g.stage is null;

-- Two phones that track one game end it at about the same time, whenever they tell of it. What the opponent has just
-- reported may be another game; and a game that is a round’s, or was ruled on meanwhile, isn’t logged once more. It counts
-- for the day on which it ended, also where a phone without a connection tells of it after the season. Phones do so for a
-- week.
create or replace function public.report_league_game(in_event_id uuid, in_opponent uuid, in_my_score int, in_opp_score int,
  in_key text default null, in_battle json default null)
returns uuid language plpgsql security definer set search_path = '' as $$
declare
  event public.events;
  me public.event_players;
  pair uuid[];
  game uuid;
  ended timestamptz := now() - coalesce((in_battle ->> 'secondsAgo')::int, 0) * interval '1 second';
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
  pair := array[least(me.id, in_opponent), greatest(me.id, in_opponent)];
  select pairing_id into game from rights.logged_games
    where event_id = in_event_id and game_key = in_key and players = pair;
  if not found then
    select id into game from public.event_pairings
      where event_id = in_event_id and not organizer_ruled
        and ((p1, p2) = (me.id, in_opponent) and p1_report is null
            and p2_report @> jsonb_build_object('p1', in_my_score, 'p2', in_opp_score)
          or (p1, p2) = (in_opponent, me.id) and p2_report is null
            and p1_report @> jsonb_build_object('p1', in_opp_score, 'p2', in_my_score))
      order by created_at desc limit 1;
    -- The organizer may have entered it at the table or corrected it, while a player went on tracking for a while.
    if not found then
      select id into game from public.event_pairings
        where event_id = in_event_id and organizer_ruled and stage is null and created_at > ended - interval '3 hours'
          and ((p1, p2) = (me.id, in_opponent) and p1_report is null
              and ((p1_score, p2_score) = (in_my_score, in_opp_score)
                or p2_report @> jsonb_build_object('p1', in_my_score, 'p2', in_opp_score))
            or (p1, p2) = (in_opponent, me.id) and p2_report is null
              and ((p1_score, p2_score) = (in_opp_score, in_my_score)
                or p1_report @> jsonb_build_object('p1', in_opp_score, 'p2', in_my_score)))
        order by created_at limit 1;
    end if;
    if not found then
      select g.id into game from public.event_pairings g join rights.logged_games l on l.pairing_id = g.id
        where g.event_id = in_event_id
          and ((g.p1, g.p2) = (me.id, in_opponent) and g.p1_report is null
            or (g.p1, g.p2) = (in_opponent, me.id) and g.p2_report is null)
          and l.ended_at between ended - interval '30 minutes' and ended + interval '30 minutes'
        order by greatest(l.ended_at - ended, ended - l.ended_at) limit 1;
    end if;
    if not found then
      select id into game from public.event_pairings
        where event_id = in_event_id and stage is not null and result is null and not disputed
          and (p1, p2) in ((me.id, in_opponent), (in_opponent, me.id))
        order by round desc limit 1;
    end if;
    if not found then
      insert into public.event_pairings (event_id, round, p1, p2, created_at)
        values (in_event_id, greatest(event.current_round, 1), me.id, in_opponent,
          -- A phase of a campaign that has ended takes no new games.
          case when event.campaign is null then least(greatest(ended, now() - interval '7 days'), now()) else now() end)
        returning id into game;
    end if;
    if in_key is not null then
      insert into rights.logged_games values (in_event_id, in_key, pair, game, ended);
    end if;
  end if;
  perform rights.take_report(game, me.id, in_my_score, in_opp_score, in_battle ->> 'result', in_battle);
  return game;
end $$;
