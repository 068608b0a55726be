-- A device that is no longer signed in asks whether its player's account is still there: with a deleted one it would keep
-- lists that nobody can sign in to. Ids are random, and tell nothing else.
create function public.account_exists(in_account uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from auth.users where id = in_account)
$$;
revoke execute on function public.account_exists from public, anon, authenticated;
grant execute on function public.account_exists to anon, authenticated;
