-- Tournament results from outside sources. Whoever runs the service fills these tables (`npm run mirror`); everybody reads
-- them, and no client writes them.
create table public.tourney_events (
  id text primary key,
  name text not null,
  event_date date not null,
  rounds int,
  player_count int,
  source_url text
);
create index on public.tourney_events (event_date);

create table public.tourney_placings (
  event_id text not null references public.tourney_events on delete cascade,
  slot int not null,
  ranking int not null,
  player_name text not null,
  faction_raw text not null,
  faction_id text,
  detachments text[],
  record text,
  -- What is known of the list: nothing, its text, or its units, all of them or some.
  parse_status text check (parse_status in ('none', 'raw', 'partial', 'full')),
  parse_matched int,
  parse_total int,
  list_shared jsonb,
  list_raw text,
  primary key (event_id, slot)
);

create table public.meta_faction_stats (
  -- The first day of the week.
  period_start date not null,
  faction_raw text not null,
  faction_id text,
  -- Empty for all games of the faction in that week.
  disposition text not null,
  players int,
  wins int not null,
  games int not null,
  event_wins int,
  primary key (period_start, faction_raw, disposition)
);

create table public.lh_faction_matchups_season (
  faction_id text not null,
  opponent_id text not null,
  wins int not null,
  losses int not null,
  games int not null,
  avg_diff float8,
  diff_games int,
  -- The same for the games in which the faction went first.
  gf_wins int,
  gf_losses int,
  gf_games int,
  gf_avg_diff float8,
  gf_diff_games int,
  weekends int,
  primary key (faction_id, opponent_id)
);

create table public.lh_disposition_matchups_season (
  disposition text not null,
  opponent text not null,
  wins int not null,
  losses int not null,
  games int not null,
  avg_diff float8,
  diff_games int,
  gf_wins int,
  gf_losses int,
  gf_games int,
  gf_avg_diff float8,
  gf_diff_games int,
  weekends int,
  primary key (disposition, opponent)
);

create table public.lh_weekends (weekend_end date primary key);

do $$ declare name text; begin
  foreach name in array array['tourney_events', 'tourney_placings', 'meta_faction_stats', 'lh_faction_matchups_season',
      'lh_disposition_matchups_season', 'lh_weekends'] loop
    execute format('alter table public.%I enable row level security', name);
    execute format('revoke all on public.%I from anon, authenticated', name);
    execute format('grant select on public.%I to anon, authenticated', name);
    execute format('create policy "everybody reads" on public.%I for select to anon, authenticated using (true)', name);
  end loop;
end $$;

create function public.tourney_list(p_event_id text, p_slot int) returns table (list_shared jsonb, parse_status text)
language sql stable set search_path = '' as $$
  select list_shared, parse_status from public.tourney_placings where event_id = p_event_id and slot = p_slot
$$;
create function public.tourney_list_raw(p_event_id text, p_slot int) returns text
language sql stable set search_path = '' as $$
  select list_raw from public.tourney_placings where event_id = p_event_id and slot = p_slot
$$;

-- Nothing of this shows in the app until there is something to show.
insert into public.app_config values ('tournament_results', '{"enabled": false}') on conflict do nothing;
