-- ---- Lists that were played ----

-- The text behind a list's id, as the app writes it.
create function rights.list_text(p_edition text, p_faction text, p_detachments text[], p_disposition text, p_points int,
  p_units jsonb) returns text language sql stable set search_path = '' as $$
  select array_to_string(array['quorvel-list-v1', p_edition, p_faction, array_to_string(p_detachments, '|'),
    p_disposition, p_points::text, (
      select string_agg(array_to_string(array[u ->> 'unitId', u ->> 'name', u ->> 'alliedFactionId', u ->> 'tierIndex',
        u ->> 'models', u ->> 'points', u ->> 'enhancementName', u ->> 'upgradeName',
        case when u -> 'warlord' = 'true' then 'W' end,
        (select string_agg(name, '|' order by n) from jsonb_array_elements_text(u -> 'wargear') with ordinality w(name, n))
      ], '~', ''), ';' order by place)
      from jsonb_array_elements(p_units) with ordinality units(u, place))
  ], E'\n', '')
$$;

-- The same list is one row, whoever played it. Its id is the hash of its text, so that nobody puts another list there.
create table public.army_lists (
  id text primary key,
  edition text check (length(edition) <= 16),
  faction text not null check (length(faction) between 1 and 64),
  faction_name text not null check (length(faction_name) <= 100),
  detachments text[] not null default '{}' check (octet_length(detachments::text) <= 1024),
  disposition text check (length(disposition) <= 100),
  points int not null,
  points_limit int,
  battle_ready boolean not null default false,
  units jsonb not null check (jsonb_typeof(units) = 'array' and octet_length(units::text) <= 65536),
  created_at timestamptz not null default now(),
  constraint own_hash check (id = encode(sha256(convert_to(
    rights.list_text(edition, faction, detachments, disposition, points, units), 'UTF8')), 'hex'))
);
alter table public.army_lists enable row level security;
revoke all on public.army_lists from anon, authenticated;
grant select, insert on public.army_lists to anon, authenticated;
create policy "everybody reads" on public.army_lists for select to anon, authenticated using (true);
create policy "everybody adds" on public.army_lists for insert to anon, authenticated with check (true);

create table public.army_list_owners (
  user_id uuid not null references auth.users on delete cascade,
  list_id text not null references public.army_lists,
  roster_id text,
  primary key (user_id, list_id)
);
alter table public.army_list_owners enable row level security;
revoke all on public.army_list_owners from anon, authenticated;
grant select, insert on public.army_list_owners to authenticated;
create policy own on public.army_list_owners to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));

-- ---- Finished games ----

-- Written by the procedures below alone. A row shows the game from side A.
create table public.game_stats (
  id uuid primary key default gen_random_uuid(),
  -- No two games have the same: the archive turns its pages by it.
  created_at timestamptz not null,
  source text not null,
  edition text not null,
  points_limit int,
  faction_a text not null,
  detachments_a text[],
  faction_b text,
  detachments_b text[],
  score_a int not null,
  score_b int not null,
  mission_a text,
  mission_b text,
  result text not null,
  conceded text,
  played_on date not null,
  game_key text not null unique,
  completed boolean,
  rounds_played int,
  primary_rounds_a jsonb,
  primary_rounds_b jsonb,
  secondaries_a jsonb,
  secondaries_b jsonb,
  list_a text references public.army_lists,
  list_b text references public.army_lists,
  player_a text,
  player_b text,
  event_name text
);
create index on public.game_stats (created_at);
create index on public.game_stats (created_at) where list_a is not null or list_b is not null;
create index on public.game_stats (source, created_at) where list_a is not null or list_b is not null;
alter table public.game_stats enable row level security;
create policy "everybody reads" on public.game_stats for select to anon, authenticated using (true);
revoke all on public.game_stats from anon, authenticated;
-- All but the key: with it, a stranger could dispute the game.
grant select (id, created_at, source, edition, points_limit, faction_a, detachments_a, faction_b, detachments_b, score_a,
  score_b, mission_a, mission_b, result, conceded, played_on, completed, rounds_played, primary_rounds_a,
  primary_rounds_b, secondaries_a, secondaries_b, list_a, list_b, player_a, player_b, event_name)
  on public.game_stats to anon, authenticated;

