import type { CompModel, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import { type EditedUnit, setWeaponCount } from '@/w40k/lists/loadout/edit'
import { effOptMax, groupCap, groupPicks, isPickOne } from '@/w40k/lists/loadout/groups'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import { optionRequirementMet } from '@/w40k/lists/loadout/requirements'
import { optionSwapRoom } from '@/w40k/lists/loadout/sharedCaps'
import type { UnitComp } from '@/w40k/lists/records'
import type { OptionState } from './modelPicks'

/** What `models` models of one type may carry in a slot that they choose together. */

interface TypeOptionState extends OptionState {
  /** All models may take it at once. */
  forAll: boolean
}

export function typeEditor(unit: EditedUnit, model: CompModel, group: WeaponGroup, models: number) {
  const { size, comp } = unit
  const picks = comp.weapons[model.name] ?? {}
  const one = isPickOne(group)
  const multi = group.kind === 'multi'
  const perModel = multi ? (group.max ?? group.options.length) : 1
  const several = group.options.filter(({ optMax = perModel }) => optMax > 1).length > 1
  const left = groupCap(group, models) - groupPicks(group, picks)

  const placeOf = (option: WeaponOption) => ({ model: model.name, group, key: optKey(option) })
  const roomFor = (option: WeaponOption) => optionSwapRoom(unit, placeOf(option))
  const met = (option: WeaponOption) => optionRequirementMet(model, picks, option)

  /** The most of the models that may carry the option. */
  function ceilingOf(option: WeaponOption): number {
    if (!met(option)) return 0
    const { unitMax = Number.POSITIVE_INFINITY, optMax } = option
    if (one) return Math.min(effOptMax(option, size) ?? models, models, roomFor(option), unitMax)
    const own = optMax === undefined ? groupCap(group, models) : optMax * models
    return Math.min(own, (picks[optKey(option)] ?? 0) + left, roomFor(option), unitMax)
  }

  function stateOf(option: WeaponOption): TypeOptionState {
    const n = picks[optKey(option)] ?? 0
    const counted = multi && several && (option.optMax ?? perModel) > 1
    const full = multi && groupPicks(group, picks) >= perModel
    const ceiling = ceilingOf(option)
    // The printed choice of a slot that must be filled is given up by taking another.
    const printed = one && option === group.options[0] && effOptMax(option, size) === undefined
    return {
      n,
      steps: models > 1 || counted,
      min: printed ? n : 0,
      max: Math.max(n, ceiling),
      blocked: n === 0 && (full || roomFor(option) <= 0 || !met(option)),
      kept: false,
      forAll: one && !group.battlegear && models >= 3 && n < models && ceiling >= models,
    }
  }

  return {
    /** Models that have nothing in the slot, where each should. */
    unassigned: one && !group.battlegear && models > 1 ? Math.max(0, left) : 0,
    stateOf,
    set: (option: WeaponOption, n: number): UnitComp => setWeaponCount(unit, placeOf(option), n),
  }
}
