import type { Composition, Datasheet } from '@/w40k/data/records'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import { wargearCost } from '@/w40k/lists/loadout/kitCost'
import type { UnitComp } from '@/w40k/lists/records'
import type { ParsedUnit, WeaponToken } from '../parsedArmy'
import { wordings } from './carried'
import { type Fit, fitLoadout } from './fitLoadout'
import { listedGear } from './listedGear'

export interface BuiltLoadout {
  comp: UnitComp
  wargearPoints: number
  /** 0 when the loadout carries exactly what is listed. */
  distance: number
}

/** The loadout that a unit's listed wargear describes; the usual one for a unit without wargear. */
export function buildLoadout(
  datasheet: Datasheet,
  unit: Pick<ParsedUnit, 'weapons'>,
  size: number,
  composition: Composition | null | undefined = datasheet.composition,
): BuiltLoadout | undefined {
  if (!composition) return undefined
  const fit = describedLoadout(composition, size, unit.weapons ?? [])
  return { ...fit, wargearPoints: wargearCost(composition, fit.comp, datasheet.wargear) }
}

function describedLoadout(composition: Composition, size: number, tokens: readonly WeaponToken[]): Fit {
  const { byOption, byWeapon } = wordings(composition)
  const isKnown = (key: string) => byOption.keys.has(key) || byWeapon.keys.has(key)
  const listed = new Map([...listedGear(tokens, isKnown)].filter(([key]) => isKnown(key)))
  if (!listed.size) return { comp: defaultComp(composition, size), distance: 0 }
  const first = fitLoadout(composition, size, listed, byOption)
  if (!first.distance) return first
  const second = fitLoadout(composition, size, listed, byWeapon)
  return second.distance < first.distance ? second : first
}
