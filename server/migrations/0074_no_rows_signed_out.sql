-- Here, too, an empty answer would look like an account that holds nothing.
revoke all on public.system_shelves, public.collections, public.collection_shares, public.roster_shares from anon;
