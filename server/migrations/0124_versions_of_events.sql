-- Which version an event comes from. By the time that somebody reads it, the installation may run a newer one.
alter table rights.install_events add version text;
-- The newest are read.
create index on rights.install_events (created_at);

create or replace function public.telemetry_event(p_install_id text, p_name text, p_platform text, p_props json)
returns void language plpgsql security definer set search_path = '' as $$
begin
  if length(p_props::text) <= 2000 and p_name is not null and rights.counts_call(p_install_id) then
    insert into rights.install_events (install_id, name, platform, props, version)
      select id, left(p_name, 60), left(p_platform, 20), p_props, concat_ws(' ', platform, app_version, runtime)
      from rights.installations where id = p_install_id;
  end if;
end $$;
