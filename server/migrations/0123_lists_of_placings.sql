-- The lists of mirrored tournaments are read one by one. Along with a thousand events, they took 2 GB of memory for whoever
-- asked.
revoke select on public.tourney_placings from anon, authenticated;
grant select (event_id, slot, ranking, player_name, faction_raw, faction_id, detachments, record, parse_status, parse_matched,
  parse_total) on public.tourney_placings to anon, authenticated;
alter function public.tourney_list security definer;
alter function public.tourney_list_raw security definer;
