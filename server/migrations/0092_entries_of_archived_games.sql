-- Whose name stands beside an archived game, so that a deleted account takes its own along and no namesake's.
alter table public.game_stats add column entry_a uuid, add column entry_b uuid;
create index on public.game_stats (entry_a);
create index on public.game_stats (entry_b);

-- A game that a phone sends, checked.
create or replace function rights.read_game(p_game json, p_key text) returns public.game_stats
language plpgsql security definer set search_path = '' as $$
declare
  game public.game_stats;
  named record;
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
  select p.id as mine, p.name as my_name, o.id as theirs, o.name as their_name into named
    from public.event_players p join public.events e on e.id = p.event_id
    left join public.event_players o on o.event_id = e.id and o.id <> p.id and o.name = game.player_b
    where p.user_id = auth.uid() and not e.private and e.name = game.event_name
    order by o.name limit 1;
  if not found then
    game.event_name := null;
  end if;
  game.entry_a := case when game.player_a is not null then named.mine end;
  game.player_a := case when game.player_a is not null then named.my_name end;
  game.entry_b := named.theirs;
  game.player_b := named.their_name;
  return game;
end $$;

-- A linked game counts once, and only while its two phones agree on the result.
create or replace function public.post_game_claim(in_key text, in_claim json) returns void
language plpgsql security definer set search_path = '' as $$
declare
  mine public.game_stats := rights.read_game(in_claim, in_key);
  claims public.game_claims;
  one public.game_stats;
  other public.game_stats;
  is_first_side boolean;
begin
  insert into public.game_claims (game_key, claim_a, poster_a, created_at)
    values (in_key, to_jsonb(mine), auth.uid(), rights.next_game_time()) on conflict do nothing;
  select * into claims from public.game_claims where game_key = in_key for update;
  is_first_side := claims.claim_a ->> 'faction_a' = mine.faction_a;
  if auth.uid() = claims.poster_a or claims.poster_a is null and is_first_side then
    claims.claim_a := to_jsonb(mine);
    claims.poster_a := auth.uid();
  elsif auth.uid() = claims.poster_b
      or claims.claim_b is null and (auth.uid() is not null or not is_first_side)
      or claims.poster_b is null and claims.claim_b ->> 'faction_a' = mine.faction_a then
    claims.claim_b := to_jsonb(mine);
    claims.poster_b := auth.uid();
  else
    raise exception 'Both players of this game have sent their result.' using errcode = '42501';
  end if;

  one := jsonb_populate_record(null::public.game_stats, claims.claim_a);
  other := jsonb_populate_record(null::public.game_stats, claims.claim_b);
  claims.status := case
    when claims.claim_b is null then 'open'
    when (one.score_a, one.score_b) = (other.score_b, other.score_a)
      and one.result = case other.result when 'a' then 'b' when 'b' then 'a' else 'draw' end then 'agreed'
    else 'disputed' end;
  update public.game_claims set claim_a = claims.claim_a, poster_a = claims.poster_a, claim_b = claims.claim_b,
    poster_b = claims.poster_b, status = claims.status where game_key = in_key;

  delete from public.game_stats where game_key = in_key;
  if claims.status <> 'disputed' then
    one.id := claims.game_id;
    one.created_at := claims.created_at;
    -- Each phone knows its own army best.
    one.list_a := coalesce(one.list_a, other.list_b);
    one.list_b := coalesce(other.list_a, one.list_b);
    one.detachments_b := coalesce(nullif(other.detachments_a, '{}'), one.detachments_b);
    one.player_a := coalesce(one.player_a, other.player_b);
    one.player_b := coalesce(one.player_b, other.player_a);
    one.entry_a := coalesce(one.entry_a, other.entry_b);
    one.entry_b := coalesce(one.entry_b, other.entry_a);
    one.event_name := coalesce(one.event_name, other.event_name);
    insert into public.game_stats values (one.*);
  end if;
end $$;

-- Games from before this have names alone.
create function rights.without_name(p_game jsonb, p_entry uuid, p_name text, p_event text) returns jsonb
language sql immutable set search_path = '' as $$
  select p_game || coalesce(jsonb_object_agg('player_' || side, 'Player'), '{}') from unnest(array['a', 'b']) side
  where p_game ->> ('entry_' || side) = p_entry::text or p_game ->> ('entry_' || side) is null
    and p_game ->> 'event_name' = p_event and p_game ->> ('player_' || side) = p_name
$$;

create or replace function public.forget_entrant() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  event text := (select name from public.events where id = old.event_id);
begin
  update public.game_stats set player_a = 'Player'
    where entry_a = old.id or entry_a is null and event_name = event and player_a = old.name;
  update public.game_stats set player_b = 'Player'
    where entry_b = old.id or entry_b is null and event_name = event and player_b = old.name;
  -- From these a game's row is made anew.
  update public.game_claims set claim_a = rights.without_name(claim_a, old.id, old.name, event),
      claim_b = rights.without_name(claim_b, old.id, old.name, event)
    where event in (claim_a ->> 'event_name', claim_b ->> 'event_name')
      or old.id::text in (claim_a ->> 'entry_a', claim_a ->> 'entry_b', claim_b ->> 'entry_a', claim_b ->> 'entry_b');
  new.name := 'Player';
  return new;
end $$;
