-- One row for two players, whoever asked.
create table public.friendships (
  id uuid primary key default gen_random_uuid(),
  requester uuid not null references auth.users on delete cascade,
  addressee uuid not null references auth.users on delete cascade,
  status text not null default 'pending' check (status in ('pending', 'accepted')),
  created_at timestamptz not null default now(),
  answered_at timestamptz,
  check (requester <> addressee)
);
create unique index one_friendship on public.friendships
  (least(requester, addressee), greatest(requester, addressee));
create index on public.friendships (requester);
create index on public.friendships (addressee);

create table public.profile_homes (
  user_id uuid not null references auth.users on delete cascade,
  venue_id uuid references public.venues on delete cascade,
  club_id uuid references public.clubs on delete cascade,
  position int not null default 0,
  check (num_nonnulls(venue_id, club_id) = 1),
  unique (user_id, venue_id),
  unique (user_id, club_id)
);
create index on public.profile_homes (venue_id);
create index on public.profile_homes (club_id);

create table public.community_settings (
  user_id uuid primary key references auth.users on delete cascade,
  friends_see_events boolean not null default false,
  share_each_game boolean not null default false
);

alter table public.profiles
  add bio text check (length(bio) <= 280),
  add home_city text check (length(home_city) <= 60),
  add share_games text not null default 'none' check (share_games in ('none', 'friends', 'public')),
  add discoverable boolean not null default true,
  add faction_id text check (length(faction_id) <= 64),
  -- Everybody reads these names now. Rows from before stay as they are.
  add constraint display_name_length check (length(display_name) <= 80) not valid;

-- ---- Who knows whom ----

create function rights.friends() returns setof uuid
language sql stable security definer set search_path = '' as $$
  select case requester when auth.uid() then addressee else requester end
  from public.friendships
  where (requester = auth.uid() or addressee = auth.uid()) and status = 'accepted'
$$;

-- Who lets the user find them though nobody else can: friends, and who asked to be one.
create function rights.close_players() returns setof uuid
language sql stable security definer set search_path = '' as $$
  select rights.friends() union select requester from public.friendships where addressee = auth.uid()
$$;

-- Whose name the user may read though they can't be found: those, who shares a club, and who asks to join one.
create function rights.known_players() returns setof uuid
language sql stable security definer set search_path = '' as $$
  select rights.close_players() union
  select user_id from public.club_members
  where status = 'active' and club_id in (select rights.clubs_as('owner', 'admin', 'member'))
    or club_id in (select rights.clubs_as('owner', 'admin'))
$$;

-- ---- Profiles: names for everybody, the rest for the player ----

revoke all on public.profiles from anon, authenticated;
grant select (id, username, display_name, discoverable) on public.profiles to anon, authenticated;
grant insert (id, username, display_name), update (id, username, display_name), delete
  on public.profiles to authenticated;

drop policy own on public.profiles;
create policy "who can be found" on public.profiles for select to anon using (discoverable);
create policy "who can be found or is known" on public.profiles for select to authenticated
  using (discoverable or id = (select auth.uid()) or id in (select rights.known_players()));
create policy "own row: insert" on public.profiles for insert to authenticated
  with check (id = (select auth.uid()));
create policy "own row: update" on public.profiles for update to authenticated using (id = (select auth.uid()));
create policy "own row: delete" on public.profiles for delete to authenticated using (id = (select auth.uid()));

-- The whole own row. Policies hide rows but no columns, and a device whose session has run out gets a refusal here
-- instead of an empty answer.
create view public.my_profile as
  select id, username, display_name, bio, home_city, share_games, discoverable, faction_id
  from public.profiles where id = auth.uid()
  with check option;
revoke all on public.my_profile from anon, authenticated;
grant select, insert, update on public.my_profile to authenticated;

-- ---- Rows of one's own ----

alter table public.friendships enable row level security;
alter table public.profile_homes enable row level security;
alter table public.community_settings enable row level security;

revoke all on public.friendships, public.profile_homes, public.community_settings from anon, authenticated;
grant select, delete on public.friendships to authenticated;
grant select, insert, delete on public.profile_homes to authenticated;
grant select, insert, update on public.community_settings to authenticated;

create policy "both read" on public.friendships for select to authenticated
  using ((select auth.uid()) in (requester, addressee));
create policy "both end it" on public.friendships for delete to authenticated
  using ((select auth.uid()) in (requester, addressee));

create policy "own: select" on public.profile_homes for select to authenticated
  using (user_id = (select auth.uid()));
create policy "own: delete" on public.profile_homes for delete to authenticated
  using (user_id = (select auth.uid()));
create policy "a venue one sees, a club one is in" on public.profile_homes for insert to authenticated
  with check (user_id = (select auth.uid()) and (
    exists (select from public.venues where id = venue_id)
    or club_id in (select rights.clubs_as('owner', 'admin', 'member'))));

create policy own on public.community_settings to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));

-- ---- Procedures ----

create function public.request_friend(p_handle text) returns public.friendships
language plpgsql security definer set search_path = '' as $$
declare
  player uuid;
  friendship public.friendships;
begin
  select id into player from public.profiles where username = lower(p_handle)
    and (discoverable or id = auth.uid() or id in (select rights.close_players()));
  if not found then
    raise exception 'No player with that handle.' using hint = 'no_player';
  end if;
  if player = auth.uid() then
    raise exception 'That’s you.' using hint = 'that_is_you';
  end if;
  -- Whoever asks a player who has asked them says yes.
  insert into public.friendships as f (requester, addressee) values (auth.uid(), player)
    on conflict (least(requester, addressee), greatest(requester, addressee)) do update set
      status = case f.requester when player then 'accepted' else f.status end,
      answered_at = case f.requester when player then coalesce(f.answered_at, now()) else f.answered_at end
    returning * into friendship;
  return friendship;
