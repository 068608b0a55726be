import { tr, trk } from '@/i18n/tr'

/** A refusal in the backend's own words. */
export interface BackendError {
  message: string
  code?: string | null
}

export const messageOf = (error: unknown): string =>
  (error as Partial<Error> | null)?.message || String(error)

/** An error whose message is shown to the user as it is. */
export class ShownError extends Error {}

/** Thrown if a data pack's request gets no answer in time, or its download stalls. */
export class TimedOut extends Error {
  constructor(kind: 'request' | 'download') {
    super(`${kind} timed out`)
    this.name = 'TimedOut'
  }
}

/**
 * Names of errors that mean there was no answer; the last one occurs when a script of the app itself can't be loaded.
 */
const TRANSPORT_FAILURES = ['AuthRetryableFetchError', 'FunctionsFetchError', 'AsyncRequireError']
/**
 * Messages of network failures, which every browser and the phone word differently. If a status in brackets follows,
 * the server has answered.
 */
const NETWORK_WORDING =
  /failed to fetch|fetch failed(?! \()|load failed|networkerror|network request failed|network error|error in input stream|exceeds response body|timed? ?out/i
/** The phone system's own messages for failed downloads. */
const SYSTEM_WORDING =
  /failed to connect|unable to resolve host|connection (abort|reset)|socket closed|unexpected end of stream/i

const field = (error: unknown, name: 'name' | 'message' | 'code'): unknown =>
  error && typeof error === 'object' ? (error as Record<string, unknown>)[name] : undefined

/** Whether a request never reached the server or got no answer. */
export function isNetworkFailure(error: unknown): boolean {
  if (error === null || error === undefined) return false
  if (TRANSPORT_FAILURES.includes(field(error, 'name') as string)) return true
  const message = field(error, 'message')
  const text = typeof message === 'string' ? message : String(error)
  return NETWORK_WORDING.test(text) || SYSTEM_WORDING.test(text)
}

/** Whether there was no answer, or the app itself gave up waiting for it: to the player, both are the same. */
export const isUnanswered = (error: unknown): boolean =>
  isNetworkFailure(error) || `${field(error, 'name')} ${messageOf(error)}`.includes('AbortError')

/** Whether a refusal says that the backend has no such table, column or procedure. */
export const isBackendMissing = (text: string | null | undefined): boolean =>
  /could not find the table|does not exist|schema cache/i.test(text ?? '')

/** Advice for the player on each refusal, by the backend's error code. */
const REFUSALS = new Map([
  [
    'invalid_credentials',
    trk('This email and password don’t match. Check both, or have a code emailed to you instead.'),
  ],
  [
    'otp_expired',
    trk(
      'That code isn’t right, or it has expired. Use the code from the newest email, or have it sent again.',
    ),
  ],
  [
    'email_not_confirmed',
    trk('This email isn’t confirmed yet. Create the account again, and we’ll send you a new code.'),
  ],
  ['same_password', trk('That’s your password already. Choose a new one.')],
  ['over_request_rate_limit', trk('Too many tries. Wait 15 minutes, then try again.')],
  ['over_email_send_rate_limit', trk('Too many codes sent. Wait a few minutes, then ask for a new one.')],
  [
    'over_daily_codes',
    trk('Too many codes requested from this network today. Use another network, or try again tomorrow.'),
  ],
  ['email_not_sent', trk('The code couldn’t be emailed. Check the address, or try again later.')],
  // The database's codes for a duplicate and an invalid value. In a profile, they mean the username.
  ['23505', trk('This username is taken.')],
  ['23514', trk('A username has 3 to 24 letters, digits or underscores.')],
])

/** The message for the user about a failed account operation; undefined if it succeeded. */
export function accountProblem(error: unknown): string | undefined {
  if (!error) return undefined
  if (isUnanswered(error)) return tr('Couldn’t reach Quorvel. Check your connection and try again.')
  const refusal = REFUSALS.get(field(error, 'code') as string)
  if (refusal) return tr(refusal)
  const message = field(error, 'message')
  return typeof message === 'string' ? message : undefined
}

export function downloadProblem(error: unknown, fallback: string): string {
  if (error instanceof ShownError) return error.message
  if (isNetworkFailure(error))
    return tr('Couldn’t download the datasheets. Check your connection and try again.')
  return fallback
}
