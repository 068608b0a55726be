import { isCopyKey, sheetKeyOf } from '@/basics/photoKeys'
import { asRecord, asText, finiteNumber } from '@/basics/readers'

/** The largest size of a picture's file. */
export const MOST_PHOTO_BYTES = 8_000_000

/** One of the player's own pictures. */
export interface UnitPhoto {
  /** Identifies what the picture shows; see `basics/photoKeys`. */
  key: string
  /** Name of its file in the photos' folder. */
  file: string
  bytes: number
  /** When the picture was stored or last repositioned. Between devices, the newer version wins. */
  addedAt: number
  /** Name of what the picture belongs to, such as a unit or a list. */
  unitName?: string
  /** In pixels; 0 if unknown. */
  width: number
  height: number
  /** For a banner: which part of the picture shows, from 0 (left or top) to 1. */
  band?: number
  /** Id of the list from which the picture's unit was removed. Undo can bring the unit back. */
  removedFrom?: string
  removedAt?: number
}

export type PhotoIndex = ReadonlyMap<string, UnitPhoto>
/** When the picture of each key was deleted. */
export type Tombstones = ReadonlyMap<string, number>

function parsed(text: string | null): Record<string, unknown> | undefined {
  try {
    return asRecord(JSON.parse(text ?? '{}'))
  } catch {
    return undefined
  }
}

function readPhoto(key: string, value: unknown): UnitPhoto | undefined {
  const entry = asRecord(value)
  // Earlier versions stored the whole address instead of the file name.
  const file = (asText(entry?.file) ?? asText(entry?.uri))?.split('/').pop()
  if (!entry || !file) return undefined
  const { uri: _, ...fields } = entry
  return {
    ...fields,
    key,
    file,
    bytes: finiteNumber(entry.bytes),
    addedAt: finiteNumber(entry.addedAt),
    width: finiteNumber(entry.width),
    height: finiteNumber(entry.height),
  }
}

/** Reads the stored index. Undefined if its text is damaged. */
export function readIndex(text: string | null): Map<string, UnitPhoto> | undefined {
  const entries = parsed(text)
  if (!entries) return undefined
  return new Map(
    Object.entries(entries).flatMap(([key, value]) => {
      const photo = readPhoto(key, value)
      return photo ? [[key, photo] as const] : []
    }),
  )
}

export const readTombstones = (text: string | null): Map<string, number> =>
  new Map(
    Object.entries(parsed(text) ?? {}).filter((entry): entry is [string, number] =>
      Number.isFinite(entry[1]),
    ),
  )

export const serializeMap = (map: ReadonlyMap<string, unknown>): string =>
  JSON.stringify(Object.fromEntries(map))

/** Always a ".jpg", whatever the picture's real format is. */
export const photoFileName = (key: string, time: number): string =>
  `${key.replace(/[^A-Za-z0-9._-]/g, '_')}-${time}.jpg`

/** Finds keys under which a datasheet's picture may be stored, from when the datasheet had another id. */
export type FindOlderKeys = (sheetKey: string) => readonly string[]

/** The picture to show for a key: the unit's own, or else its datasheet's. */
export function resolvePhoto(
  index: PhotoIndex,
  key: string | null | undefined,
  olderKeys: FindOlderKeys,
): UnitPhoto | undefined {
  if (!key || !index.size) return undefined
  const sheet = sheetKeyOf(key)
  const older = olderKeys(sheet)
  const uid = key.slice(sheet.length)
  const copies = isCopyKey(key) ? [key, ...older.map((other) => other + uid)] : []
  for (const candidate of [...copies, sheet, ...older]) {
    const photo = index.get(candidate)
    if (photo) return photo
  }
  return undefined
}
