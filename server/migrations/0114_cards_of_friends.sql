-- However much strangers share, half of the feed is for the reader's friends and clubs: a handful of games for everybody
-- was enough to push theirs out.
create function rights.familiar_cards(p_since timestamptz, p_most int) returns uuid[]
language plpgsql stable security definer set search_path = '' as $$
declare
  friends uuid[] := array(select rights.friends());
  clubs uuid[] := array(select rights.clubs_as('owner', 'admin', 'member'));
begin
  return array(
    with found as materialized (
      select id, created_at from public.feed_items
        where author_id = any(friends) and visibility in ('public', 'friends')
      union
      select id, created_at from public.feed_items where club_id = any(clubs) and visibility in ('public', 'club'))
    select id from found where p_since is null or created_at > p_since
    order by created_at desc limit p_most);
end $$;
revoke execute on function rights.familiar_cards from public, anon, authenticated;

create or replace function public.community_feed(p_lat float8 default null, p_lng float8 default null,
  p_radius_km float8 default null, p_since timestamptz default null, p_limit int default 60,
  p_author uuid default null) returns setof rights.cards
language plpgsql stable security definer set search_path = '' as $$
declare
  most int := least(greatest(coalesce(p_limit, 60), 0), 200);
  newest uuid[];
  familiar uuid[] := '{}';
begin
  if p_lat is null or p_lng is null or p_radius_km is null then
    newest := array(select c.id from rights.cards c
      where (p_author is null or c.author_id = p_author) and (p_since is null or c.created_at > p_since)
      order by c.created_at desc limit most);
  else
    newest := rights.cards_near(p_lat, p_lng, p_radius_km, p_since, p_author, most);
  end if;
  if p_author is null then
    familiar := rights.familiar_cards(p_since, most / 2);
  end if;
  return query select * from (
    select * from rights.cards c where c.id = any(newest || familiar)
    order by c.id = any(familiar) desc, c.created_at desc limit most) found
  order by found.created_at desc;
end $$;
