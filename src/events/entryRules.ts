import { bracketOf } from './champion'
import type { Event, EventPlayer, Pairing } from './records'

// Who takes part in an event, and who can still join.

export const isNotOver = ({ status }: Pick<Event, 'status'>): boolean =>
  status === 'setup' || status === 'active'

export const activePlayerCount = (players: readonly Pick<EventPlayer, 'dropped'>[]): number =>
  players.filter(({ dropped }) => !dropped).length

/** Whether all places are taken. An event without a limit, or with a limit of 0, is never full. */
export const isEventFull = (
  { maxPlayers }: Pick<Event, 'maxPlayers'>,
  players: readonly Pick<EventPlayer, 'dropped'>[],
): boolean => Boolean(maxPlayers) && activePlayerCount(players) >= maxPlayers!

/** Closed once the bracket is drawn, since anyone who joined after that would never play. */
export const isRegistrationOpen = (event: Event, pairings: readonly Pairing[]): boolean =>
  isNotOver(event) && event.registrationOpen && !bracketOf(event, pairings).length

export const acceptsNewPlayers = (
  event: Event,
  players: readonly EventPlayer[],
  pairings: readonly Pairing[],
): boolean => isRegistrationOpen(event, pairings) && !isEventFull(event, players)
