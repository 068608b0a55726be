import { isUnanswered, messageOf, ShownError } from '@/backend/errors'
import { dataOrThrow } from '@/backend/rows'
import { tr, trk, trn } from '@/i18n/tr'
import { EVENT_INVITE_CAP, EVENT_RUNNER_CAP } from '../kinds'

/** Result of every operation on events: its data, or an error text ready to show. Operations never throw. */
export type EventServiceResult<T> = { data: T; error: null } | { data: null; error: string }

/** The error of a change that touched no row: the row is gone, or the user may no longer change it. */
export const STALE_WRITE = 'stale-write'

const HINTS = new Map<unknown, string>([
  ['event_gone', trk('This event is no longer available.')],
  ['event_full', trk('This event is full. Ask the organizer about the wait list.')],
  [
    'registration_closed',
    trk('Registration is closed. If a spot opens up, the organizer can add you directly.'),
  ],
  ['owner_only', trk('Only the event’s organizer can do that.')],
  ['not_running', trk('You no longer run this event.')],
  ['already_runs', trk('That player already runs this event.')],
  ['not_known', trk('Add a friend, a player in this event or a member of its club.')],
  ['code_mismatch', trk('The code didn’t match. Nothing was deleted.')],
  ['hand_to_coadmin', trk('Hand the event to one of its co-organizers.')],
  ['host_club_admin', trk('Only an admin of that club can hold an event under its name.')],
  ['phase_closed', trk('This phase was already ended. Look at the campaign again.')],
  ['round_paired', trk('This round is already paired. Somebody else may have just saved it.')],
  ['round_played', trk('A game of this round was played, so the round stays.')],
  ['invite_declined', trk('This player said no to an invite in the last 30 days.')],
  ['invite_rate', trk('Too many invites today. Try again tomorrow.')],
  ['lists_locked', trk('The organizer has locked the lists, so yours stays as you submitted it.')],
])

export const serviceUnreachableText = (): string =>
  tr('Couldn’t reach Quorvel. Check your connection and try again.')

/** Postgres: broken foreign key. The team to remove has a match by now, or the player to pair has been removed. */
const FOREIGN_KEY_VIOLATION = '23503'

/** Why the service refused something, in a text ready to show. */
export function eventRefusal(error: unknown): string {
  if (isUnanswered(error)) return serviceUnreachableText()
  const { hint, code } = (error ?? {}) as { hint?: unknown; code?: unknown }
  if (code === FOREIGN_KEY_VIOLATION) return tr('This has since changed. Check it and try again.')
  const sentence = HINTS.get(hint)
  if (sentence) return tr(sentence)
  if (hint === 'event_admin_cap')
    return trn(EVENT_RUNNER_CAP, 'Up to {n} person can run an event.', 'Up to {n} people can run an event.')
  if (hint === 'invite_cap')
    return tr('{cap} invites are waiting. Take some back first.', { cap: EVENT_INVITE_CAP })
  const message = error === null || error === undefined ? '' : messageOf(error)
  return /row-level security/i.test(message) ? tr('You no longer run this event.') : message
}

const GUEST_REFUSALS = new Map<unknown, string>([
  ['no_code', trk('No guest has that code. Check it with the organizer.')],
  ['claimed', trk('That guest’s games are already on another account.')],
  ['yours', trk('Those games are already on your account.')],
  [
    'in_event',
    trk('You already play in that event with this account, so its guest games can’t be added to it.'),
  ],
  ['too_many', trk('Too many wrong codes. Try again in an hour.')],
])

export const guestClaimRefusal = (code?: unknown): string =>
  tr(GUEST_REFUSALS.get(code) ?? trk('Couldn’t claim the games. Try again.'))

// ---- Running an operation ----

export async function resultOrError<T>(work: () => Promise<T>): Promise<EventServiceResult<T>> {
  try {
    return { data: await work(), error: null }
  } catch (error) {
    const text = error instanceof ShownError ? error.message : eventRefusal(error)
    return { data: null, error: text || 'unknown error' }
  }
}

interface Reply {
  data: unknown
  error: unknown
}

/** Runs a change that selects the rows it touched, and fails with `refusal` if there are none. */
export async function requireChangedRow(request: PromiseLike<Reply>, refusal = STALE_WRITE): Promise<true> {
  const rows = await dataOrThrow<object[] | null>(request)
  if (!rows?.length) throw new ShownError(refusal)
  return true
}

/** The column that an older service says it doesn't have. */
export const missingColumn = (error: unknown): string | undefined =>
  /'([a-z0-9_]+)' column/.exec(messageOf(error))?.[1]

export const isDuplicateKeyError = (error: unknown): boolean => /duplicate key/i.test(messageOf(error))
