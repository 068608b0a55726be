-- One of two phones may know a league game as a round’s, and the other one, which told of it later, as one that nobody
-- paired: it counted twice where their scores differ. So it is noted of a round’s game, too, when it ended.
--
-- A phone without a connection still shows the round’s game that its player has reported, and may take the next battle for
-- it. In a league that is a game of its own, unless the two don’t agree on the first and play or track it anew.
create or replace function public.report_pairing_result(in_pairing_id uuid, in_my_score int, in_opp_score int,
  in_battle json default null, in_my_result text default null)
returns void language plpgsql security definer set search_path = '' as $$
declare
  game public.event_pairings;
  event public.events;
  me public.event_players;
  reported text;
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
  reported := case me.id when game.p1 then game.p1_report else game.p2_report end ->> 'battle';
  if event.pairing = 'open' and not game.disputed and reported <> left(in_battle ->> 'id', 64) then
    perform public.report_league_game(game.event_id, case me.id when game.p1 then game.p2 else game.p1 end,
      in_my_score, in_opp_score, left('solo:' || (in_battle ->> 'id'), 64), in_battle);
    return;
  end if;
  -- Of what is typed in, nobody knows when it was played.
  if event.pairing = 'open' and in_battle is not null
      and not exists (select from rights.logged_games where pairing_id = game.id) then
    insert into rights.logged_games values (game.event_id, 'round:' || game.id,
      array[least(game.p1, game.p2), greatest(game.p1, game.p2)], game.id,
      now() - coalesce((in_battle ->> 'secondsAgo')::int, 0) * interval '1 second') on conflict do nothing;
  end if;
  perform rights.take_report(game.id, me.id, in_my_score, in_opp_score, in_my_result, in_battle);
end $$;
