-- To a device whose session has run out, an empty answer would look like an account that holds nothing.
revoke select on public.rosters, public.user_prefs, public.profiles, public.battles from anon;
