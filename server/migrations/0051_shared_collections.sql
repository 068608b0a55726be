-- Links under which players show their collection. A user has one live link, which whoever knows it can read.
create table public.collection_shares (
  token text primary key check (token ~ '^[A-HJ-NP-Z2-9]{10}$'),
  user_id uuid not null references auth.users on delete cascade,
  scope text not null check (scope in ('owned', 'wishlist', 'both')),
  created_at timestamptz not null default now(),
  revoked_at timestamptz,
  -- Ids of shelves; null for all.
  owned_factions text[],
  wish_factions text[]
);
create unique index one_live_share on public.collection_shares (user_id) where revoked_at is null;

alter table public.collection_shares enable row level security;
grant select, insert, update on public.collection_shares to authenticated;
create policy own on public.collection_shares to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));

-- What a live link shows now, one row a unit and shelf. Where that is nothing, one row without a unit still tells whose
-- collection it is. The players' own names for their models and shelves stay with them.
create function public.shared_collection(p_token text)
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
        then (e->>'models')::numeric else 0 end as owned,
      case when l.scope <> 'owned' and coalesce(e->>'factionId' = any (l.wish_factions), true)
        then coalesce((e->>'want')::numeric, 0) else 0 end as want
    from link l join public.collections c on c.user_id = l.user_id
      cross join lateral json_array_elements(c.data->'entries') e
    where e->>'unitId' <> '~name'
  )
  select l.display_name, l.scope, e.shelf, e.unit, e.name, e.edition, e.owned,
    case when e.owned > 0 then e.built::numeric end, case when e.owned > 0 then e.painted::numeric end, e.want
  from link l left join entries e on e.owned > 0 or e.want > 0
$$;
revoke execute on function public.shared_collection from public, anon, authenticated;
grant execute on function public.shared_collection to anon, authenticated;
