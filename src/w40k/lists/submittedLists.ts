import { withFields } from '@/basics/fields'
import { groupBy } from '@/basics/grouping'
import type { ListSubmission, Registration } from '@/events/registrations'
import { cleanListName } from '@/lists/listNames'
import { isLocked, withLock, withoutLock } from '@/lists/locks'
import { withNonEditChangeTime } from '@/lists/stamps'
import { earliestTimeAfter, instantOf } from '@/sync/times'
import type { Roster } from './records'

// Lists submitted to events. They are locked, so that they can't be changed.

export const submissionsOf = (roster: Pick<Roster, 'submittedTo'>): ListSubmission[] =>
  roster.submittedTo ?? []
export const isSubmitted = (roster: Pick<Roster, 'submittedTo'>): boolean => submissionsOf(roster).length > 0

const isSubmittedTo = (roster: Roster, eventId: string) =>
  submissionsOf(roster).some((submission) => submission.eventId === eventId)

/** The list that belongs to a registration: the one already submitted, or else the one edited last. */
function registeredList(rosters: readonly Roster[], registration: Registration): Roster | undefined {
  const name = registration.armyName?.trim()
  if (!name) return undefined
  const { factionId, eventId } = registration
  const candidates = rosters.filter(
    (roster) => cleanListName(roster.name).trim() === name && (!factionId || roster.factionId === factionId),
  )
  const editedAt = (roster: Roster) => roster.editedAt ?? roster.updatedAt ?? ''
  return (
    candidates.find((roster) => isSubmittedTo(roster, eventId)) ??
    candidates.reduce<Roster | undefined>(
      (latest, roster) => (!latest || editedAt(roster) > editedAt(latest) ? roster : latest),
      undefined,
    )
  )
}

/** Always later than the list's own time, even if this device's clock is slow: otherwise the old version would win. */
const withLaterStamp = (roster: Roster, time: string) =>
  withNonEditChangeTime(roster, earliestTimeAfter(roster.updatedAt, instantOf(time)))

function withSubmission(roster: Roster, { eventId, event }: ListSubmission, time: string): Roster {
  if (isSubmittedTo(roster, eventId)) return roster
  return {
    ...withLock(withLaterStamp(roster, time), true),
    submittedTo: [...submissionsOf(roster), { eventId, event }],
    // Not set if the player had locked the list before: that lock stays after the event.
    ...((!isLocked(roster) || roster.lockedBySubmission) && { lockedBySubmission: true }),
  }
}

function withoutSubmission(roster: Roster, eventId: string, time: string): Roster {
  if (!isSubmittedTo(roster, eventId)) return roster
  const submittedTo = submissionsOf(roster).filter((submission) => submission.eventId !== eventId)
  const changed = withLaterStamp(roster, time)
  if (submittedTo.length) return { ...changed, submittedTo }
  const free = withFields(changed, { submittedTo: undefined, lockedBySubmission: undefined })
  return roster.lockedBySubmission ? withoutLock(free) : free
}

interface Reconciling {
  time: string
  /** Ids of the events whose submissions are updated; all events if absent. */
  events?: readonly string[]
}

/** Marks lists as handed in to the events that hold them, or as free again. Returns only the lists that change. */
function reconcileSubmissions(
  rosters: readonly Roster[],
  registrations: readonly Registration[],
  { time, events }: Reconciling,
): Roster[] {
  const covered = (eventId: string) => !events || events.includes(eventId)
  const wanted = groupBy(
    registrations.filter(({ locked, eventId }) => locked && covered(eventId)),
    (registration) => registeredList(rosters, registration),
  )
  return rosters.flatMap((roster) => {
    const holding = wanted.get(roster) ?? []
    const ended = submissionsOf(roster).filter(
      ({ eventId }) => covered(eventId) && !holding.some((registration) => registration.eventId === eventId),
    )
    const freed = ended.reduce((list, { eventId }) => withoutSubmission(list, eventId, time), roster)
    const held = holding.reduce((list, registration) => withSubmission(list, registration, time), freed)
    return held === roster ? [] : [held]
  })
}

/**
 * Marks lists as handed in to events, or as free again, to match the registrations. Returns the same array if nothing
 * changes.
 */
export function applySubmissions(
  rosters: Roster[],
  registrations: readonly Registration[],
  reconciling: Reconciling,
): Roster[] {
  const changed = new Map(
    reconcileSubmissions(rosters, registrations, reconciling).map((roster) => [roster.id, roster]),
  )
  return changed.size ? rosters.map((roster) => changed.get(roster.id) ?? roster) : rosters
}
