-- A player who said no to a request for friendship didn’t refuse an invitation: the app words both by their hints.
create or replace function public.request_friend(p_handle text) returns public.friendships
language plpgsql security definer set search_path = '' as $$
declare
  player uuid;
  friendship public.friendships;
begin
  select id into player from public.profiles where username = lower(p_handle)
    and (discoverable or id = auth.uid() or id in (select rights.close_players()));
  if not found then
    raise exception 'No player with that handle.' using hint = 'no_player';
  end if;
  if player = auth.uid() then
    raise exception 'That’s you.' using hint = 'that_is_you';
  end if;
  if exists (select from rights.refused_friends
        where requester = auth.uid() and addressee = player and at > now() - interval '720 hours')
      and not exists (select from public.friendships where requester = player and addressee = auth.uid()) then
    raise exception 'This player said no to a request in the last 30 days.' using hint = 'request_declined';
  end if;
  -- Whoever asks a player who has asked them says yes.
  insert into public.friendships as f (requester, addressee) values (auth.uid(), player)
    on conflict (least(requester, addressee), greatest(requester, addressee)) do update set
      status = case f.requester when player then 'accepted' else f.status end,
      answered_at = case f.requester when player then coalesce(f.answered_at, now()) else f.answered_at end
    returning * into friendship;
  return friendship;
end $$;
