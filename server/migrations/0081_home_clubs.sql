-- A club is the home base of its members alone.
create function public.leave_home_club() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.profile_homes where user_id = old.user_id and club_id = old.club_id;
  return null;
end $$;
revoke execute on function public.leave_home_club from public, anon, authenticated;
create trigger leave_home_club after delete on public.club_members
  for each row execute function public.leave_home_club();

delete from public.profile_homes h where club_id is not null and not exists (
  select from public.club_members m where m.club_id = h.club_id and m.user_id = h.user_id and m.status = 'active');
