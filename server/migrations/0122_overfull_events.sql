-- Anybody opens an event's page. One that a stranger had filled with 4,000 guests and their Crusades took gigabytes of memory
-- each time, and everybody waited.
create or replace function public.event_page(p_code text) returns json
language plpgsql security definer set search_path = '' as $$
declare
  event public.events;
begin
  select * into event from public.events where code = upper(p_code);
  if not found then
    return null;
  end if;
  if (select sum(octet_length(crusade::text)) from public.event_players where event_id = event.id) > 32000000
      or 20000 < (select count(*) from public.event_players where event_id = event.id)
        + (select count(*) from public.event_pairings where event_id = event.id)
        + (select count(*) from public.event_teams where event_id = event.id)
        + (select count(*) from public.event_team_matches where event_id = event.id)
        + (select count(*) from public.event_adjustments where event_id = event.id) then
    raise exception 'This event is too large.' using errcode = '54000';
  end if;
  if event.private and auth.uid() is not null and event.id not in (select rights.open_events()) then
    insert into rights.code_holders values (event.id, auth.uid()) on conflict do nothing;
  end if;
  return json_build_object(
    'event', event,
    'players', (select json_agg(r order by r.created_at, r.id) from public.event_players r
      where r.event_id = event.id),
    'pairings', (select json_agg(r order by r.round, r.table_no, r.created_at, r.id)
      from public.event_pairings r where r.event_id = event.id),
    'teams', (select json_agg(r order by r.created_at, r.id) from public.event_teams r
      where r.event_id = event.id),
    'matches', (select json_agg(r order by r.round, r.table_no, r.id) from public.event_team_matches r
      where r.event_id = event.id),
    'adjustments', (select coalesce(json_agg(r order by r.created_at, r.id), '[]')
      from public.event_adjustments r where r.event_id = event.id));
end $$;

-- A room has six letters.
alter table public.event_pairings add constraint short_room check (length(room_code) <= 64) not valid;
alter table public.event_team_matches add constraint short_room check (length(room_code) <= 64) not valid;
