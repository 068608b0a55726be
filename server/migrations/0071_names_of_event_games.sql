-- A game that a phone sends, checked.
create or replace function rights.read_game(p_game json, p_key text) returns public.game_stats
language plpgsql security definer set search_path = '' as $$
declare
  game public.game_stats;
  mine text;
  theirs text;
begin
  if octet_length(p_game::text) > 20480 then
    raise exception 'This game is too large.' using errcode = '22023';
  end if;
  game := json_populate_record(null::public.game_stats, p_game);
  if (game.score_a between 0 and 999 and game.score_b between 0 and 999 and game.result in ('a', 'b', 'draw')
      and game.faction_a ~ '^[a-z0-9-]{1,64}$' and coalesce(game.faction_b, 'x') ~ '^[a-z0-9-]{1,64}$'
      and game.source ~ '^[a-z-]{1,32}$' and length(game.edition) <= 16 and game.played_on is not null
      and length(p_key) between 1 and 80) is not true then
    raise exception 'This is no finished game.' using errcode = '22023';
  end if;
  game.game_key := p_key;
  game.list_a := (select id from public.army_lists where id = game.list_a);
  game.list_b := (select id from public.army_lists where id = game.list_b);
  -- Games are anonymous. Names show only in a public event, sent by somebody who plays in it, and as its entries have
  -- them. Of several events of one name it is the one where the opponent plays, too.
  select p.name, o.name into mine, theirs
    from public.event_players p join public.events e on e.id = p.event_id
    left join public.event_players o on o.event_id = e.id and o.id <> p.id and o.name = game.player_b
    where p.user_id = auth.uid() and not e.private and e.name = game.event_name
    order by o.name limit 1;
  if not found then
    game.event_name := null;
  end if;
  game.player_a := case when game.player_a is not null then mine end;
  game.player_b := theirs;
  return game;
end $$;
