-- What players report, what became of it, and who has given the developer a tip.
create table public.bug_reports (
  id uuid primary key default gen_random_uuid(),
  -- The reference that the player gets.
  code text not null unique,
  -- None for somebody who was signed out.
  user_id uuid references auth.users on delete cascade,
  category text not null check (category in ('bug', 'data', 'idea')),
  message text not null check (length(message) between 1 and 4000),
  contact text,
  platform text,
  app_version text,
  update_id text,
  notify boolean not null default false,
  status text not null default 'open' check (status in ('open', 'fixed', 'wontfix', 'duplicate')),
  -- The answer to the player; on an open report it is a question.
  resolution text,
  resolved_version text,
  resolved_at timestamptz,
  -- When the player has seen the answer.
  seen_at timestamptz,
  created_at timestamptz not null default now()
);
create index on public.bug_reports (user_id, created_at);

create table rights.bug_report_pictures (
  id uuid primary key default gen_random_uuid(),
  report_id uuid not null references public.bug_reports on delete cascade,
  position int not null,
  type text not null,
  data bytea not null
);
create index on rights.bug_report_pictures (report_id);

-- A new answer is news again, however it was entered.
create function public.note_answer() returns trigger language plpgsql set search_path = '' as $$
begin
  new.seen_at := null;
  new.resolved_at := case when new.status <> 'open' then now() end;
  return new;
end $$;
create trigger note_answer before update on public.bug_reports for each row
  when ((old.status, old.resolution, old.resolved_version)
    is distinct from (new.status, new.resolution, new.resolved_version))
  execute function public.note_answer();

alter table public.bug_reports enable row level security;
revoke all on public.bug_reports from anon, authenticated;
grant select, update (seen_at) on public.bug_reports to authenticated;
create policy own_reports on public.bug_reports for select to authenticated
  using (user_id = (select auth.uid()));
create policy seen_reports on public.bug_reports for update to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
alter publication supabase_realtime add table public.bug_reports;

-- What a picture is, by its first bytes: what its sender says of it counts for nothing.
create function rights.picture_type(p_data bytea) returns text language sql immutable set search_path = '' as $$
  select case
    when substr(p_data, 1, 8) = '\x89504e470d0a1a0a' then 'image/png'
    when substr(p_data, 1, 3) = '\xffd8ff' then 'image/jpeg'
    when substr(p_data, 1, 4) = '\x47494638' then 'image/gif'
    when substr(p_data, 1, 4) = '\x52494646' and substr(p_data, 9, 4) = '\x57454250' then 'image/webp'
  end
$$;

-- Files a report with up to three pictures of 5 MB. For the server function alone, which knows who has sent it.
create function public.file_bug_report(p_user uuid, p_report json, p_pictures text[]) returns json
language plpgsql security definer set search_path = '' as $$
declare
  report uuid := gen_random_uuid();
  kept int;
begin
  insert into public.bug_reports
      (id, code, user_id, category, message, contact, platform, app_version, update_id, notify)
    values (report, upper(left(report::text, 8)), p_user, p_report ->> 'category', left(p_report ->> 'message', 4000),
      left(p_report ->> 'contact', 200), left(p_report ->> 'platform', 20), left(p_report ->> 'appVersion', 40),
      left(p_report ->> 'updateId', 60), p_user is not null and coalesce(p_report ->> 'notify', '') = 'true');
  with pictures as (
    select decode(given.text, 'base64') as data, given.position
    from unnest(p_pictures[1:3]) with ordinality given (text, position))
  insert into rights.bug_report_pictures (report_id, position, type, data)
    select report, position, rights.picture_type(data), data from pictures
    where rights.picture_type(data) is not null and length(data) <= 5242880;
  get diagnostics kept = row_count;
  return (select json_build_object('code', code, 'attachments', kept, 'notifiable', notify)
    from public.bug_reports where id = report);
end $$;

-- ---- Tips ----

-- Entered by what hears from the store. Without an end a tip counts for good.
create table rights.supporters (
  user_id uuid primary key references auth.users on delete cascade,
  kind text not null check (kind in ('tip', 'monthly')),
  until timestamptz
);

create function public.my_support() returns json
language sql stable security definer set search_path = '' as $$
  select json_build_object('active', count(*) > 0, 'until', max(until), 'kind', max(kind))
  from rights.supporters where user_id = auth.uid() and (until is null or until > now())
$$;

revoke execute on function public.note_answer, public.file_bug_report, public.my_support
  from public, anon, authenticated;
grant execute on function public.my_support to authenticated;
