-- Lists within a list went past the limit: a stranger could ask for thousands of games at once, and everybody waited.
create or replace function public.game_claims_of(in_keys text[])
returns table (game_key text, claim_a jsonb, claim_b jsonb, status text)
language sql stable security definer set search_path = '' as $$
  select game_key, claim_a, claim_b, status from public.game_claims
  where game_key = any (array(select unnest(in_keys) limit 200))
    and (auth.uid() in (poster_a, poster_b) or poster_a is null or claim_b is not null and poster_b is null)
$$;
