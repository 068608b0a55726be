-- Settings of the app that its operators change between releases. Everybody reads them; no client writes them.
create table public.app_config (
  key text primary key,
  value jsonb
);
alter table public.app_config enable row level security;
create policy "everybody reads" on public.app_config for select to anon, authenticated using (true);
revoke all on public.app_config from anon, authenticated;
grant select on public.app_config to anon, authenticated;
