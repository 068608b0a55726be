-- Share codes that are parked under short ids. Whoever has an id reads its code; nobody can list them.
create table public.list_links (
  id text primary key,
  share text not null,
  digest bytea not null unique
);
alter table public.list_links enable row level security;
revoke all on public.list_links from anon, authenticated;

create function public.create_list_link(p_share text) returns text
language plpgsql security definer set search_path = '' as $$
declare
  -- Without the letters and digits that are easily taken for each other.
  signs constant text := 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
  sha constant bytea := sha256(convert_to(p_share, 'UTF8'));
  random bytea;
  link text;
begin
  if p_share is null or not starts_with(p_share, 'QVR1') or length(p_share) > 65536 then
    raise exception 'Only the share code of a list can have a link.' using errcode = '22023';
  end if;
  loop
    select id into link from public.list_links where digest = sha;
    if found then
      return link;
    end if;
    random := uuid_send(gen_random_uuid());
    -- The bytes left out hold the version of the uuid.
    select string_agg(substr(signs, 1 + (get_byte(random, place) & 31), 1), '') into link
      from unnest(array[0, 1, 2, 3, 4, 5, 9, 10, 11, 12]) place;
    -- The app asks for this id to find out whether there are links.
    continue when link = 'AAAAAAAAAA';
    insert into public.list_links values (link, p_share, sha) on conflict do nothing;
  end loop;
end $$;

create function public.list_link(p_code text) returns text
language sql stable security definer set search_path = '' as
  $$ select share from public.list_links where id = p_code $$;

-- There are no friendships yet: whatever brings them replaces this function.
create function public.are_friends(one uuid, other uuid) returns boolean
language sql stable set search_path = '' as $$ select false $$;

create function public.friend_shared_lists(p_friend uuid default null)
returns table (owner_id uuid, roster_id text, name text, faction_id text, edition text, points int, units int,
  code_sha text, updated_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select s.user_id, s.roster_id, s.name, s.faction_id, s.edition, s.points, s.units, s.code_sha, s.updated_at
  from public.roster_shares s
  where s.user_id <> auth.uid() and (p_friend is null or s.user_id = p_friend)
    and public.are_friends(auth.uid(), s.user_id)
  order by s.updated_at desc
$$;

create function public.friend_shared_list(p_roster text)
returns table (owner_id uuid, roster_id text, name text, faction_id text, edition text, code text, code_sha text,
  updated_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select s.user_id, s.roster_id, s.name, s.faction_id, s.edition, s.code, s.code_sha, s.updated_at
  from public.roster_shares s
  where s.roster_id = p_roster and s.user_id <> auth.uid() and public.are_friends(auth.uid(), s.user_id)
$$;

revoke execute on function
  public.create_list_link, public.list_link, public.are_friends, public.friend_shared_lists,
  public.friend_shared_list
  from public, anon, authenticated;
grant execute on function public.create_list_link, public.list_link to anon, authenticated;
grant execute on function public.friend_shared_lists, public.friend_shared_list to authenticated;
