-- An owner whose account goes leaves the club to an admin, or else to a member.
create or replace function public.close_club() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Whoever was chosen may delete their account at the same moment.
  while exists (select from public.club_members where club_id = old.club_id and status = 'active') loop
    update public.club_members set role = 'owner' where (club_id, user_id) = (
      select club_id, user_id from public.club_members
      where club_id = old.club_id and status = 'active' order by role <> 'admin', joined_at limit 1);
    if found then
      return null;
    end if;
  end loop;
  delete from public.clubs where id = old.club_id;
  return null;
end $$;

-- An event passes to the co-organizer who has been there longest. Without one nobody can run it.
create function public.pass_event_on() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.event_admins where (event_id, user_id) = (
    select event_id, user_id from public.event_admins where event_id = old.id order by created_at limit 1)
    returning user_id into new.organizer_id;
  if new.organizer_id is null and old.status in ('setup', 'active') then
    new.status := 'cancelled';
  end if;
  return new;
end $$;
revoke execute on function public.pass_event_on from public, anon, authenticated;
create trigger pass_event_on before update of organizer_id on public.events
  for each row when (new.organizer_id is null) execute function public.pass_event_on();

-- Those whose organizer went before. Without a co-organizer they stay as they are: their players may go on playing.
update public.events set organizer_id = null
  where organizer_id is null and id in (select event_id from public.event_admins);
