create table public.venues (
  id uuid primary key default gen_random_uuid(),
  name text not null check (length(btrim(name)) between 2 and 80),
  kind text not null check (kind in ('store', 'club', 'home', 'hall', 'virtual', 'other')),
  address text check (length(address) <= 120),
  city text check (length(city) <= 60),
  country text check (length(country) <= 60),
  lat double precision check (lat between -90 and 90),
  lng double precision check (lng between -180 and 180),
  website text check (length(website) <= 200),
  visibility text not null check (visibility in ('public', 'private')),
  created_by uuid references auth.users on delete set null,
  created_at timestamptz not null default now()
);

create table public.clubs (
  id uuid primary key default gen_random_uuid(),
  handle text not null unique check (handle ~ '^[a-z0-9_]{3,24}$'),
  name text not null check (length(btrim(name)) between 2 and 80),
  kind text not null check (kind in ('club', 'store', 'community')),
  description text check (length(description) <= 1000),
  website text check (length(website) <= 200),
  discord text check (length(discord) <= 200),
  faction_id text check (length(faction_id) <= 64),
  home_venue_id uuid references public.venues on delete set null,
  join_policy text not null check (join_policy in ('open', 'approval', 'invite')),
  join_code text not null unique check (join_code ~ '^[A-Z0-9]{6}$'),
  created_by uuid references auth.users on delete set null,
  handle_changed_at timestamptz,
  created_at timestamptz not null default now()
);
create index on public.clubs (name);
create index on public.clubs (home_venue_id);

-- The club that keeps a venue: its admins edit the page.
alter table public.venues add claimed_by_club uuid references public.clubs on delete set null;
create index on public.venues (name);
create index on public.venues (created_by);
create index on public.venues (lat) where visibility = 'public';

-- Every handle that a club has or had: old links keep opening it, and no other club can take one.
create table public.club_handles (
  handle text primary key,
  club_id uuid not null references public.clubs on delete cascade
);

create table public.club_members (
  club_id uuid not null references public.clubs on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  role text not null default 'member' check (role in ('owner', 'admin', 'member')),
  status text not null default 'active' check (status in ('active', 'pending')),
  joined_at timestamptz not null default now(),
  primary key (club_id, user_id)
);
create index on public.club_members (user_id);
create unique index one_owner on public.club_members (club_id) where role = 'owner';

create table public.club_venues (
  club_id uuid not null references public.clubs on delete cascade,
  venue_id uuid not null references public.venues on delete cascade,
  primary key (club_id, venue_id)
);
create index on public.club_venues (venue_id);

create table public.club_rosters (
  id uuid primary key default gen_random_uuid(),
  club_id uuid not null references public.clubs on delete cascade,
  added_by uuid not null references auth.users on delete cascade,
  name text not null check (length(name) <= 200),
  faction_id text not null check (length(faction_id) <= 64),
  points int not null,
  list json not null check (json_typeof(list) = 'object' and octet_length(list::text) <= 262144),
  note text check (length(note) <= 500),
  created_at timestamptz not null default now()
);
create index on public.club_rosters (club_id);

create table public.club_invites (
  club_id uuid not null references public.clubs on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  invited_by uuid references auth.users on delete set null,
  status text not null default 'open' check (status in ('open', 'declined')),
  created_at timestamptz not null default now(),
  answered_at timestamptz,
  primary key (club_id, user_id)
);
create index on public.club_invites (user_id);

-- Counted apart from the invitations, since those taken back count too.
create table public.club_invite_days (
  club_id uuid primary key references public.clubs on delete cascade,
  day date not null,
  sent int not null
);

create table public.change_requests (
  id uuid primary key default gen_random_uuid(),
  club_id uuid references public.clubs on delete cascade,
  venue_id uuid references public.venues on delete cascade,
  author_id uuid not null references auth.users on delete cascade,
  message text not null check (length(message) between 3 and 500),
  status text not null default 'open' check (status in ('open', 'done', 'dismissed')),
  created_at timestamptz not null default now(),
  check (num_nonnulls(club_id, venue_id) = 1)
);
create unique index one_open_request on public.change_requests (coalesce(club_id, venue_id), author_id)
  where status = 'open';

