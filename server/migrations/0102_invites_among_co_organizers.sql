-- Co-organizers can also invite each other. Who runs an event needs no invitation, so whoever is removed loses those
-- that were made meanwhile, but for the organizer's.
create or replace function public.end_invite_of_removed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.event_invites
    where event_id = old.event_id and user_id = old.user_id
      and (invited_by = old.user_id or created_at >= old.created_at
        and invited_by is distinct from (select organizer_id from public.events where id = old.event_id));
  return null;
end $$;
