-- Whoever is removed from a private event needs its code to come back.
create function public.forget_code_holder() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from rights.code_holders where event_id = old.event_id and user_id = old.user_id;
  return null;
end $$;
create trigger forget_code_holder after delete on public.event_players
  for each row when (old.user_id is not null) execute function public.forget_code_holder();

-- A campaign that names no alliances has the three that the app offers.
create function rights.has_alliance(p_event uuid, p_alliance text) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce(nullif(jsonb_path_query_array(campaign, '$.alliances[*] ? (@.type() == "string")'), '[]'),
    '["Defenders", "Invaders", "Raiders"]') ? p_alliance
  from public.events where id = p_event
$$;

create function public.check_alliance() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' and new.event_id not in (select rights.run_events())
      and rights.has_alliance(new.event_id, new.alliance) is not true then
    raise exception 'This campaign has no such alliance.' using errcode = '22023';
  end if;
  return new;
end $$;
create trigger check_alliance before insert or update of alliance on public.event_players
  for each row when (new.alliance is not null) execute function public.check_alliance();

revoke execute on function public.forget_code_holder, public.check_alliance from public, anon, authenticated;
