-- Searches that read what they show, not every player and every game.

-- Handles hold small letters, digits and underscores: in this order, those that begin alike stand together.
create index profiles_by_handle on public.profiles (username collate "C");

create function public.find_players(p_handle text, p_limit int default 20)
returns table (id uuid, username text, display_name text)
language sql stable set search_path = '' as $$
  select id, username, display_name from public.profiles
  where username collate "C" >= p_handle and username collate "C" < p_handle || '{' and discoverable
  order by username collate "C" limit least(greatest(coalesce(p_limit, 20), 0), 50)
$$;
revoke execute on function public.find_players from public, anon, authenticated;
grant execute on function public.find_players to anon, authenticated;

-- Around a place, the cards of its venues and of people and clubs that the player knows are found first, each by its
-- index; the view then judges only the newest of them.
create index on public.feed_items (venue_id, created_at desc);

create function rights.cards_near(p_lat float8, p_lng float8, p_radius_km float8, p_since timestamptz,
  p_author uuid, p_most int) returns uuid[]
language plpgsql stable security definer set search_path = '' as $$
declare
  venues uuid[] := array(select venue_id from rights.venues_near(p_lat, p_lng, p_radius_km));
  friends uuid[] := array(select rights.friends());
  clubs uuid[] := array(select rights.clubs_as('owner', 'admin', 'member'));
begin
  return array(
    with found as materialized (
      select f.id, f.created_at, f.author_id from unnest(venues) venue, lateral (
        select * from public.feed_items
        where venue_id = venue and visibility = 'public' and (p_author is null or author_id = p_author)
        order by created_at desc limit p_most) f
      union
      select id, created_at, author_id from public.feed_items where author_id = auth.uid()
      union
      select id, created_at, author_id from public.feed_items
        where author_id = any(friends) and visibility in ('public', 'friends')
      union
      select id, created_at, author_id from public.feed_items where club_id = any(clubs) and visibility = 'club')
    select id from found
    where (p_since is null or created_at > p_since) and (p_author is null or author_id = p_author)
    order by created_at desc limit p_most);
end $$;
revoke execute on function rights.cards_near from public, anon, authenticated;

create or replace function public.community_feed(p_lat float8 default null, p_lng float8 default null,
  p_radius_km float8 default null, p_since timestamptz default null, p_limit int default 60,
  p_author uuid default null) returns setof rights.cards
language plpgsql stable security definer set search_path = '' as $$
declare
  most int := least(greatest(coalesce(p_limit, 60), 0), 200);
  near uuid[];
begin
  if p_lat is null or p_lng is null or p_radius_km is null then
    return query select * from rights.cards c
      where (p_author is null or c.author_id = p_author) and (p_since is null or c.created_at > p_since)
      order by c.created_at desc limit most;
  else
    near := rights.cards_near(p_lat, p_lng, p_radius_km, p_since, p_author, most);
    return query select * from rights.cards c where c.id = any(near) order by c.created_at desc;
  end if;
end $$;
