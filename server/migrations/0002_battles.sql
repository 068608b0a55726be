create table public.battles (
  user_id uuid not null references auth.users on delete cascade,
  id text not null,
  data json not null,
  updated_at timestamptz not null,
  deleted boolean not null default false,
  primary key (user_id, id)
);
create trigger keep_newer before update on public.battles for each row execute function public.keep_newer();

alter table public.battles enable row level security;
grant select, insert, update, delete on public.battles to authenticated;
create policy own on public.battles to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
