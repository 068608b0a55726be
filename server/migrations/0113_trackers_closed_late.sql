-- A player may close the tracker long after the game, when others have told of it: with other scores it counted as a game of
-- its own. And the scores of an earlier game, of which only the opponent had told, made a later round’s game that one.
create or replace function rights.fits(game public.event_pairings, p_entry uuid, p_mine int, p_theirs int, p_key text,
  p_battle json, p_meant uuid)
returns int language plpgsql stable set search_path = '' as $$
declare
  own jsonb := case p_entry when game.p1 then game.p1_report else game.p2_report end;
  p1 int := case p_entry when game.p1 then p_mine else p_theirs end;
  p2 int := case p_entry when game.p1 then p_theirs else p_mine end;
  -- How many points the scores are off what was told of the game so far.
  points_off int := (select min(greatest(abs(first - p1), abs(second - p2))) from (values
    ((game.p1_report ->> 'p1')::int, (game.p1_report ->> 'p2')::int),
    ((game.p2_report ->> 'p1')::int, (game.p2_report ->> 'p2')::int),
    (game.p1_score, game.p2_score)) as told (first, second));
  is_meant boolean := coalesce(game.id = p_meant, false);
  is_open boolean := game.result is null and not game.disputed;
  is_tracked boolean := coalesce(game.p1_report ->> 'battle', game.p2_report ->> 'battle') is not null;
  -- Once a result is typed in, the game has ended; nobody knows when.
  late interval := case when p_battle is not null then rights.end_of(p_battle) - game.ended_at end;
  -- So late the tracker of this game may be closed: it was open for half an hour when others told of the game.
  latest interval := greatest(interval '30 minutes',
    (p_battle ->> 'secondsPlayed')::int * interval '1 second' - interval '30 minutes');
begin
  return case
    -- The same report, or a correction.
    when own ->> 'battle' = left(p_battle ->> 'id', 64)
      or exists (select from rights.logged_games where pairing_id = game.id and game_key = p_key) then 1
    -- Who has told of the game tells of the next one, unless a battle is of what its player has typed in, or the two don’t
    -- agree and have played or tracked it anew.
    when own is not null and (p_battle is null or own ->> 'battle' is not null) and not (is_meant and game.disputed) then null
    when points_off = 0 and coalesce(late < interval '1 day', true) then 2
    -- Typed in from memory, however long after the battle, or its tracker was closed late. By then the next game may have
    -- begun, or have ended, too: that is the one with scores further apart.
    when points_off <= 10 and late < latest and (late > interval '-30 minutes' or not is_tracked) then 3
    when is_tracked and late between interval '-30 minutes' and interval '30 minutes' then 4
    -- A ruling would change the scores in the player’s log: it has to be close.
    when late between interval '-30 minutes' and interval '0' and not game.organizer_ruled then 5
    -- Others may type the result in while the player’s tracker is still open. What ends an hour later is the next game;
    -- earlier versions of the app don’t tell when that was.
    when is_meant and (is_open or game.disputed or not is_tracked and coalesce(late <= interval '1 hour', true)
      or p_battle ->> 'secondsAgo' is null) then 6
    when own is null and game.stage is null and not game.organizer_ruled
      and late between interval '0' and interval '30 minutes' then 7
    when is_open and game.stage is not null then 8
  end;
end $$;
