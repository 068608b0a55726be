-- To note a ruling refers to the event, which a player’s report of that game has held: each waited for the other, and one of
-- the two was lost. A report holds up only other reports, and what changes who plays whom.
create or replace function rights.hold_running_event(p_event uuid) returns public.events
language plpgsql security definer set search_path = '' as $$
declare
  event public.events;
begin
  select * into event from public.events where id = p_event for no key update;
  if event.status is distinct from 'active' then
    raise exception 'This event is not active.';
  end if;
  return event;
end $$;
