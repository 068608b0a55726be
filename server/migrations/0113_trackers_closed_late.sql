-- A player may close the tracker long after others have told of the game: with other scores it counted as a game of its own.
-- Now the times tell as well, since the same two players are never at two games at once.
alter table public.event_pairings
  -- When the game was begun. Only trackers tell.
  add column began_at timestamptz,
  -- When the two players first told different results.
  add column disputed_at timestamptz;

-- Earlier versions of the app don’t tell how long a battle took.
create function rights.start_of(p_battle json) returns timestamptz language sql stable strict set search_path = '' as $$
  select rights.end_of(p_battle) - coalesce((p_battle ->> 'secondsPlayed')::int, 7200) * interval '1 second'
$$;

do $$
declare
  take_report text := pg_get_functiondef('rights.take_report(uuid, uuid, int, int, text, json)'::regprocedure);
begin
  take_report := replace(take_report, 'ended_at = least(game.ended_at, rights.end_of(p_battle))',
    'ended_at = least(game.ended_at, rights.end_of(p_battle)),
    began_at = greatest(game.began_at, rights.start_of(p_battle))');
  execute replace(take_report, 'disputed = not agreed,',
    'disputed = not agreed,
    disputed_at = case when not agreed then coalesce(game.disputed_at, now()) end,');
end $$;

create or replace function rights.fits(game public.event_pairings, p_entry uuid, p_mine int, p_theirs int, p_key text,
  p_battle json, p_meant uuid)
returns int language plpgsql stable set search_path = '' as $$
declare
  -- What the player has told of this game so far.
  own jsonb := case p_entry when game.p1 then game.p1_report else game.p2_report end;
  -- How far the scores are from those, or else from the ones that count.
  points_off int := greatest(
    abs(coalesce((own ->> 'p1')::int, game.p1_score) - case p_entry when game.p1 then p_mine else p_theirs end),
    abs(coalesce((own ->> 'p2')::int, game.p2_score) - case p_entry when game.p1 then p_theirs else p_mine end));
  -- Neither was over when the other one began.
  overlap boolean := rights.start_of(p_battle) < game.ended_at
    and coalesce(game.began_at < rights.end_of(p_battle), true);
  -- Both began, or both ended, within an hour: one of the two may close the tracker late.
  together boolean := least(abs(extract(epoch from rights.start_of(p_battle) - game.began_at)),
    abs(extract(epoch from rights.end_of(p_battle) - game.ended_at))) <= 3600;
begin
  return case
    -- The same report, sent again or corrected.
    when own ->> 'battle' = left(p_battle ->> 'id', 64)
      or exists (select from rights.logged_games where pairing_id = game.id and game_key = p_key) then 1
    -- A result that is typed in, and that somebody else has told before.
    when p_battle is null and own is null and points_off = 0 then 2
    -- A tracked battle. Who has typed its result in from memory, maybe its own player, may be some points off.
    when own ->> 'battle' is null and overlap and points_off <= 10 then case when together then 2 else 3 end
    -- The two tell quite different scores. What only the organizer has entered may be the game before, unless the battle was
    -- begun for this one.
    when own is null and overlap and together
      and (game.id = p_meant or coalesce(game.p1_report, game.p2_report) is not null) then 4
    -- The round’s game for which the battle was begun: for the first time, or anew after the two had told different results.
    when game.id = p_meant and game.result is null and coalesce(game.disputed_at < rights.start_of(p_battle), true) then 5
    -- Another round’s game that the two have yet to play.
    when game.result is null and not game.disputed then 6
  end;
end $$;
