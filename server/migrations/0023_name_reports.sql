-- What players report for whoever runs the service. No client reads it.
create table rights.name_reports (
  id uuid primary key default gen_random_uuid(),
  -- None for somebody who was signed out.
  reporter uuid references auth.users on delete set null,
  name text not null check (length(btrim(name)) between 1 and 200),
  context text not null check (context in ('event', 'battle')),
  context_id text check (length(context_id) <= 64),
  reason text check (length(reason) <= 500),
  created_at timestamptz not null default now()
);
create unique index on rights.name_reports (reporter, lower(name)) nulls not distinct;

-- Reported again, a name is not filed twice. The code is the reference that the player gets.
create function public.report_name(p_name text, p_context text, p_context_id text, p_reason text default null)
returns json language plpgsql security definer set search_path = '' as $$
declare
  report uuid;
begin
  insert into rights.name_reports (reporter, name, context, context_id, reason)
    values (auth.uid(), btrim(p_name), p_context, p_context_id, p_reason) on conflict do nothing returning id into report;
  return json_build_object(
    'code', upper(left(coalesce(report, (select id from rights.name_reports
      where reporter is not distinct from auth.uid() and lower(name) = lower(btrim(p_name))))::text, 8)),
    'duplicate', report is null and auth.uid() is not null);
end $$;
revoke execute on function public.report_name from public, anon, authenticated;
grant execute on function public.report_name to anon, authenticated;
