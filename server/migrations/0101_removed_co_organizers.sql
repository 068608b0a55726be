-- A co-organizer can invite themselves. Once removed, they would go on reading a private event, and its new code.
create function public.end_invite_of_removed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.event_invites
    where event_id = old.event_id and user_id = old.user_id and invited_by = old.user_id;
  return null;
end $$;
create trigger end_invite_of_removed after delete on public.event_admins
  for each row when (old.user_id is distinct from auth.uid()) execute function public.end_invite_of_removed();
revoke execute on function public.end_invite_of_removed from public, anon, authenticated;
