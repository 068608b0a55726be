-- A link to a collection gave counts with 130,000 digits each, where a stranger had stored "1e130000": a few hundred of them
-- filled the server's memory for whoever asked. Nobody has 10,000 kinds of units.
create or replace function public.shared_collection(p_token text)
returns table (display_name text, scope text, faction_id text, unit_id text, unit_name text, edition text,
  owned numeric, built numeric, painted numeric, want numeric)
language sql stable security definer set search_path = '' as $$
  with link as (
    select s.user_id, s.scope, s.owned_factions, s.wish_factions, p.display_name
    from public.collection_shares s left join public.profiles p on p.id = s.user_id
    where s.token = upper(p_token) and s.revoked_at is null
  ), entries as (
    select e->>'factionId' as shelf, e->>'unitId' as unit, e->>'name' as name, e->>'edition' as edition,
      e->'hobby'->>'built' as built, e->'hobby'->>'painted' as painted,
      case when l.scope <> 'wishlist' and coalesce(e->>'factionId' = any (l.owned_factions), true)
        then (e->>'models')::real else 0 end as owned,
      case when l.scope <> 'owned' and coalesce(e->>'factionId' = any (l.wish_factions), true)
        then coalesce((e->>'want')::real, 0) else 0 end as want
    from link l join public.collections c on c.user_id = l.user_id
      cross join lateral json_array_elements(c.data->'entries') e
    where e->>'unitId' <> '~name'
  )
  select l.display_name, l.scope, e.shelf, e.unit, e.name, e.edition, e.owned::numeric,
    case when e.owned > 0 then e.built::real::numeric end, case when e.owned > 0 then e.painted::real::numeric end,
    e.want::numeric
  from link l left join entries e on e.owned > 0 or e.want > 0
  limit 10000
$$;
