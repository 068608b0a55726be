import { asRecord } from '@/basics/readers'
import { webService } from '@/platform/webService'
import type { Club } from './records'

// Handles and join codes: how they are written, made, printed as links and read back.

const DAY_MS = 86_400_000
export const CLUB_HANDLE_COOLDOWN_DAYS = 30

export const normalizeHandle = (text: string): string => text.trim().replace(/^@/, '').toLowerCase()

/** Whether a handle is valid. Expects a normalised one. */
export const isValidHandle = (handle: string): boolean => /^[a-z0-9_]{3,24}$/.test(handle)

/** When the handle can be changed again; undefined if it can be changed now. */
export function nextHandleChange(
  { handleChangedAt }: Pick<Club, 'handleChangedAt'>,
  now = new Date(),
): Date | undefined {
  const next = Date.parse(handleChangedAt ?? '') + CLUB_HANDLE_COOLDOWN_DAYS * DAY_MS
  return next > now.getTime() ? new Date(next) : undefined
}

/**
 * Whether a typed handle can be saved. `free` is the result of the availability check; saving is allowed even without
 * one.
 */
export function handleSaveAllowed(
  typed: string,
  club: Pick<Club, 'handle' | 'handleChangedAt'>,
  free: boolean | null | undefined,
  now = new Date(),
): boolean {
  const handle = normalizeHandle(typed)
  return isValidHandle(handle) && handle !== club.handle && free !== false && !nextHandleChange(club, now)
}

// ---- Join codes ----

/** Letters and digits of join codes, without those that are easily confused. */
const CODE_SIGNS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
const CODE_LENGTH = 6

export const genClubCode = (length = CODE_LENGTH): string =>
  Array.from({ length }, () => CODE_SIGNS[Math.floor(Math.random() * CODE_SIGNS.length)]).join('')

export const normalizeCode = (text: string): string => text.toUpperCase().replace(/[^A-Z0-9]/g, '')

// ---- Links ----

const SITE = `${webService}/builder/#`

export const clubJoinUrl = (code: string): string => `${SITE}/community/join/${normalizeCode(code)}`
export const clubUrl = (handle: string): string => `${SITE}/community/clubs/${normalizeHandle(handle)}`
export const profileUrl = (handle: string): string => `${SITE}/u/${normalizeHandle(handle)}`

export type ScannedCommunityLink =
  { kind: 'club'; code: string } | { kind: 'clubHandle'; handle: string } | { kind: 'player'; handle: string }

function clubCode(value: unknown): ScannedCommunityLink | undefined {
  const code = typeof value === 'string' ? normalizeCode(value) : ''
  return code.length === CODE_LENGTH ? { kind: 'club', code } : undefined
}

function player(value: unknown): ScannedCommunityLink | undefined {
  const handle = typeof value === 'string' ? normalizeHandle(value) : ''
  return isValidHandle(handle) ? { kind: 'player', handle } : undefined
}

function readObject(text: string): ScannedCommunityLink | undefined {
  try {
    const fields = asRecord(JSON.parse(text)) ?? {}
    return clubCode(fields.code) ?? clubCode(fields.club) ?? player(fields.handle ?? fields.player)
  } catch {
    return undefined
  }
}

/** A join link on any host. */
const JOIN_LINK = /community\/join\/([a-z0-9]{6})(?:[/?#]|$)/i
const CLUB_LINK = /community\/clubs\/([a-z0-9_]{3,24})(?:[/?#]|$)/i
const PLAYER_LINK = /(?:^|[/#])u\/@?([a-z0-9_]{3,24})(?:[/?#]|$)/i

/** What a scanned or typed text names: a club by code or handle, or a player. */
export function parseCommunityScan(value: unknown): ScannedCommunityLink | undefined {
  const text = String(value ?? '').trim()
  if (text.startsWith('{')) return readObject(text)
  const join = JOIN_LINK.exec(text)
  if (join) return clubCode(join[1])
  const club = CLUB_LINK.exec(text)
  if (club) return { kind: 'clubHandle', handle: normalizeHandle(club[1]!) }
  const link = PLAYER_LINK.exec(text)
  if (link) return player(link[1])
  if (text.startsWith('@')) return player(text)
  return /^[a-z0-9\s-]+$/i.test(text) ? clubCode(text) : undefined
}
