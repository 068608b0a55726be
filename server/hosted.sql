-- What the hosted service already has: roles, accounts, the signed-in user's id, the change feed.
-- Only this project's own server runs this file; migrations/ runs on both.
do $$ declare name text; begin
  -- All databases of a PostgreSQL share their roles.
  foreach name in array array['anon', 'authenticated'] loop
    if not exists (select from pg_roles where rolname = name) then
      execute format('create role %I nologin', name);
    end if;
  end loop;
  -- PostgreSQL 15 lacks the collation by which people's names are sorted.
  if not exists (select from pg_collation where collname = 'unicode') then
    create collation public.unicode (provider = icu, locale = 'und');
  end if;
end $$;
grant usage on schema public to anon, authenticated;

create schema auth;
grant usage on schema auth to anon, authenticated;
create function auth.uid() returns uuid language sql stable as
  $$ select (nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'sub')::uuid $$;

create table auth.users (
  id uuid primary key default gen_random_uuid(),
  email text not null unique,
  password text,
  confirmed_at timestamptz,
  provider text not null default 'email',
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create table auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users on delete cascade,
  token text not null unique,
  last_token text,
  renewed_at timestamptz not null default now()
);
create index on auth.sessions (last_token);
create index on auth.sessions (user_id);

create publication supabase_realtime;
create function auth.changed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform pg_notify('changes', jsonb_build_object('table', tg_table_name, 'type', tg_op, 'ids', (
    select jsonb_object_agg(key, value) from jsonb_each(to_jsonb(case tg_op when 'DELETE' then old else new end))
    where key ~ '(^|_)id$'))::text);
  return null;
end $$;
