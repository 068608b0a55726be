-- Players leave an event by themselves: before their first game with their entry, later by dropping out. Only who runs
-- the event brings them back. While the organizer has locked the lists, nobody leaves and joins again with another one.
create policy "leaving" on public.event_players for delete to authenticated
  using (user_id = (select auth.uid()) and not dropped
    and not exists (select from public.event_team_matches where team_id in (t1, t2))
    and (army_name is null or not exists (select from public.events where id = event_id
      and status in ('setup', 'active') and league -> 'lockLists' = 'true')));

create or replace function public.guard_entry() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user <> 'authenticated' then
    return new;
  end if;
  if (new.event_id, new.user_id) is distinct from (old.event_id, old.user_id)
      or ((new.team_id, new.seat, new.disposition) is distinct from (old.team_id, old.seat, old.disposition)
        or new.dropped <> old.dropped and not (new.dropped and old.user_id = auth.uid()))
        and old.event_id not in (select rights.run_events()) then
    raise exception 'Only who runs the event can change that.' using errcode = '42501', hint = 'not_running';
  end if;
  if old.user_id = auth.uid() and old.army_name is not null
      and (new.faction_id, new.detachments, new.army_name)
        is distinct from (old.faction_id, old.detachments, old.army_name)
      and exists (select from public.events where id = old.event_id
        and status in ('setup', 'active') and league -> 'lockLists' = 'true') then
    raise exception 'The organizer has locked the lists.' using hint = 'lists_locked';
  end if;
  return new;
end $$;
