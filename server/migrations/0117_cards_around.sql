-- However much friends play elsewhere, a third of the feed around a place is for what was played there: sixty of their
-- games were enough to leave "Near me" empty. Beside the half that is theirs, this leaves room for the reader's own.
create function rights.cards_around(p_lat float8, p_lng float8, p_radius_km float8, p_since timestamptz, p_most int)
returns uuid[] language sql stable security definer set search_path = '' as $$
  select array(
    select f.id from rights.venues_near(p_lat, p_lng, p_radius_km) v, lateral (
      select id, created_at from public.feed_items
      where venue_id = v.venue_id and visibility = 'public' and (p_since is null or created_at > p_since)
      order by created_at desc limit p_most) f
    order by f.created_at desc limit p_most)
$$;
revoke execute on function rights.cards_around from public, anon, authenticated;

create or replace function public.community_feed(p_lat float8 default null, p_lng float8 default null,
  p_radius_km float8 default null, p_since timestamptz default null, p_limit int default 60,
  p_author uuid default null) returns setof rights.cards
language plpgsql stable security definer set search_path = '' as $$
declare
  most int := least(greatest(coalesce(p_limit, 60), 0), 200);
  newest uuid[];
  -- Those that no others push out.
  kept uuid[] := '{}';
begin
  if p_lat is null or p_lng is null or p_radius_km is null then
    newest := array(select c.id from rights.cards c
      where (p_author is null or c.author_id = p_author) and (p_since is null or c.created_at > p_since)
      order by c.created_at desc limit most);
  else
    newest := rights.cards_near(p_lat, p_lng, p_radius_km, p_since, p_author, most);
    if p_author is null then
      kept := rights.cards_around(p_lat, p_lng, p_radius_km, p_since, most / 3);
    end if;
  end if;
  if p_author is null then
    kept := kept || rights.familiar_cards(p_since, most / 2);
  end if;
  return query select * from (
    select * from rights.cards c where c.id = any(newest || kept)
    order by c.id = any(kept) desc, c.created_at desc limit most) found
  order by found.created_at desc;
end $$;
