-- While the organizer has locked the lists, nobody leaves and joins again with another one; nor does that bring back
-- whoever was dropped.
drop policy "leaving" on public.event_players;
create policy "leaving" on public.event_players for delete to authenticated
  using (user_id = (select auth.uid()) and not dropped
    and not exists (select from public.event_team_matches where team_id in (t1, t2))
    and (army_name is null or not exists (select from public.events where id = event_id
      and status in ('setup', 'active') and league -> 'lockLists' = 'true')));