-- ---- Who may do what ----

-- What policies ask about the signed-in user. The schema is not exposed, so no client calls these.
create schema rights;
grant usage on schema rights to anon, authenticated;

-- The clubs in which the user has one of these roles.
create function rights.clubs_as(variadic roles text[]) returns setof uuid
language sql stable security definer set search_path = '' as $$
  select club_id from public.club_members
  where user_id = auth.uid() and status = 'active' and role = any (roles)
$$;

create function rights.edits_venue(p_venue uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.venues where id = p_venue
    and (created_by = auth.uid() or claimed_by_club in (select rights.clubs_as('owner', 'admin'))))
$$;

alter table public.venues enable row level security;
alter table public.clubs enable row level security;
alter table public.club_handles enable row level security;
alter table public.club_members enable row level security;
alter table public.club_venues enable row level security;
alter table public.club_rosters enable row level security;
alter table public.club_invites enable row level security;
alter table public.club_invite_days enable row level security;
alter table public.change_requests enable row level security;

revoke all on public.venues, public.clubs, public.club_handles, public.club_members, public.club_venues,
  public.club_rosters, public.club_invites, public.club_invite_days, public.change_requests
  from anon, authenticated;
grant select on public.venues, public.clubs, public.club_handles, public.club_members, public.club_venues,
  public.club_rosters to anon, authenticated;
grant select on public.club_invites, public.change_requests to authenticated;
grant delete on public.venues, public.clubs, public.club_members, public.club_venues, public.club_rosters,
  public.club_invites to authenticated;

-- Roles, keepers, handles and the like change through procedures alone.
grant
  insert (name, kind, address, city, country, lat, lng, website, visibility, created_by),
  update (name, kind, address, city, country, lat, lng, website)
  on public.venues to authenticated;
grant
  insert (handle, name, kind, description, website, discord, faction_id, home_venue_id, join_policy, join_code,
    created_by),
  update (name, kind, description, website, discord, faction_id, home_venue_id, join_policy)
  on public.clubs to authenticated;
grant insert (club_id, venue_id) on public.club_venues to authenticated;
grant insert (club_id, added_by, name, faction_id, points, list, note) on public.club_rosters to authenticated;

create policy "public ones" on public.venues for select to anon using (visibility = 'public');
create policy "public and own ones" on public.venues for select to authenticated
  using (visibility = 'public' or created_by = (select auth.uid()));
create policy "adding" on public.venues for insert to authenticated with check (created_by = (select auth.uid()));
create policy "its editors" on public.venues for update to authenticated
  using (created_by = (select auth.uid()) or claimed_by_club in (select rights.clubs_as('owner', 'admin')));
-- A venue that another club lists stays; so does one that a club lists without keeping it.
create policy "its editors, unless it is listed" on public.venues for delete to authenticated
  using (
    case when claimed_by_club is null then created_by = (select auth.uid())
      else claimed_by_club in (select rights.clubs_as('owner', 'admin')) end
    and not exists (select from public.club_venues l
      where l.venue_id = id and l.club_id is distinct from claimed_by_club));

create policy "everybody" on public.clubs for select to anon, authenticated using (true);
create policy "founding" on public.clubs for insert to authenticated
  with check (created_by = (select auth.uid()));
create policy "who runs it" on public.clubs for update to authenticated
  using (id in (select rights.clubs_as('owner', 'admin')));
create policy "its owner" on public.clubs for delete to authenticated
  using (id in (select rights.clubs_as('owner')));

create policy "everybody" on public.club_handles for select to anon, authenticated using (true);

create policy "members" on public.club_members for select to anon using (status = 'active');
create policy "members, and who waits" on public.club_members for select to authenticated
  using (status = 'active' or user_id = (select auth.uid())
    or club_id in (select rights.clubs_as('owner', 'admin')));
