import { timeoutError } from '@/backend/boundedFetch'
import { messageOf } from '@/backend/errors'

/** URL of the service that loads armies into the virtual tabletop. If it isn't set, the app offers no codes for it. */
const service = process.env.EXPO_PUBLIC_YELLOWSCRIBE ?? ''
export const YELLOWSCRIBE_HOST = service.replace(/^https?:\/\//, '')
const CODE_ENDPOINT = `${service}/makeArmyAndReturnCode`
export const YELLOWSCRIBE_CODE_TTL_MINUTES = 10
const ANSWER_MS = 30_000

export type YellowscribeReply = { code: string } | { error: string }

export const yellowscribeCodeUrl = (endpoint: string, fileName: string): string =>
  `${endpoint}?filename=${encodeURIComponent(fileName)}&modules=MatchedPlay`

function fieldsOf(body: string): { code?: unknown; err?: unknown } {
  try {
    return JSON.parse(body) ?? {}
  } catch {
    return {}
  }
}

export function parseYellowscribeReply(status: number | undefined, body: string): YellowscribeReply {
  const { code, err } = fieldsOf(body)
  if (status === 200 && typeof code === 'string' && /^[0-9a-f]{4,32}$/i.test(code)) return { code }
  const told =
    typeof err === 'string'
      ? err
          .replace(/<[^>]*>/g, ' ')
          .replace(/\s+/g, ' ')
          .trim()
      : ''
  if (told) return { error: told }
  if (!status) return { error: 'Yellowscribe did not answer.' }
  return {
    error: status === 200 ? 'Yellowscribe sent no code back.' : `Yellowscribe answered ${status}.`,
  }
}

/** Uploads a roster file and returns the short code for it. Never rejects. */
export async function requestYellowscribeCode(
  document: string,
  fileName: string,
  endpoint = CODE_ENDPOINT,
  send: typeof fetch = fetch,
): Promise<YellowscribeReply> {
  const late = new AbortController()
  const timer = setTimeout(() => late.abort(), ANSWER_MS)
  try {
    const reply = await send(yellowscribeCodeUrl(endpoint, fileName), {
      method: 'POST',
      headers: { 'content-type': 'application/xml' },
      body: document,
      signal: late.signal,
    })
    return parseYellowscribeReply(reply.status, await reply.text())
  } catch (error) {
    return { error: messageOf(late.signal.aborted ? timeoutError(ANSWER_MS) : error) }
  } finally {
    clearTimeout(timer)
  }
}
