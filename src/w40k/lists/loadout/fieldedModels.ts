import type { CompModel, Composition, WeaponOption } from '@/w40k/data/records'
import type { PickMap, UnitComp } from '../records'
import { modelAlloc } from './composition'
import { unitLoadout } from './defaults'
import { optKey } from './nameKeys'

export type Comp = Composition | null | undefined
export type Saved = UnitComp | null | undefined

export interface Fielded {
  model: CompModel
  n: number
  picks: Readonly<PickMap>
}

/** The model types that the unit fields, with what they picked. */
export function fieldedModels(composition: Comp, size: number, saved: Saved): Fielded[] {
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

export const pickedOptions = (model: CompModel, picks: Readonly<PickMap>): Picked[] =>
  model.weaponGroups.flatMap((group) =>
    group.options.flatMap((option) => {
      const n = picks[optKey(option)] ?? 0
      return n > 0 ? [{ option, n }] : []
    }),
  )
