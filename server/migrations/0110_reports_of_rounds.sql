-- One of two phones may know a league game as a round’s, and the other one, which told of it later, as one that nobody
-- paired: it counted twice where their scores differ. So it is noted of a round’s game, too, when it ended.
create or replace function public.report_pairing_result(in_pairing_id uuid, in_my_score int, in_opp_score int,
  in_battle json default null, in_my_result text default null)
returns void language plpgsql security definer set search_path = '' as $$
declare
  game record;
  event public.events;
begin
  select g.id, g.event_id, g.p1, g.p2, p.id as entry into game from public.event_pairings g
    join public.event_players p on p.id in (g.p1, g.p2) and p.user_id = auth.uid()
    where g.id = in_pairing_id and g.p2 is not null;
  if not found then
    raise exception 'You are not a player in this pairing.' using errcode = '42501';
  end if;
  event := rights.hold_running_event(game.event_id);
  if event.pairing = 'open' and not exists (select from rights.logged_games where pairing_id = game.id) then
    insert into rights.logged_games values (game.event_id, 'round:' || game.id,
      array[least(game.p1, game.p2), greatest(game.p1, game.p2)], game.id,
      now() - coalesce((in_battle ->> 'secondsAgo')::int, 0) * interval '1 second');
  end if;
  perform rights.take_report(game.id, game.entry, in_my_score, in_opp_score, in_my_result, in_battle);
end $$;
