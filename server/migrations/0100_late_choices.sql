-- While a choice waits for the event, both teams may report the same, or the organizer rules on the match. The last
-- choice would take that result back.
create function public.check_chooser() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform rights.hold_running_event(event_id) from public.event_team_matches where id = new.match_id;
  if not rights.chooses_for(new.team_id, new.match_id) then
    raise exception 'The team can’t choose that.' using errcode = '22023';
  end if;
  return null;
end $$;
create trigger check_chooser after insert on public.event_ritual_bids
  for each row execute function public.check_chooser();
revoke execute on function public.check_chooser from public, anon, authenticated;