-- The owner hands the club on first. Requests are answered by a procedure.
create policy "leaving and removing" on public.club_members for delete to authenticated
  using (role <> 'owner' and (user_id = (select auth.uid()) or status = 'active' and (
    club_id in (select rights.clubs_as('owner'))
    or role = 'member' and club_id in (select rights.clubs_as('admin')))));

create policy "everybody" on public.club_venues for select to anon, authenticated using (true);
create policy "listing" on public.club_venues for insert to authenticated
  with check (club_id in (select rights.clubs_as('owner', 'admin'))
    and exists (select from public.venues where id = venue_id and visibility = 'public'));
create policy "taking off" on public.club_venues for delete to authenticated
  using (club_id in (select rights.clubs_as('owner', 'admin')));

create policy "everybody" on public.club_rosters for select to anon, authenticated using (true);
create policy "members add" on public.club_rosters for insert to authenticated
  with check (added_by = (select auth.uid())
    and club_id in (select rights.clubs_as('owner', 'admin', 'member')));
create policy "who added it, and who runs the club" on public.club_rosters for delete to authenticated
  using (added_by = (select auth.uid()) or club_id in (select rights.clubs_as('owner', 'admin')));

create policy "the invited, and who runs the club" on public.club_invites for select to authenticated
  using (user_id = (select auth.uid()) or club_id in (select rights.clubs_as('owner', 'admin')));
create policy "taking back" on public.club_invites for delete to authenticated
  using (status = 'open' and club_id in (select rights.clubs_as('owner', 'admin')));

create policy "its author, and the page's editors" on public.change_requests for select to authenticated
  using (author_id = (select auth.uid()) or club_id in (select rights.clubs_as('owner', 'admin'))
    or rights.edits_venue(venue_id));

-- ---- What follows from a change ----

create function public.check_home_venue() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.venues where id = new.home_venue_id and visibility = 'public') then
    raise exception 'Only a public venue can be a club’s home.' using hint = 'home_public';
  end if;
  return new;
end $$;
create trigger check_home_venue before insert or update of home_venue_id on public.clubs
  for each row when (new.home_venue_id is not null) execute function public.check_home_venue();

create function public.open_club() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.club_handles values (new.handle, new.id);
  insert into public.club_members (club_id, user_id, role) values (new.id, new.created_by, 'owner');
  return null;
end $$;
create trigger open_club after insert on public.clubs for each row execute function public.open_club();

-- The owner's row goes only with the account: no club is left without anybody who can hand it on.
create function public.close_club() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.clubs where id = old.club_id;
  return null;
end $$;
create trigger close_club after delete on public.club_members
  for each row when (old.role = 'owner') execute function public.close_club();

create function public.end_invite() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.club_invites where club_id = new.club_id and user_id = new.user_id;
  return null;
end $$;
create trigger end_invite after insert or update of status on public.club_members
  for each row when (new.status = 'active') execute function public.end_invite();

create function public.leave_venue() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.venues set claimed_by_club = null where id = old.venue_id and claimed_by_club = old.club_id;
  update public.clubs set home_venue_id = null where id = old.club_id and home_venue_id = old.venue_id;
  return null;
end $$;
create trigger leave_venue after delete on public.club_venues
  for each row execute function public.leave_venue();

-- Nobody could ever see it again.
create function public.drop_private_venue() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.venues where id = new.id;
  return null;
end $$;
create trigger drop_private_venue after update of created_by on public.venues
  for each row when (new.created_by is null and new.visibility = 'private')
  execute function public.drop_private_venue();

-- ---- Procedures ----

