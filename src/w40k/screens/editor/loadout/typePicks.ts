import type { CompModel, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import { type EditedUnit, setWeaponCount } from '@/w40k/lists/loadout/edit'
import { countPicks, effOptMax, groupCap, isPickOne, isSwapPool } from '@/w40k/lists/loadout/groups'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import { dropUnmetRequirements, optionRequirementMet } from '@/w40k/lists/loadout/requirements'
import { optionSwapRoom } from '@/w40k/lists/loadout/sharedCaps'
import type { PickMap, UnitComp } from '@/w40k/lists/records'
import type { OptionState } from './modelPicks'
import { swapPoolMove, swapPoolRange } from './swapPools'

// What the models of one type can carry in a slot that is chosen for all of them together.

interface TypeOptionState extends OptionState {
  /** Whether all models can take the option at once. */
  forAll: boolean
}

export function modelTypeLoadoutEditor(
  unit: EditedUnit,
  model: CompModel,
  group: WeaponGroup,
  models: number,
) {
  const { size, comp } = unit
  const picks = comp.weapons[model.name] ?? {}
  const one = isPickOne(group)
  const multi = group.kind === 'multi'
  const perModel = multi ? (group.max ?? group.options.length) : 1
  const several = group.options.filter(({ optMax = perModel }) => optMax > 1).length > 1
  const capacity = groupCap(group, models)
  const left = capacity - countPicks(group, picks)
  const pool = isSwapPool(group) ? { ...group, max: capacity } : undefined

  const placeOf = (option: WeaponOption) => ({ model: model.name, group, key: optKey(option) })
  const roomFor = (option: WeaponOption) => optionSwapRoom(unit, placeOf(option))

  /** How often the models can take the option alongside these picks, regardless of the room left in the slot. */
  function capOf(option: WeaponOption, now: Readonly<PickMap>): number {
    if (!optionRequirementMet(model, now, option)) return 0
    const { unitMax = Number.POSITIVE_INFINITY, optMax } = option
    const own = one ? effOptMax(option, size) : optMax && optMax * models
    return Math.min(own ?? capacity, capacity, roomFor(option), unitMax)
  }

  function stateOf(option: WeaponOption): TypeOptionState {
    const key = optKey(option)
    const n = picks[key] ?? 0
    const counted = multi && several && (option.optMax ?? perModel) > 1
    const cap = capOf(option, picks)
    // Whether this is the default option, which can only be replaced, not reduced.
    const printed = one && option === group.options[0] && effOptMax(option, size) === undefined
    const range = pool
      ? swapPoolRange(pool, picks, key, capOf)
      : { min: printed ? n : 0, max: Math.max(n, one ? cap : Math.min(cap, n + left)) }
    const full = pool ? range.max === 0 : multi && countPicks(group, picks) >= perModel
    return {
      n,
      steps: models > 1 || counted,
      ...range,
      blocked: n === 0 && (full || cap <= 0),
      kept: pool !== undefined && n > 0 && range.min >= n,
      forAll: one && !group.battlegear && models >= 3 && n < models && cap >= models,
    }
  }

  function set(option: WeaponOption, n: number): UnitComp {
    if (!pool) return setWeaponCount(unit, placeOf(option), n)
    const moved = swapPoolMove(pool, picks, optKey(option), n, capOf)
    return {
      ...comp,
      weapons: { ...comp.weapons, [model.name]: { ...dropUnmetRequirements(model, moved) } },
    }
  }

  return {
    /** Number of models that have nothing in a slot that each of them should fill. */
    unassigned: one && !group.battlegear && models > 1 ? Math.max(0, left) : 0,
    stateOf,
    set,
  }
}
