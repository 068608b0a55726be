-- How many installations are in use and what they run. Nothing in it names a player, and no client reads it.
create table rights.installations (
  id text primary key check (id ~* '^[0-9a-f-]{36}$'),
  platform text,
  app_version text,
  runtime text,
  timezone text,
  locale text,
  rosters int not null default 0,
  battles int not null default 0,
  first_seen timestamptz not null default now(),
  last_seen timestamptz not null default now(),
  -- The calls of its running hour.
  hour timestamptz not null default now(),
  calls int not null default 0
);
create table rights.install_sessions (
  id uuid primary key default gen_random_uuid(),
  install_id text not null references rights.installations on delete cascade,
  started_at timestamptz not null default now(),
  last_at timestamptz not null default now()
);
create index on rights.install_sessions (install_id);
create table rights.install_events (
  install_id text not null references rights.installations on delete cascade,
  name text not null,
  platform text,
  props json,
  created_at timestamptz not null default now()
);
create index on rights.install_events (install_id);

-- Whether an installation may call once more in this hour; false too for one that isn't known.
create function rights.counts_call(p_install_id text) returns boolean
language sql security definer set search_path = '' as $$
  with call as (
    update rights.installations set
      calls = case when now() - hour < interval '1 hour' then calls + 1 else 1 end,
      hour = case when now() - hour < interval '1 hour' then hour else now() end
    where id = p_install_id returning calls)
  select coalesce((select calls <= 120 from call), false);
$$;

-- Gives the id of the session, which the next ping sends back. An id of another installation counts for nothing.
create function public.telemetry_ping(
  p_install_id text, p_session_id text, p_platform text, p_app_version text, p_runtime text,
  p_timezone text, p_locale text, p_rosters int, p_battles int)
returns text language plpgsql security definer set search_path = '' as $$
declare
  session uuid;
begin
  insert into rights.installations (id) values (p_install_id) on conflict do nothing;
  if not rights.counts_call(p_install_id) then
    return null;
  end if;
  update rights.installations set
    platform = left(p_platform, 20), app_version = left(p_app_version, 40), runtime = left(p_runtime, 40),
    timezone = left(p_timezone, 60), locale = left(p_locale, 40),
    rosters = least(greatest(p_rosters, 0), 100000), battles = least(greatest(p_battles, 0), 100000),
    last_seen = now()
  where id = p_install_id;
  update rights.install_sessions set last_at = now()
    where id::text = p_session_id and install_id = p_install_id returning id into session;
  if session is null then
    insert into rights.install_sessions (install_id) values (p_install_id) returning id into session;
  end if;
  return session;
end $$;

create function public.telemetry_event(p_install_id text, p_name text, p_platform text, p_props json)
returns void language plpgsql security definer set search_path = '' as $$
begin
  if length(p_props::text) <= 2000 and p_name is not null and rights.counts_call(p_install_id) then
    insert into rights.install_events (install_id, name, platform, props)
      values (p_install_id, left(p_name, 60), left(p_platform, 20), p_props);
  end if;
end $$;

revoke execute on function public.telemetry_ping, public.telemetry_event from public, anon, authenticated;
grant execute on function public.telemetry_ping, public.telemetry_event to anon, authenticated;
