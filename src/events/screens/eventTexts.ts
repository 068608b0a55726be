/*
 * Builds the short texts that describe an event: its summary, its state, its date and its errors.
 * The summary and the state each collect optional parts, drop the empty ones and join the rest
 * with a dot, so a missing value leaves no stray separator.
 */
import { isBackendMissing } from '@/backend/errors'
import { activePlayerCount, isEventFull, isNotOver, isRegistrationOpen } from '@/events/entryRules'
import { EVENT_KIND_LABEL, EVENT_STATUS_LABEL } from '@/events/kinds'
import { leaguePointsOn } from '@/events/league'
import type { Event, EventPlayer, Pairing } from '@/events/records'
import { tr, trn } from '@/i18n/tr'
import { prettyDate, todayIso } from '@/ui/dates'

export const eventErrorText = (error: string): string =>
  isBackendMissing(error) ? tr('Events aren’t available yet. Check back shortly.') : error

/**
 * Keeps the first ten characters, so '2027-01-01T09:00' is read as '2027-01-01'.
 */
export const eventDateText = (day: string | undefined): string | undefined =>
  day && prettyDate(day.slice(0, 10))

/** What kind of event it is, how large, when and where, and who has joined. */
export function eventSummary(event: Event, players: readonly EventPlayer[]): string {
  const { kind, startsOn, location, city, maxPlayers } = event
  const joined = activePlayerCount(players)
  // Without a limit, or with 0, only the count is shown. The limit also decides the plural below:
  // 1 of 32 gives "1/32 players".
  const of = maxPlayers ? `${joined}/${maxPlayers}` : joined
  const parts = [
    tr(EVENT_KIND_LABEL[kind]),
    tr('{points} pts', { points: leaguePointsOn(event, todayIso()) }),
    eventDateText(startsOn),
    location ?? city,
    trn(maxPlayers || joined, '{of} player', '{of} players', { of }),
  ]
  return parts.filter(Boolean).join(' · ')
}

/** The event's state, and whether players can still join. */
export function eventStateText(
  event: Event,
  players: readonly EventPlayer[],
  pairings: readonly Pairing[],
): string {
  const { status } = event
  // Closed registration is checked first, so a full event that is also closed reads as closed.
  const entries = () => {
    if (!isRegistrationOpen(event, pairings)) return tr('REGISTRATION CLOSED')
    return isEventFull(event, players) ? tr('FULL') : tr('REGISTRATION OPEN')
  }
  const parts = [
    tr(EVENT_STATUS_LABEL[status]).toUpperCase(),
    isNotOver(event) && entries(),
    event.private && tr('PRIVATE'),
  ]
  return parts.filter(Boolean).join(' · ')
}
