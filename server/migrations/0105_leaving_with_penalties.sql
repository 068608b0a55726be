-- Nobody leaves and joins again without the points that the organizer took: who has such an entry drops out instead.
alter policy "leaving" on public.event_players
  using (user_id = (select auth.uid()) and not dropped
    and not exists (select from public.event_team_matches where team_id in (t1, t2))
    and not exists (select from public.event_adjustments where player_id = event_players.id)
    and (army_name is null or not exists (select from public.events where id = event_id
      and status in ('setup', 'active') and league -> 'lockLists' = 'true')));
