import { isNetworkFailure, isUnanswered, messageOf, ShownError } from '@/backend/errors'
import { dataOrThrow, recordOf } from '@/backend/rows'
import { formatDateLocal, tr } from '@/i18n/tr'
import { CLUB_ADMIN_CAP, CLUB_INVITE_CAP, CLUB_INVITE_COOLDOWN_DAYS } from '../permissions'

export { dataOrThrow, isId, recordOf, recordsOf } from '@/backend/rows'

/** Result of every operation of the community: its data, or an error text ready to show. Operations never throw. */
export type CommunityResult<T> = { data: T; error: null } | { data: null; error: string }

/** The result of looking up one thing; `missing` if the service has answered that it doesn't exist. */
export type LookupResult<T> = CommunityResult<T> & { missing?: true }

interface Reply {
  data: unknown
  error: unknown
}

const RETRY_MS = 900

/** Sends a write again if the connection failed the first time. */
export async function retried(request: () => PromiseLike<Reply>): Promise<Reply> {
  const reply = await request()
  if (!reply.error || !isNetworkFailure(reply.error)) return reply
  await new Promise((resolve) => setTimeout(resolve, RETRY_MS))
  return request()
}

// ---- Refusals ----

const LONG_DATE = { day: 'numeric', month: 'long', year: 'numeric' } as const

export const handleDateLabel = (date: Date): string =>
  formatDateLocal(date, LONG_DATE) ?? date.toLocaleDateString('en-GB', LONG_DATE)

const notAllowed = () => tr('Not allowed. Someone may have changed the club: reload it and try again.')
const ownerOnly = () => tr('Only the club’s owner can do that.')

function cooldown(message: string): string {
  const day = /\d{4}-\d{2}-\d{2}/.exec(message)?.[0]
  return day
    ? tr('The handle can change again on {date}.', { date: handleDateLabel(new Date(`${day}T12:00:00Z`)) })
    : notAllowed()
}

/** Error texts, by the hint that the service sends with a refusal. */
const REFUSALS = new Map<unknown, (handle: string, message: string) => string>([
  [
    'club_admin_cap',
    () =>
      tr(
        'A club is run by {cap} people at most, its owner included. Make an admin a member first to free a place.',
        { cap: CLUB_ADMIN_CAP },
      ),
  ],
  ['owner_only', ownerOnly],
  ['handle_taken', () => tr('That handle is taken.')],
  ['handle_shape', () => tr('A handle is 3 to 24 letters, digits or underscores.')],
  ['handle_cooldown', (_, message) => cooldown(message)],
  ['venue_kept', () => tr('Another club keeps this venue.')],
  ['venue_creator', () => tr('Whoever added this venue can claim it for a club they run.')],
  ['request_length', () => tr('Say what should change, in a few words.')],
  ['request_gone', () => tr('That suggestion was already answered or taken back.')],
  ['hand_to_admin', notAllowed],
  ['home_public', notAllowed],
  ['venue_not_kept', notAllowed],
  [
    'no_player',
    (handle) => (handle ? tr('No player goes by @{handle}.', { handle }) : tr('No player with that handle.')),
  ],
  ['that_is_you', () => tr('That’s you.')],
  ['invite_blocked', (handle) => tr('@{handle} can’t be invited.', { handle })],
  ['already_member', (handle) => tr('@{handle} is already a member.', { handle })],
  ['asked_already', (handle) => tr('@{handle} asked to join. Let them in from Waiting to Join.', { handle })],
  [
    'invite_declined',
    (handle) =>
      tr('@{handle} said no to an invite in the last {days} days.', {
        handle,
        days: CLUB_INVITE_COOLDOWN_DAYS,
      }),
  ],
  [
    'request_declined',
    (handle) =>
      tr('@{handle} said no to a request in the last {days} days.', {
        handle,
        days: CLUB_INVITE_COOLDOWN_DAYS,
      }),
  ],
  ['invite_cap', () => tr('{cap} invites are waiting. Take some back first.', { cap: CLUB_INVITE_CAP })],
  ['invite_rate', () => tr('Too many invites today. Try again tomorrow.')],
  ['invite_gone', () => tr('That invite was already answered or taken back.')],
  ['asking_gone', () => tr('That request was already answered or taken back.')],
  ['no_club', () => tr('No club has that code.')],
  ['invite_only', () => tr('This club adds its members itself. Ask an admin to add you.')],
  [
    'not_a_member',
    () => tr('You’re no longer in that club. Pick another, or share with friends or everyone.'),
  ],
  ['bad_card', () => tr('Could not share.')],
  ['card_too_large', () => tr('Could not share.')],
])

export interface RefusalContext {
  /** Whether only the club's owner may do what was refused. */
  ownerOnly?: boolean
  /** Handle of the player to befriend or invite, which the error text names. */
  handle?: string
}

const NO_RIGHT = '42501'
/** Codes of Postgres errors for values that a table refuses, such as a text that is too long or an unknown kind. */
const BAD_VALUE = /^2[23]/

/** A text for an error, ready to show. */
export function errorTextOf(error: unknown, context: RefusalContext = {}): string {
  if (error instanceof ShownError) return error.message
  if (isUnanswered(error)) return tr('Couldn’t reach Quorvel. Check your connection and try again.')
  if (error === null || error === undefined) return 'unknown error'
  const { hint, code } = error as { hint?: unknown; code?: unknown }
  const message = messageOf(error)
  const refusal = REFUSALS.get(hint)
  if (refusal) return refusal(context.handle ?? '', message)
  if (code === NO_RIGHT) return context.ownerOnly ? ownerOnly() : notAllowed()
  return typeof code === 'string' && BAD_VALUE.test(code) ? tr('Could not save.') : message
}

export async function resultOrError<T>(
  work: () => Promise<T>,
  context?: RefusalContext,
): Promise<CommunityResult<T>> {
  try {
    return { data: await work(), error: null }
  } catch (error) {
    return { data: null, error: errorTextOf(error, context) }
  }
}

/** Looks up one thing; `none` is the error text if it doesn't exist. */
export async function findOne<T>(work: () => Promise<T | undefined>, none: string): Promise<LookupResult<T>> {
  const { data, error } = await resultOrError(work)
  if (error !== null) return { data: null, error }
  return data ? { data, error } : { data: null, error: none, missing: true }
}

/** Makes the operation fail with this text. */
export const throwRefusal = (text = notAllowed()): never => {
  throw new ShownError(text)
}

/** Runs a change, and fails if it affects no row: then it was refused, or the row is gone. */
export async function requireChangedRow(request: PromiseLike<Reply>, refusal?: string): Promise<true> {
  const rows = await dataOrThrow<object[] | null>(request)
  return rows?.length ? true : throwRefusal(refusal)
}

/** Runs a change and returns the changed row. If the answer has no row, the change was refused. */
export async function changedRow<T>(request: PromiseLike<Reply>, refusal?: string): Promise<T> {
  const { data, error } = await request
  if ((error as { code?: unknown } | null)?.code === 'PGRST116') throwRefusal(refusal)
  if (error) throw error
  return recordOf<T>(data as object)
}

export const isDuplicateKeyError = (error: unknown): boolean => /duplicate/i.test(messageOf(error))
