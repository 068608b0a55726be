import { backend } from '@/backend/client'

/**
 * Returns a channel name that isn't in use yet. An event's page can be open twice, and the client can't add a listener
 * to a connected channel.
 */
const unusedChannelName = (name: string): string =>
  backend.getChannels().some(({ topic }) => topic === `realtime:${name}`)
    ? unusedChannelName(`${name}+`)
    : name

/**
 * Calls `onChange` when rows that match a filter change, and whenever the channel connects, since earlier changes
 * aren't sent. Returns a function that unsubscribes.
 */
function subscribe(
  channel: string,
  tables: readonly [table: string, filter: string][],
  onChange: () => void,
): () => void {
  const live = tables.reduce(
    (joined, [table, filter]) =>
      joined.on('postgres_changes', { event: '*', schema: 'public', table, filter }, onChange),
    backend.channel(unusedChannelName(channel)),
  )
  live.subscribe((status) => {
    if (status === 'SUBSCRIBED') onChange()
  })
  return () => void backend.removeChannel(live)
}

const EVENT_TABLES = ['event_players', 'event_pairings', 'event_teams', 'event_team_matches']

export const subscribeEvent = (eventId: string, onChange: () => void): (() => void) =>
  subscribe(
    `event-${eventId}`,
    [
      ['events', `id=eq.${eventId}`],
      ...EVENT_TABLES.map((table): [string, string] => [table, `event_id=eq.${eventId}`]),
    ],
    onChange,
  )

export const subscribeEventAdmins = (eventId: string, onChange: () => void): (() => void) =>
  subscribe(`event-admins-${eventId}`, [['event_admins', `event_id=eq.${eventId}`]], onChange)

export const subscribeEventAdjustments = (eventId: string, onChange: () => void): (() => void) =>
  subscribe(`event-adjustments-${eventId}`, [['event_adjustments', `event_id=eq.${eventId}`]], onChange)

/** Subscribes to the choices by which two teams pair their players. */
export const subscribeRitual = (matchId: string, onChange: () => void): (() => void) =>
  subscribe(`ritual-${matchId}`, [['event_ritual_bids', `match_id=eq.${matchId}`]], onChange)
