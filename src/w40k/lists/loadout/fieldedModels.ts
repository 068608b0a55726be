/*
 * Joins a unit's composition with its saved loadout: first the model types with a count above
 * zero, then, for one such type, the weapon options with a pick count above zero. Both steps keep
 * the composition's order.
 */
import type { CompModel, Composition, WeaponOption } from '@/w40k/data/records'
import type { PickMap, UnitComp } from '../records'
import { modelAlloc } from './composition'
import { unitLoadout } from './defaults'
import { optKey } from './nameKeys'

export type MaybeComposition = Composition | null | undefined
export type SavedLoadout = UnitComp | null | undefined

export interface FieldedModelType {
  model: CompModel
  n: number
  picks: Readonly<PickMap>
}

/** The model types that the unit fields, with what they picked. */
export function fieldedModels(
  composition: MaybeComposition,
  size: number,
  saved: SavedLoadout,
): FieldedModelType[] {
  if (!composition) return []
  const comp = unitLoadout(composition, size, saved)
  return composition.models.flatMap((model) => {
    const n = comp.counts[model.name] ?? 0
    return n > 0 ? [{ model, n, picks: modelAlloc(model, comp) }] : []
  })
}

interface Picked {
  option: WeaponOption
  n: number
}

/**
 * Goes over the model's options rather than the picks, so a pick whose key matches no option is
 * ignored.
 */
export const pickedOptions = (model: CompModel, picks: Readonly<PickMap>): Picked[] =>
  model.weaponGroups.flatMap((group) =>
    group.options.flatMap((option) => {
      const n = picks[optKey(option)] ?? 0
      return n > 0 ? [{ option, n }] : []
    }),
  )
