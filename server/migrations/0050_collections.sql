-- The players' own models: one row each, written only over the version that the device has read.
create table public.collections (
  user_id uuid primary key references auth.users on delete cascade,
  data json not null,
  updated_at timestamptz not null
);
create trigger keep_newer before update on public.collections
  for each row execute function public.keep_newer();

alter table public.collections enable row level security;
grant select, insert, update, delete on public.collections to authenticated;
create policy own on public.collections to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