-- What the two phones of a linked game say of it, each from its own side.
create table public.game_claims (
  game_key text primary key,
  claim_a jsonb not null,
  claim_b jsonb,
  status text not null default 'open' check (status in ('open', 'agreed', 'disputed')),
  -- Who posted; none for a phone that was signed out.
  poster_a uuid references auth.users on delete set null,
  poster_b uuid references auth.users on delete set null,
  -- Those of the game's row, which comes and goes with a dispute.
  game_id uuid not null default gen_random_uuid(),
  created_at timestamptz not null
);
create index on public.game_claims (poster_a);
create index on public.game_claims (poster_b);
alter table public.game_claims enable row level security;
revoke all on public.game_claims from anon, authenticated;
grant select (game_key, claim_a, claim_b, status) on public.game_claims to authenticated;
create policy "who posted" on public.game_claims for select to authenticated
  using ((select auth.uid()) in (poster_a, poster_b));

create function rights.next_game_time() returns timestamptz
language sql volatile security definer set search_path = '' as $$
  select greatest(clock_timestamp(), max(created_at) + interval '1 microsecond') from public.game_stats
$$;

-- A game that a phone sends, checked.
create function rights.read_game(p_game json, p_key text) returns public.game_stats
language plpgsql security definer set search_path = '' as $$
declare
  game public.game_stats;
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
  -- Games are anonymous. Names show only in a public event, sent by somebody who plays in it.
  if not exists (select from public.event_players p join public.events e on e.id = p.event_id
      where p.user_id = auth.uid() and not e.private and e.name = game.event_name) then
    game.player_a := null;
    game.player_b := null;
    game.event_name := null;
  end if;
  return game;
end $$;

-- Games that are there stay as they are, and so do those that two phones speak about.
create function public.submit_game_stats(in_rows json) returns void
language plpgsql security definer set search_path = '' as $$
declare
  sent json;
  game public.game_stats;
begin
  if json_array_length(in_rows) > 2000 then
    raise exception 'Up to 2,000 games can be sent at once.' using errcode = '22023';
  end if;
  for sent in select value from json_array_elements(in_rows) loop
    -- One that can't be read keeps no others back.
    begin
      game := rights.read_game(sent, sent ->> 'game_key');
      if not exists (select from public.game_claims where game_key = game.game_key) then
        game.id := gen_random_uuid();
        game.created_at := rights.next_game_time();
        insert into public.game_stats values (game.*) on conflict (game_key) do nothing;
      end if;
    exception when data_exception then
      raise log 'A game was left out: %', sqlerrm;
    end;
  end loop;
end $$;

-- A linked game counts once, and only while its two phones agree on the result.
create function public.post_game_claim(in_key text, in_claim json) returns void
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
    one.event_name := coalesce(one.event_name, other.event_name);
    insert into public.game_stats values (one.*);
  end if;
end $$;

-- ---- The archive ----

-- Games of which a list can be read, the newest first.
create function public.browse_battles(p_limit int default 50, p_before timestamptz default null,
  p_faction text default null, p_source text default null, p_points int default null)
returns json language plpgsql stable security definer set search_path = '' as $$
declare
  games json;
begin
  -- Planned for each call, so that an index serves whatever is asked for.
  execute $sql$
    select coalesce(json_agg(json_build_object('id', g.id, 'created_at', g.created_at, 'played_on', g.played_on,
        'source', g.source, 'points_limit', g.points_limit, 'score_a', g.score_a, 'score_b', g.score_b,
        'result', g.result, 'mission_a', g.mission_a, 'mission_b', g.mission_b, 'rounds_played', g.rounds_played,
        'completed', g.completed, 'faction_a', g.faction_a, 'faction_b', g.faction_b, 'player_a', g.player_a,
        'player_b', g.player_b, 'event_name', g.event_name, 'list_a', to_json(a), 'list_b', to_json(b))
      order by g.created_at desc), '[]')
    from (select * from public.game_stats
      where (list_a is not null or list_b is not null)
        and ($2 is null or created_at < $2)
        and ($3 is null or $3 in (faction_a, faction_b))
        and ($4 is null or source = $4)
        and ($5 is null or points_limit = $5)
      order by created_at desc limit least($1, 200)) g
    left join public.army_lists a on a.id = g.list_a
    left join public.army_lists b on b.id = g.list_b
  $sql$ into games using p_limit, p_before, p_faction, p_source, p_points;
  return games;
end $$;

create function public.browse_battles_summary() returns json
language sql stable security definer set search_path = '' as $$
  select json_build_object('battles', count(*), 'lists', (select count(*) from public.army_lists),
    'newest', max(created_at))
  from public.game_stats where list_a is not null or list_b is not null
$$;

revoke execute on function public.submit_game_stats, public.post_game_claim, public.browse_battles,
  public.browse_battles_summary from public, anon, authenticated;
grant execute on function public.submit_game_stats, public.post_game_claim, public.browse_battles,
  public.browse_battles_summary to anon, authenticated;
