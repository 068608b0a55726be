-- Who said no to whose request. For 30 days that player doesn't ask again.
create table rights.refused_friends (
  requester uuid not null references auth.users on delete cascade,
  addressee uuid not null references auth.users on delete cascade,
  at timestamptz not null default now(),
  primary key (requester, addressee)
);
create index on rights.refused_friends (addressee);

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
    raise exception 'This player said no to a request in the last 30 days.' using hint = 'invite_declined';
  end if;
  -- Whoever asks a player who has asked them says yes.
  insert into public.friendships as f (requester, addressee) values (auth.uid(), player)
    on conflict (least(requester, addressee), greatest(requester, addressee)) do update set
      status = case f.requester when player then 'accepted' else f.status end,
      answered_at = case f.requester when player then coalesce(f.answered_at, now()) else f.answered_at end
    returning * into friendship;
  return friendship;
end $$;

create or replace function public.answer_friend(p_id uuid, p_accept boolean) returns public.friendships
language plpgsql security definer set search_path = '' as $$
declare
  friendship public.friendships;
begin
  if p_accept then
    update public.friendships set status = 'accepted', answered_at = coalesce(answered_at, now())
      where id = p_id and addressee = auth.uid() returning * into friendship;
  else
    delete from public.friendships
      where id = p_id and addressee = auth.uid() and status = 'pending' returning * into friendship;
    insert into rights.refused_friends (requester, addressee)
      select friendship.requester, friendship.addressee where friendship.id is not null
      on conflict (requester, addressee) do update set at = now();
  end if;
  if friendship.id is null then
    raise exception 'That request was already answered or taken back.' using hint = 'asking_gone';
  end if;
  return friendship;
end $$;