end $$;

create function public.answer_friend(p_id uuid, p_accept boolean) returns public.friendships
language plpgsql security definer set search_path = '' as $$
declare
  friendship public.friendships;
begin
  if p_accept then
    update public.friendships set status = 'accepted', answered_at = coalesce(answered_at, now())
      where id = p_id and addressee = auth.uid() returning * into friendship;
  else
    delete from public.friendships
      where id = p_id and addressee = auth.uid() and status = 'pending' returning * into friendship;
  end if;
  if friendship.id is null then
    raise exception 'That request was already answered or taken back.' using hint = 'asking_gone';
  end if;
  return friendship;
end $$;

create function public.public_profile(p_handle text)
returns table (id uuid, username text, display_name text, bio text, home_city text, faction_id text, friends int,
  clubs json, homes json)
language sql stable security definer set search_path = '' as $$
  select p.id, p.username, p.display_name, p.bio, p.home_city, p.faction_id,
    (select count(*)::int from public.friendships f
      where (f.requester = p.id or f.addressee = p.id) and f.status = 'accepted'),
    (select json_agg(json_build_object('id', c.id, 'handle', c.handle, 'name', c.name, 'role', m.role)
        order by c.name)
      from public.club_members m join public.clubs c on c.id = m.club_id
      where m.user_id = p.id and m.status = 'active'),
    (select json_agg(json_strip_nulls(json_build_object(
        'venueId', v.id, 'venueName', v.name, 'clubId', c.id, 'clubName', c.name)) order by h.position)
      from public.profile_homes h
      left join public.venues v on v.id = h.venue_id and v.visibility = 'public'
      left join public.clubs c on c.id = h.club_id
      where h.user_id = p.id and num_nonnulls(v.id, c.id) = 1)
  from public.profiles p
  where p.username = lower(p_handle)
    and (p.discoverable or p.id = auth.uid() or p.id in (select rights.close_players()))
$$;

create function public.invite_to_club(p_club uuid, p_handle text default null, p_user uuid default null)
returns public.club_invites
language plpgsql security definer set search_path = '' as $$
declare
  player public.profiles;
  membership text;
  invite public.club_invites;
begin
  perform rights.hold_club(p_club, 'owner', 'admin');
  select * into player from public.profiles
    where case when p_user is null then username = lower(p_handle) else id = p_user end;
  if not found then
    raise exception 'No player with that handle.' using hint = 'no_player';
  end if;
  if player.id = auth.uid() then
    raise exception 'That’s you.' using hint = 'that_is_you';
  end if;
  if not player.discoverable and player.id not in (select rights.close_players()) then
    raise exception 'This player can’t be invited.' using hint = 'invite_blocked';
  end if;

  select status into membership from public.club_members where club_id = p_club and user_id = player.id;
  if membership = 'active' then
    raise exception 'This player is already a member.' using hint = 'already_member';
  elsif membership = 'pending' then
    raise exception 'This player asked to join.' using hint = 'asked_already';
  end if;
  select * into invite from public.club_invites where club_id = p_club and user_id = player.id;
  if invite.status = 'open' then
    return invite;
  elsif invite.answered_at > now() - interval '720 hours' then
    raise exception 'This player said no to an invite in the last 30 days.' using hint = 'invite_declined';
  end if;

  if 100 <= (select count(*) from public.club_invites where club_id = p_club and status = 'open') then
    raise exception '100 invites are waiting. Take some back first.' using hint = 'invite_cap';
  end if;
  insert into public.club_invite_days as d values (p_club, current_date, 1)
    on conflict (club_id) do update set day = current_date,
      sent = case d.day when current_date then d.sent + 1 else 1 end;
  if 50 < (select sent from public.club_invite_days where club_id = p_club) then
    raise exception 'Too many invites today. Try again tomorrow.' using hint = 'invite_rate';
  end if;
  insert into public.club_invites (club_id, user_id, invited_by) values (p_club, player.id, auth.uid())
    on conflict (club_id, user_id) do update set
      invited_by = excluded.invited_by, status = 'open', created_at = now(), answered_at = null
    returning * into invite;
  return invite;
end $$;

-- ---- Lists shared with friends ----

create or replace function public.friend_shared_lists(p_friend uuid default null)
returns table (owner_id uuid, roster_id text, name text, faction_id text, edition text, points int, units int,
  code_sha text, updated_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select user_id, roster_id, name, faction_id, edition, points, units, code_sha, updated_at
  from public.roster_shares
  where user_id in (select rights.friends()) and (p_friend is null or user_id = p_friend)
  order by updated_at desc
$$;

create or replace function public.friend_shared_list(p_roster text)
returns table (owner_id uuid, roster_id text, name text, faction_id text, edition text, code text, code_sha text,
  updated_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select user_id, roster_id, name, faction_id, edition, code, code_sha, updated_at
  from public.roster_shares where roster_id = p_roster and user_id in (select rights.friends())
$$;

drop function public.are_friends;

revoke execute on function
  public.request_friend, public.answer_friend, public.public_profile, public.invite_to_club
  from public, anon, authenticated;
grant execute on function public.public_profile to anon, authenticated;
grant execute on function public.request_friend, public.answer_friend, public.invite_to_club to authenticated;
