-- A result that the organizer enters for the wrong game and takes out again tells nothing of when that game ended. The two
-- trackers of a league game that was played later were taken for two games.
create function public.forget_end() returns trigger language plpgsql set search_path = '' as $$
begin
  new.ended_at := null;
  return new;
end $$;
create trigger forget_end before update of result on public.event_pairings
  for each row when (new.result is null and new.p1_report is null and new.p2_report is null)
  execute function public.forget_end();
