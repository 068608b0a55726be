import { exhaustiveRecord } from '@/basics/fields'
import { parsePhotoKey } from '@/basics/photoKeys'
import { asRecord, type UnknownRecord } from '@/basics/readers'
import { MOST_PHOTO_BYTES } from '../records'

// The messages that a player's devices exchange about their pictures, and the checks on incoming ones.

export const PIECE_BYTES = 131_072
/** The most pictures, and the most deletions, in one message. */
export const HELLO_PAGE_SIZE = 300
export const MAX_PHOTOS_PER_REQUEST = 100

const LONGEST_KEY = 200
const LONGEST_NAME = 200
const LATEST = 1e14
const MOST_PIECES = 100_000
const MOST_PIXELS = 100_000

export interface HelloMessage {
  t: 'hello'
  from: string
  label: string
  /** Asks every other device for a hello in return. */
  reply?: boolean
  photos: (readonly [key: string, at: number, bytes: number, w: number, h: number, name?: string])[]
  gone: (readonly [key: string, at: number])[]
}

export interface WantedPhoto {
  k: string
  at: number
  /** Indexes of the requested pieces of the picture. Without this field, the whole picture is requested. */
  parts?: number[]
}

export interface WantMessage {
  t: 'want'
  from: string
  to: string
  items: WantedPhoto[]
}

/** Header of a message that carries a piece of a picture. The bytes follow it. */
export interface PartMessage {
  t: 'part'
  from: string
  to: string
  k: string
  at: number
  /** Index of this piece, out of `n` pieces. */
  i: number
  n: number
  /** Bytes of the whole picture. */
  size: number
  sha: string
  w: number
  h: number
  name?: string
  band?: number
}

/** Rejects keys such as "__proto__:x", since every object has a `__proto__`. */
const isKey = (value: unknown): value is string =>
  typeof value === 'string' &&
  value.length <= LONGEST_KEY &&
  /^[a-z0-9]/i.test(value) &&
  parsePhotoKey(value) !== null

const isTime = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 && value < LATEST

const isWhole = (value: unknown, from: number, to: number): value is number =>
  Number.isInteger(value) && (value as number) >= from && (value as number) <= to

const nameOf = (value: unknown): string | undefined =>
  typeof value === 'string' && value && value.length <= LONGEST_NAME ? value : undefined

const listOf = (value: unknown, most: number): unknown[] => (Array.isArray(value) ? value.slice(0, most) : [])

/** The versions that another device announces, by their keys. */
function versionsOf(value: unknown, check: (entry: unknown[]) => boolean): Map<string, number> {
  const versions = new Map<string, number>()
  for (const entry of listOf(value, HELLO_PAGE_SIZE)) {
    if (!Array.isArray(entry) || !isKey(entry[0]) || !isTime(entry[1]) || !check(entry)) continue
    versions.set(entry[0], entry[1])
  }
  return versions
}

export const readPhotoVersions = ({ photos }: UnknownRecord): Map<string, number> =>
  versionsOf(photos, (entry) => isWhole(entry[2], 0, MOST_PHOTO_BYTES))

export const readDeletions = ({ gone }: UnknownRecord): Map<string, number> => versionsOf(gone, () => true)

export const readWantedPhotos = ({ items }: UnknownRecord): WantedPhoto[] =>
  listOf(items, MAX_PHOTOS_PER_REQUEST).flatMap((item) => {
    const { k, at, parts } = asRecord(item) ?? {}
    if (!isKey(k) || !isTime(at)) return []
    const pieces = listOf(parts, MOST_PIECES).filter((piece) => isWhole(piece, 0, MOST_PIECES)) as number[]
    return pieces.length ? { k, at, parts: pieces } : { k, at }
  })

export function readPieceHeader(header: UnknownRecord): Omit<PartMessage, 't' | 'to'> | undefined {
  const { from, k, at, i, n, size, sha, w, h, name, band } = header
  if (typeof from !== 'string' || !isKey(k) || !isTime(at) || typeof sha !== 'string') return undefined
  // Each piece has at least one byte, so there can't be more pieces than bytes.
  if (!isWhole(size, 1, MOST_PHOTO_BYTES) || !isWhole(n, 1, Math.min(size, MOST_PIECES))) return undefined
  if (!isWhole(i, 0, n - 1)) return undefined
  return exhaustiveRecord<Omit<PartMessage, 't' | 'to'>>({
    from,
    k,
    at,
    i,
    n,
    size,
    sha,
    w: isWhole(w, 0, MOST_PIXELS) ? w : 0,
    h: isWhole(h, 0, MOST_PIXELS) ? h : 0,
    name: nameOf(name),
    band: typeof band === 'number' && Number.isFinite(band) ? band : undefined,
  })
}
