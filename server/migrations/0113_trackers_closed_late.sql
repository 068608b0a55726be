-- A player may close the tracker long after others have told of the game: with other scores it counted as a game of its own.
-- Two reports are of one game if their scores are close, or if they ended within an hour.
create or replace function rights.fits(game public.event_pairings, p_entry uuid, p_mine int, p_theirs int, p_key text,
  p_battle json, p_meant uuid)
returns int language plpgsql stable set search_path = '' as $$
declare
  own jsonb := case p_entry when game.p1 then game.p1_report else game.p2_report end;
  -- From what the player has typed in, or else from what counts.
  points_off int := greatest(
    abs(coalesce((own ->> 'p1')::int, game.p1_score) - case p_entry when game.p1 then p_mine else p_theirs end),
    abs(coalesce((own ->> 'p2')::int, game.p2_score) - case p_entry when game.p1 then p_theirs else p_mine end));
  -- Nobody knows when a game ended whose result is typed in.
  late interval := case when p_battle is not null then rights.end_of(p_battle) - game.ended_at end;
  -- Earlier versions of the app don’t tell how long a battle took.
  played interval := coalesce((p_battle ->> 'secondsPlayed')::int, 7200) * interval '1 second';
begin
  return case
    -- The same report, or a correction.
    when own ->> 'battle' = left(p_battle ->> 'id', 64)
      or exists (select from rights.logged_games where pairing_id = game.id and game_key = p_key) then 1
    -- Somebody else was faster to type the result in.
    when p_battle is null and own is null and points_off = 0 then 2
    -- A battle’s result may be typed in from memory, also by its player. What was over when it began is another game.
    when own ->> 'battle' is null and points_off <= 10 and late < played then 2
    -- What the organizer alone has entered may be the game before, unless the battle was begun for it.
    when own is null and (game.id = p_meant or coalesce(game.p1_report, game.p2_report) is not null)
      and late between interval '-1 hour' and interval '1 hour' then 3
    -- The game for which it was begun, perhaps anew since the two don’t agree, or another one that is still to be played.
    when game.result is null and game.id = p_meant then 4
    when game.result is null and not game.disputed then 5
  end;
end $$;
