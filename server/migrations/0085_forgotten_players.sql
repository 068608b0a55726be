-- Of a deleted account the results stay, and not the name: neither in the event nor in the archive of all games.
create or replace function public.forget_entrant() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  event text := (select name from public.events where id = old.event_id);
begin
  update public.game_stats set
      player_a = case when player_a = old.name then 'Player' else player_a end,
      player_b = case when player_b = old.name then 'Player' else player_b end
    where event_name = event and old.name in (player_a, player_b);
  -- From these a game's row is made anew.
  update public.game_claims set
      claim_a = case when claim_a ->> 'player_a' = old.name then claim_a || '{"player_a": "Player"}'
        when claim_a ->> 'player_b' = old.name then claim_a || '{"player_b": "Player"}' else claim_a end,
      claim_b = case when claim_b ->> 'player_a' = old.name then claim_b || '{"player_a": "Player"}'
        when claim_b ->> 'player_b' = old.name then claim_b || '{"player_b": "Player"}' else claim_b end
    where event in (claim_a ->> 'event_name', claim_b ->> 'event_name');
  new.name := 'Player';
  return new;
end $$;
