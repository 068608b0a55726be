-- Who sent a game of one phone. It isn't read by others.
alter table public.game_stats add column sender uuid references auth.users on delete set null;
create index on public.game_stats (sender) where sender is not null;

-- Games that two phones speak about stay as they are. Of others, whoever sent them may correct the scores: signed out, who
-- knows the key, and for a day, since friends can read it once the game is shared.
create or replace function public.submit_game_stats(in_rows json) returns void
language plpgsql security definer set search_path = '' as $$
declare
  sent json;
  game public.game_stats;
begin
  if json_array_length(in_rows) > 2000 then
    raise exception 'Up to 2,000 games can be sent at once.' using errcode = '22023';
  end if;
  for sent in select value from json_array_elements(in_rows) loop
    -- One that can't be read keeps no others back.
    begin
      game := rights.read_game(sent, sent ->> 'game_key');
      if not exists (select from public.game_claims where game_key = game.game_key) then
        game.id := gen_random_uuid();
        game.created_at := rights.next_game_time();
        game.sender := auth.uid();
        insert into public.game_stats as known values (game.*) on conflict (game_key) do update set
          (score_a, score_b, result, conceded, completed, rounds_played, primary_rounds_a, primary_rounds_b,
            secondaries_a, secondaries_b)
          = (excluded.score_a, excluded.score_b, excluded.result, excluded.conceded, excluded.completed,
            excluded.rounds_played, excluded.primary_rounds_a, excluded.primary_rounds_b, excluded.secondaries_a,
            excluded.secondaries_b)
          where known.sender = auth.uid()
            or known.sender is null and known.created_at > now() - interval '1 day';
      end if;
    exception when data_exception then
      raise log 'A game was left out: %', sqlerrm;
    end;
  end loop;
end $$;
