-- What players own in the smaller games: rosters, gangs. Each game counts its ids for itself.
create table public.system_shelves (
  user_id uuid not null references auth.users on delete cascade,
  system text not null,
  id text not null,
  data json not null,
  updated_at timestamptz not null,
  deleted boolean not null default false,
  primary key (user_id, system, id)
);
create trigger keep_newer before update on public.system_shelves
  for each row execute function public.keep_newer();

alter table public.system_shelves enable row level security;
grant select, insert, update, delete on public.system_shelves to authenticated;
create policy own on public.system_shelves to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