-- Holds the club's row, so that of two calls at once the second sees what the first has changed.
create function rights.hold_club(p_club uuid, variadic roles text[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.clubs where id = p_club for update;
  if not found or p_club not in (select rights.clubs_as(variadic roles)) then
    raise exception 'Only who runs the club can do that.' using errcode = '42501',
      hint = case roles when '{owner}' then 'owner_only' else 'who_runs' end;
  end if;
end $$;

create function public.join_club(p_code text) returns public.club_members
language plpgsql security definer set search_path = '' as $$
declare
  club public.clubs;
  member public.club_members;
  invited boolean;
begin
  select * into club from public.clubs where join_code = p_code for update;
  if not found then
    raise exception 'No club has that code.' using hint = 'no_club';
  end if;
  select * into member from public.club_members where club_id = club.id and user_id = auth.uid();
  if found then
    return member;
  end if;
  invited := exists (select from public.club_invites
    where club_id = club.id and user_id = auth.uid() and status = 'open');
  if club.join_policy = 'invite' and not invited then
    raise exception 'This club adds its members itself.' using hint = 'invite_only';
  end if;
  insert into public.club_members (club_id, user_id, status)
    values (club.id, auth.uid(), case when club.join_policy = 'open' or invited then 'active' else 'pending' end)
    returning * into member;
  return member;
end $$;

create function public.answer_club_member(p_club uuid, p_user uuid, p_accept boolean) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform rights.hold_club(p_club, 'owner', 'admin');
  if p_accept then
    update public.club_members set status = 'active', joined_at = now()
      where club_id = p_club and user_id = p_user and status = 'pending';
  else
    delete from public.club_members where club_id = p_club and user_id = p_user and status = 'pending';
  end if;
  if not found then
    raise exception 'That request was already answered or taken back.' using hint = 'asking_gone';
  end if;
end $$;

create function public.set_club_role(p_club uuid, p_user uuid, p_role text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  member public.club_members;
begin
  perform rights.hold_club(p_club, 'owner', 'admin');
  select * into member from public.club_members
    where club_id = p_club and user_id = p_user and status = 'active' for update;
  if not found or member.role = 'owner' or p_role is null or p_role not in ('admin', 'member') then
    raise exception 'That member’s role can’t change.' using errcode = '42501';
  end if;
  if member.role = p_role then
    return;
  end if;
  if p_role = 'member' and p_user <> auth.uid() and p_club not in (select rights.clubs_as('owner')) then
    raise exception 'Only the club’s owner can do that.' using errcode = '42501', hint = 'owner_only';
  end if;
  if p_role = 'admin' and 5 <= (select count(*) from public.club_members
      where club_id = p_club and status = 'active' and role <> 'member') then
    raise exception 'A club is run by 5 people at most, its owner included.' using hint = 'club_admin_cap';
  end if;
  update public.club_members set role = p_role where club_id = p_club and user_id = p_user;
end $$;

create function public.transfer_club_ownership(p_club uuid, p_user uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform rights.hold_club(p_club, 'owner');
  perform from public.club_members
    where club_id = p_club and user_id = p_user and status = 'active' and role = 'admin' for update;
  if not found then
    raise exception 'A club is handed to one of its admins.' using hint = 'hand_to_admin';
  end if;
  update public.club_members set role = 'admin' where club_id = p_club and role = 'owner';
  update public.club_members set role = 'owner' where club_id = p_club and user_id = p_user;
end $$;

create function public.change_club_handle(p_club uuid, p_handle text) returns public.clubs
language plpgsql security definer set search_path = '' as $$
declare
  club public.clubs;
begin
  perform rights.hold_club(p_club, 'owner');
  select * into club from public.clubs where id = p_club;
  if club.handle = p_handle then
    return club;
  end if;
  if p_handle is null or p_handle !~ '^[a-z0-9_]{3,24}$' then
    raise exception 'A handle is 3 to 24 letters, digits or underscores.' using hint = 'handle_shape';
  end if;
  if club.handle_changed_at > now() - interval '720 hours' then
    raise exception 'The handle can change again on %.',
      to_char((club.handle_changed_at + interval '720 hours') at time zone 'UTC', 'YYYY-MM-DD')
      using hint = 'handle_cooldown';
  end if;
  insert into public.club_handles values (p_handle, p_club) on conflict do nothing;
  if not exists (select from public.club_handles where handle = p_handle and club_id = p_club) then
    raise exception 'That handle is taken.' using hint = 'handle_taken';
  end if;
  update public.clubs set handle = p_handle, handle_changed_at = now() where id = p_club returning * into club;
  return club;
end $$;

create function public.answer_club_invite(p_club uuid, p_accept boolean) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.clubs where id = p_club for update;
  update public.club_invites set status = 'declined', answered_at = now()
    where club_id = p_club and user_id = auth.uid() and status = 'open';
  if not found then
    raise exception 'That invite was already answered or taken back.' using hint = 'invite_gone';
  end if;
  if p_accept then
    insert into public.club_members (club_id, user_id) values (p_club, auth.uid())
      on conflict (club_id, user_id) do update set status = 'active';
  end if;
end $$;

create function public.claim_venue(p_venue uuid, p_club uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  venue public.venues;
begin
  perform rights.hold_club(p_club, 'owner', 'admin');
  select * into venue from public.venues where id = p_venue and visibility = 'public' for update;
  if not found then
    raise exception 'Only a public venue can be kept by a club.' using errcode = '42501';
  end if;
  if venue.claimed_by_club <> p_club then
    raise exception 'Another club keeps this venue.' using hint = 'venue_kept';
  end if;
  if venue.claimed_by_club is null and venue.created_by <> auth.uid() and not exists (
      select from public.club_members
      where club_id = p_club and user_id = venue.created_by and status = 'active' and role <> 'member') then
    raise exception 'Whoever added this venue can claim it for a club they run.' using hint = 'venue_creator';
  end if;
  update public.venues set claimed_by_club = p_club where id = p_venue;
  insert into public.club_venues values (p_club, p_venue) on conflict do nothing;
end $$;

create function public.release_venue(p_venue uuid, p_club uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not rights.edits_venue(p_venue) then
    raise exception 'Only its editors can release a venue.' using errcode = '42501';
  end if;
  update public.venues set claimed_by_club = null where id = p_venue and claimed_by_club = p_club;
  if not found then
    raise exception 'This club doesn’t keep the venue.' using hint = 'venue_not_kept';
  end if;
end $$;

create function public.request_change(p_club uuid, p_venue uuid, p_message text) returns public.change_requests
language plpgsql security definer set search_path = '' as $$
declare
  request public.change_requests;
begin
  if length(btrim(p_message)) between 3 and 500 is not true then
    raise exception 'Say what should change, in a few words.' using hint = 'request_length';
  end if;
  if num_nonnulls(p_club, p_venue) <> 1 or not exists (
      select from public.clubs where id = p_club union all
      select from public.venues where id = p_venue and visibility = 'public') then
    raise exception 'That page is no longer there.' using errcode = '42501';
  end if;
  insert into public.change_requests as r (club_id, venue_id, author_id, message)
    values (p_club, p_venue, auth.uid(), btrim(p_message))
    on conflict (coalesce(club_id, venue_id), author_id) where status = 'open'
    do update set message = excluded.message
    returning * into request;
  return request;
end $$;

create function public.answer_change_request(p_id uuid, p_status text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.change_requests set status = p_status
    where id = p_id and status = 'open' and p_status in ('done', 'dismissed')
      and (club_id in (select rights.clubs_as('owner', 'admin')) or rights.edits_venue(venue_id));
  if not found then
    raise exception 'That suggestion was already answered or taken back.' using hint = 'request_gone';
  end if;
end $$;

create function public.withdraw_change_request(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.change_requests where id = p_id and author_id = auth.uid() and status = 'open';
  if not found then
    raise exception 'That suggestion was already answered or taken back.' using hint = 'request_gone';
  end if;
end $$;

revoke execute on function
  public.check_home_venue, public.open_club, public.close_club, public.end_invite, public.leave_venue,
  public.drop_private_venue, public.join_club, public.answer_club_member, public.set_club_role,
  public.transfer_club_ownership, public.change_club_handle, public.answer_club_invite, public.claim_venue,
  public.release_venue, public.request_change, public.answer_change_request, public.withdraw_change_request
  from public, anon, authenticated;
grant execute on function
  public.join_club, public.answer_club_member, public.set_club_role, public.transfer_club_ownership,
  public.change_club_handle, public.answer_club_invite, public.claim_venue, public.release_venue,
  public.request_change, public.answer_change_request, public.withdraw_change_request
  to authenticated;
