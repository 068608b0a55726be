-- A write that carries an older time than the row has leaves the row as it is, so that a phone that was
-- away for a while never overwrites what another one has saved since.
create function public.keep_newer() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.updated_at < old.updated_at then
    return null;
  end if;
  return new;
end $$;

create table public.profiles (
  id uuid primary key references auth.users on delete cascade,
  username text unique,
  display_name text
);

-- Usernames are handles in links, so they are kept in one form; the refusals are shown to the user.
create function public.check_username() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.username := lower(new.username);
  if new.username !~ '^[a-z0-9_]{3,24}$' then
    raise exception 'A username has 3 to 24 letters, digits or underscores.' using errcode = '23514';
  end if;
  if exists (select from public.profiles where username = new.username and id <> new.id) then
    raise exception 'This username is taken.' using errcode = '23505';
  end if;
  return new;
end $$;
create trigger check_username before insert or update on public.profiles
  for each row when (new.username is not null) execute function public.check_username();

-- `data` is json, not jsonb: a list comes back exactly as it was sent, the order of its fields included.
create table public.rosters (
  id text primary key,
  user_id uuid not null references auth.users on delete cascade,
  data json not null,
  updated_at timestamptz not null,
  deleted boolean not null default false
);
create index on public.rosters (user_id, id);
create trigger keep_newer before update on public.rosters for each row execute function public.keep_newer();

create table public.roster_shares (
  roster_id text primary key references public.rosters on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  name text not null,
  faction_id text not null,
  edition text not null,
  points int not null,
  units int not null,
  code text not null,
  code_sha text,
  list_updated_at timestamptz not null,
  updated_at timestamptz
);
create index on public.roster_shares (user_id);

create function public.stamp_share() returns trigger language plpgsql set search_path = '' as $$
begin
  new.code_sha := encode(sha256(convert_to(new.code, 'UTF8')), 'hex');
  new.updated_at := now();
  return new;
end $$;
create trigger stamp_share before insert or update on public.roster_shares
  for each row execute function public.stamp_share();

create function public.end_share() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.roster_shares where roster_id = new.id;
  return null;
end $$;
create trigger end_share after update on public.rosters
  for each row when (new.deleted) execute function public.end_share();

create table public.user_prefs (
  user_id uuid not null references auth.users on delete cascade,
  key text not null,
  value text,
  updated_at timestamptz not null,
  primary key (user_id, key)
);
create trigger keep_newer before update on public.user_prefs for each row execute function public.keep_newer();

alter table public.profiles enable row level security;
alter table public.rosters enable row level security;
alter table public.roster_shares enable row level security;
alter table public.user_prefs enable row level security;

grant select on public.profiles, public.rosters, public.roster_shares, public.user_prefs to anon;
grant select, insert, update, delete on public.profiles, public.rosters, public.roster_shares, public.user_prefs
  to authenticated;

create policy own on public.profiles to authenticated
  using (id = (select auth.uid())) with check (id = (select auth.uid()));
create policy own on public.rosters to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
create policy own on public.user_prefs to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
-- Only an own list that is not deleted can be shared.
create policy own on public.roster_shares to authenticated
  using (user_id = (select auth.uid()))
  with check (user_id = (select auth.uid()) and exists (
    select from public.rosters where id = roster_id and user_id = (select auth.uid()) and not deleted));

create function public.delete_account() returns void
language sql security definer set search_path = '' as
  $$ delete from auth.users where id = auth.uid() $$;

revoke execute on function
  public.keep_newer, public.check_username, public.stamp_share, public.end_share, public.delete_account
  from public, anon;
grant execute on function public.delete_account to authenticated;
