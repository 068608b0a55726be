import type { Composition, Datasheet } from '@/w40k/data/records'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import { wargearCost } from '@/w40k/lists/loadout/kitCost'
import type { UnitComp } from '@/w40k/lists/records'
import type { ParsedUnit, WeaponToken } from '../parsedArmy'
import { wordings } from './carried'
import { type Fit, fitLoadout } from './fitLoadout'
import { listedGear } from './listedGear'
import { shownModels } from './shownModels'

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
  const { byOption, byWeapon, gear } = wordings(composition)
  const listed = listedGear(tokens, gear)
  if (!listed.size) return { comp: defaultComp(composition, size), distance: 0 }
  const usual = defaultComp(composition, size)
  const shown = shownModels(composition, tokens)
  const guesses = [...(shown ? [{ ...usual, counts: { ...usual.counts, ...shown } }] : []), usual]
  let best: Fit | undefined
  for (const guess of guesses) {
    for (const wording of [byOption, byWeapon]) {
      const fit = fitLoadout(composition, size, listed, wording, guess)
      if (!fit.distance) return fit
      if (!best || fit.distance < best.distance) best = fit
    }
  }
  return best ?? { comp: usual, distance: 0 }
}
