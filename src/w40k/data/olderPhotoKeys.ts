import { parsePhotoKey, photoKey } from '@/basics/photoKeys'
import { PRESENT_EDITION } from './editionIds'
import { getFactionData, getUnit } from './registry'

const known = new Map<string, readonly string[]>()
const NONE: readonly string[] = []

function idsBefore(factionId: string, unitId: string): string[] {
  const datasheet = getUnit(PRESENT_EDITION, factionId, unitId)
  if (datasheet?.id !== unitId) return []
  const current = new Set(getFactionData(PRESENT_EDITION, factionId)?.units.map(({ id }) => id))
  return [datasheet.codexAlias, ...(datasheet.legacyIds ?? [])].filter(
    (id): id is string => !!id && !current.has(id),
  )
}

/** The keys under which a datasheet's picture was stored while the datasheet had other ids. */
export function olderPhotoKeys(key: string): readonly string[] {
  const found = known.get(key)
  if (found) return found
  const place = parsePhotoKey(key)
  if (!place) return NONE
  try {
    const keys = idsBefore(place.factionId, place.unitId).map((id) => photoKey(place.factionId, id))
    known.set(key, keys)
    return keys
  } catch {
    // The faction's records haven't been fetched yet.
    return NONE
  }
}
