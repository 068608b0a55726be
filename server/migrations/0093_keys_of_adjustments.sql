-- One for all tries of a booking: an adjustment whose answer was lost isn't counted twice.
alter table public.event_adjustments
  add column key text check (length(key) between 1 and 64),
  add unique (event_id, key);
grant insert (key) on public.event_adjustments to authenticated;
