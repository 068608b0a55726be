import { backend } from '@/backend/client'
import { webService } from '@/platform/webService'

/** A list's share code travels as it is, in a long link, or parked at the backend under a short id. */

const LETTERS = 'A-HJ-NP-Z2-9'
export const SHORT_ID_RE = new RegExp(`^[${LETTERS}]{10}$`)
const CODE_PREFIX = 'QVR1'
const ANSWER_MS = 5000

export type ListPointer = { kind: 'code'; code: string } | { kind: 'short'; id: string }

const escaped = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

const host = webService.replace(/^https?:\/\//, '')
const HOST_LINK = host ? new RegExp(`(?<!\\w)${escaped(host)}/l/([a-z0-9]{10})(?![a-z0-9])`, 'i') : undefined
const PAGE_LINK = /#\/pretty\?(?:[^#\s]*&)?l=([A-Za-z0-9]{10})(?![A-Za-z0-9])/
const CODE_LINK = /#\/pretty\?(?:[^#\s]*&)?c=([^&\s#]+)/

function decoded(text: string): string | undefined {
  try {
    return decodeURIComponent(text)
  } catch {
    return undefined
  }
}

/** The list that a pasted or scanned text points to. */
export function readListPointer(text: string | null | undefined): ListPointer | null {
  const trimmed = (text ?? '').trim()
  if (trimmed.startsWith(CODE_PREFIX)) return { kind: 'code', code: trimmed }
  const short = HOST_LINK?.exec(trimmed) ?? PAGE_LINK.exec(trimmed)
  if (short) {
    const id = short[1]!.toUpperCase()
    return SHORT_ID_RE.test(id) ? { kind: 'short', id } : null
  }
  const code = decoded(CODE_LINK.exec(trimmed)?.[1] ?? '')
  return code?.startsWith(CODE_PREFIX) ? { kind: 'code', code } : null
}

export type ResolvedLink = { code: string } | { error: 'offline' | 'dead' }

/** The backend has no such procedure, and so no links. */
const NO_PROCEDURE = ['PGRST202', '42883']

/** Asks for the share code behind a short link. Never rejects. */
export async function resolveShortLink(id: string): Promise<ResolvedLink> {
  const tooLate = new Promise<undefined>((resolve) => setTimeout(resolve, ANSWER_MS, undefined))
  try {
    const reply = await Promise.race([backend.rpc('list_link', { p_code: id }), tooLate])
    if (!reply) return { error: 'offline' }
    if (reply.error) return { error: NO_PROCEDURE.includes(reply.error.code) ? 'dead' : 'offline' }
    const code: unknown = reply.data
    return typeof code === 'string' && code.startsWith(CODE_PREFIX) ? { code } : { error: 'dead' }
  } catch {
    return { error: 'offline' }
  }
}
