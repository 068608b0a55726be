import { CODE_ALPHABET, secretCode } from '@/basics/codes'
import { readLink } from '@/basics/links'
import { asRecord } from '@/basics/readers'
import { webService } from '@/platform/webService'

const CODE_LENGTH = 6
export const PRIVATE_CODE_LENGTH = 8

export const genEventCode = (length = CODE_LENGTH): string => secretCode(length)

// ---- Links and QR codes ----

const EVENTS = `${webService}/builder/#/events`

export const EVENT_CREATE_URL = `${EVENTS}/new`
export const eventJoinUrl = (code: string): string => `${EVENTS}/${code}`

const APP = 'quorvel'

/** The text in an event's QR code. */
export const encodeEventJoin = (code: string): string => JSON.stringify({ app: APP, event: code })

function readPayload(text: string): string | undefined {
  try {
    const { app, event } = asRecord(JSON.parse(text)) ?? {}
    return app === APP && typeof event === 'string' ? event : undefined
  } catch {
    return undefined
  }
}

/** The event's code in a scanned text. Ignores a bare code, since it may belong to a battle room. */
export function parseEventScan(scanned: string): string | null {
  const text = scanned.trim()
  const link = readLink(text)
  const code = link?.kind === 'event' ? link.parts[0] : readPayload(text)
  return code?.toUpperCase() || null
}

/** The event's code in a typed text. */
export function parseEventCode(typed: string): string | null {
  const text = typed.trim()
  return parseEventScan(text) ?? (/^[a-z0-9]{4,10}$/i.test(text) ? text.toUpperCase() : null)
}

// ---- Rooms ----

/** Code of the battle room for a pairing or a team match: the FNV-1a hash of its id, written in the code alphabet. */
export function pairingRoomCode(id: string): string {
  let hash = 2166136261
  for (let at = 0; at < id.length; at++) hash = Math.imul(hash ^ id.charCodeAt(at), 16777619) >>> 0
  let code = ''
  while (code.length < CODE_LENGTH) {
    code += CODE_ALPHABET[hash % CODE_ALPHABET.length]
    hash = ((hash >>> 5) ^ (hash << 5)) >>> 0
  }
  return code
}

// ---- Guests ----

export const GUEST_CODE_LENGTH = 6

/** Guest codes are letters only. */
export const normalizeGuestCode = (typed: string): string => typed.replace(/[^a-z]/gi, '').toUpperCase()
