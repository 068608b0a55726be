-- What the two phones of linked games say, for who plays in them: the accounts that have told of a game, and of one that a
-- phone has told of signed out, whoever knows its key, as the two phones do. Nobody links 200 games in a month: who asks
-- for more is guessing.
create function public.game_claims_of(in_keys text[])
returns table (game_key text, claim_a jsonb, claim_b jsonb, status text)
language sql stable security definer set search_path = '' as $$
  select game_key, claim_a, claim_b, status from public.game_claims
  where game_key = any (in_keys[:200])
    and (auth.uid() in (poster_a, poster_b) or poster_a is null or claim_b is not null and poster_b is null)
$$;
revoke execute on function public.game_claims_of from public;
grant execute on function public.game_claims_of to anon, authenticated;
