-- Whatever refers to an event needs it to stay, and no more. Held like a row that goes, it kept a ruling or a report waiting
-- for a player who joined or a round that was stored, and those waited for the ruling: one of them was lost.
do $$
declare
  held regprocedure;
begin
  foreach held in array array['rights.take_place(uuid)', 'rights.hold_event(uuid)', 'rights.hold_running_event(uuid)',
      'public.drop_choices()', 'public.one_game_a_round()', 'public.one_match_a_round()']::regprocedure[] loop
    execute replace(pg_get_functiondef(held), 'for update', 'for no key update');
  end loop;
end $$;
