-- A claim replaces the game under its key, and the keys of games on one phone can be read in their events.
delete from public.game_claims where not starts_with(game_key, 'room:');
alter table public.game_claims add constraint linked_game check (starts_with(game_key, 'room:'));
