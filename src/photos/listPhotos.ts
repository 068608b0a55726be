import { copyPhotoKey, sheetKeyOf } from '@/basics/photoKeys'

// Which pictures belong to the units of an army list, in any game.

export interface PhotoUnit {
  uid: string
  unitId: string
  alliedFactionId?: string
}

export interface PhotoArmyList {
  id: string
  factionId: string
  units: readonly PhotoUnit[]
}

/** Changes to lists. After some of them, pictures have to be copied, moved or deleted. */
export type ListChange =
  | { type: 'created' | 'imported' | 'deleted'; roster: PhotoArmyList }
  | { type: 'duplicated' | 'set-apart'; from: PhotoArmyList; to: PhotoArmyList }
  | { type: 'unit-removed'; roster: PhotoArmyList; unit: PhotoUnit }
  | { type: 'unit-rebuilt'; roster: PhotoArmyList; from: PhotoUnit; to: PhotoUnit }

const factionOf = (list: PhotoArmyList, unit: PhotoUnit): string => unit.alliedFactionId ?? list.factionId

/** Key for the picture of this one copy of a unit. */
export const copyKeyFor = (list: PhotoArmyList, unit: PhotoUnit): string =>
  copyPhotoKey(factionOf(list, unit), unit.unitId, unit.uid)

/**
 * All keys under which the units of these lists can have pictures. An army mustered from a Crusade force has the same
 * keys as the force.
 */
export const photoKeysOf = (lists: readonly PhotoArmyList[]): Set<string> =>
  new Set(
    lists.flatMap((list) =>
      list.units.flatMap((unit) => {
        const key = copyKeyFor(list, unit)
        return [key, sheetKeyOf(key)]
      }),
    ),
  )

/** How many units of the list have the same datasheet, this one included. */
export function copiesInList(
  list: PhotoArmyList | null | undefined,
  unit: PhotoUnit | null | undefined,
): number {
  if (!list || !unit) return 1
  const isCopy = (other: PhotoUnit) =>
    other.unitId === unit.unitId && factionOf(list, other) === factionOf(list, unit)
  return list.units.filter(isCopy).length
}

type Has = (key: string) => boolean

/** Keys of the pictures that belong to a single copy of a unit, and have to be copied when its list is duplicated. */
export function carriedCopyPhotos(
  from: PhotoArmyList,
  to: PhotoArmyList,
  has: Has,
): { from: string; to: string }[] {
  return from.units.flatMap((unit, at) => {
    const twin = to.units[at]
    const isSame = twin?.unitId === unit.unitId && factionOf(to, twin) === factionOf(from, unit)
    const key = copyKeyFor(from, unit)
    return isSame && has(key) ? [{ from: key, to: copyKeyFor(to, twin) }] : []
  })
}
