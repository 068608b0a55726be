import { backend } from '@/backend/client'
import { readLink } from '@/basics/links'
import { memoize } from '@/basics/memoize'
import { tr } from '@/i18n/tr'
import { webService } from '@/platform/webService'
import type { Roster } from '@/w40k/lists/records'
import { encodeRosterShare, LIST_LINK_BASE } from '@/w40k/lists/shareCode'

// Links to shared lists. A long link contains the list's whole share code. A short one has an id under which the
// backend stores the code.

const LETTERS = 'A-HJ-NP-Z2-9'
export const SHORT_ID_RE = new RegExp(`^[${LETTERS}]{10}$`)
const CODE_PREFIX = 'QVR1'
const ANSWER_MS = 5000

export type ListPointer = { kind: 'code'; code: string } | { kind: 'short'; id: string }

function decoded(text: string): string | undefined {
  try {
    return decodeURIComponent(text)
  } catch {
    return undefined
  }
}

/** Reads the code or link of a list in a pasted or scanned text. */
export function readListPointer(text: string | null | undefined): ListPointer | null {
  const trimmed = (text ?? '').trim()
  if (trimmed.startsWith(CODE_PREFIX)) return { kind: 'code', code: trimmed }
  const { kind, parts: [found = ''] = [] } = readLink(trimmed) ?? {}
  if (kind === 'shortList') {
    const id = found.toUpperCase()
    return SHORT_ID_RE.test(id) ? { kind: 'short', id } : null
  }
  const code = kind === 'list' ? decoded(found) : undefined
  return code?.startsWith(CODE_PREFIX) ? { kind: 'code', code } : null
}

type LinkError = 'offline' | 'dead'

export type ResolvedLink = { code: string } | { error: LinkError }

/** The message for a short link that doesn't lead to a list. */
export const linkProblem = (error: LinkError): string =>
  error === 'offline'
    ? tr('Couldn’t reach Quorvel to open that link. Check your connection and try again.')
    : tr('This link does not open a list. Ask whoever sent it for the link again.')

export interface QrPayload {
  value: string
  /** Whether `value` is a short link, which any camera can open, instead of the share code itself. */
  short: boolean
}

type LinkBackend = Pick<typeof backend, 'rpc'>

/** Error codes of a backend without the procedures for short links. */
const NO_PROCEDURE = ['PGRST202', '42883']
/** An id that no link has. Looking it up shows whether the backend has short links. */
const PROBE_ID = 'AAAAAAAAAA'

const after = (ms: number): Promise<undefined> => new Promise((resolve) => setTimeout(resolve, ms, undefined))

/** Stores share codes at a backend under short ids, and looks them up. None of its functions rejects. */
export function listLinks(client: LinkBackend, timeLimitMs = ANSWER_MS) {
  const ids = new Map<string, string>()
  let offered: Promise<boolean> | undefined

  /** Calls a database procedure at the backend. Returns undefined if no answer comes in time. */
  async function ask(procedure: string, args: Record<string, string>) {
    try {
      return await Promise.race([client.rpc(procedure, args), after(timeLimitMs)])
    } catch {
      return undefined
    }
  }

  /** Whether the backend has short links. If the request fails, the next call asks again. */
  function available(): Promise<boolean> {
    offered ??= ask('list_link', { p_code: PROBE_ID }).then((reply) => {
      const answered = reply && (!reply.error || NO_PROCEDURE.includes(reply.error.code))
      if (!answered) offered = undefined
      return Boolean(answered && !reply.error)
    })
    return offered
  }

  async function create(shareCode: string): Promise<string | null> {
    const known = ids.get(shareCode)
    if (known) return known
    if (!(await available())) return null
    const reply = await ask('create_list_link', { p_share: shareCode })
    const id: unknown = reply?.error ? undefined : reply?.data
    if (typeof id !== 'string' || !SHORT_ID_RE.test(id)) return null
    ids.set(shareCode, id)
    return id
  }

  async function resolve(id: string): Promise<ResolvedLink> {
    const reply = await ask('list_link', { p_code: id })
    if (!reply) return { error: 'offline' }
    if (reply.error) return { error: NO_PROCEDURE.includes(reply.error.code) ? 'dead' : 'offline' }
    const code: unknown = reply.data
    return typeof code === 'string' && code.startsWith(CODE_PREFIX) ? { code } : { error: 'dead' }
  }

  return { available, create, resolve }
}

export const {
  available: linksAvailable,
  create: createShortLink,
  resolve: resolveShortLink,
} = listLinks(backend)

/** Whether links to lists are offered. Without a web service, there is no page that they could open. */
export const ARE_LIST_LINKS_OFFERED = webService !== ''

export const shortLinkUrl = (id: string): string => `${webService}/l/${id}`

/** The share code of a list, created once for each version of it. */
export const shareCodeOf = memoize(encodeRosterShare)

/** The URL of a page that shows the list: a short one if possible. */
export async function shareLinkFor(roster: Roster): Promise<string> {
  const code = shareCodeOf(roster)
  const id = await createShortLink(code)
  return id ? shortLinkUrl(id) : LIST_LINK_BASE + encodeURIComponent(code)
}

/** A list's short link, or its share code if there is no link in time. */
export async function qrPayloadFor(shareCode: string, waitMs = 1500): Promise<QrPayload> {
  const id = ARE_LIST_LINKS_OFFERED ? await Promise.race([createShortLink(shareCode), after(waitMs)]) : null
  return id ? { value: shortLinkUrl(id), short: true } : { value: shareCode, short: false }
}
