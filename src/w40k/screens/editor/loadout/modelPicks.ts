import type { CompModel, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import { seedPicks } from '@/w40k/lists/loadout/defaults'
import { countPicks, isPickOne, isSwapPool, maxPicksPerModel, rangedRoom } from '@/w40k/lists/loadout/groups'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import { dropUnmetRequirements, optionRequirementMet } from '@/w40k/lists/loadout/requirements'
import type { PickMap } from '@/w40k/lists/records'
import { swapPoolMove, swapPoolRange } from './swapPools'

// What one model can carry, and how a tap changes it.

type Picks = Readonly<PickMap>
/** How often an option can be picked, given the limits that the model shares with the rest of the unit. */
export type OptionPickLimit = (option: WeaponOption) => number

/** Names of the slots that must stay empty because of a pick in another slot. */
const closedSlots = (model: CompModel, picks: Picks): Set<string> =>
  new Set(
    model.weaponGroups
      .flatMap((group) => group.options)
      .filter((option) => (picks[optKey(option)] ?? 0) > 0)
      .flatMap((option) => option.clearsGroups ?? []),
  )

/** Empties the slots that another pick rules out. Slots that open again or can't stay empty get their default. */
function settleSlots(model: CompModel, before: Picks, picks: Picks): PickMap {
  const settled = { ...picks }
  const closed = closedSlots(model, picks)
  const wereClosed = closedSlots(model, before)
  for (const group of model.weaponGroups) {
    if (closed.has(group.name)) for (const option of group.options) delete settled[optKey(option)]
    else if ((isPickOne(group) || wereClosed.has(group.name)) && !countPicks(group, settled))
      Object.assign(settled, seedPicks([group], 1))
  }
  return settled
}

export interface OptionState {
  n: number
  /** Whether the option has a counter. Otherwise a tap picks or removes it. */
  steps: boolean
  min: number
  max: number
  /** Whether the option can't be picked now. */
  blocked: boolean
  /** Whether the option can't be removed. */
  kept: boolean
}

export function modelLoadoutEditor(model: CompModel, picks: Picks, roomOf: OptionPickLimit) {
  const closed = closedSlots(model, picks)
  const met = (option: WeaponOption, now: Picks) => optionRequirementMet(model, now, option)
  const optMaxIn = (group: WeaponGroup, option: WeaponOption) =>
    option.optMax ?? (group.kind === 'multi' ? maxPicksPerModel(group) : 1)
  const capIn = (group: WeaponGroup) => (option: WeaponOption, now: Picks) =>
    met(option, now)
      ? Math.min(
          option.optMax ?? maxPicksPerModel(group),
          roomOf(option),
          (now[optKey(option)] ?? 0) + rangedRoom(group, now, option),
        )
      : 0
  /** Whether the model's other weapon slots already contain as many of this weapon as the model may carry. */
  const takenElsewhere = (group: WeaponGroup, { name }: WeaponOption) => {
    const most = model.crossMax?.[name]
    if (most === undefined) return false
    const held = model.weaponGroups
      .filter((other) => other !== group)
      .flatMap((other) => other.options)
      .filter((other) => other.name === name)
      .reduce((sum, other) => sum + (picks[optKey(other)] ?? 0), 0)
    return held >= most
  }

  function stateOf(group: WeaponGroup, option: WeaponOption): OptionState {
    const key = optKey(option)
    const n = picks[key] ?? 0
    const steps = group.kind === 'multi' && optMaxIn(group, option) > 1
    const range = isSwapPool(group) ? swapPoolRange(group, picks, key, capIn(group)) : undefined
    const left = Math.max(0, maxPicksPerModel(group) - countPicks(group, picks))
    const unmet = n === 0 && !met(option, picks)
    const noRoom = n === 0 && (roomOf(option) <= 0 || rangedRoom(group, picks, option) <= 0)
    const full = n === 0 && (range ? range.max === 0 : group.kind === 'multi' && left === 0)
    const open = Math.min(
      optMaxIn(group, option),
      n + left,
      roomOf(option),
      n + rangedRoom(group, picks, option),
    )
    return {
      n,
      steps,
      min: range?.min ?? 0,
      max: unmet ? 0 : (range?.max ?? open),
      blocked:
        unmet || noRoom || full || closed.has(group.name) || (n === 0 && takenElsewhere(group, option)),
      kept: range !== undefined && n > 0 && range.min >= n,
    }
  }

  function step(group: WeaponGroup, option: WeaponOption, n: number): PickMap {
    const key = optKey(option)
    if (isSwapPool(group)) {
      const moved = swapPoolMove(group, picks, key, n, capIn(group))
      return { ...dropUnmetRequirements(model, settleSlots(model, picks, moved)) }
    }
    const { [key]: _, ...rest } = picks
    return { ...dropUnmetRequirements(model, n > 0 ? { ...rest, [key]: n } : rest) }
  }

  /** The picks after a tap on the option; undefined if the tap changes nothing. */
  function tap(group: WeaponGroup, option: WeaponOption): PickMap | undefined {
    const key = optKey(option)
    const n = picks[key] ?? 0
    if (isSwapPool(group)) {
      const moved = step(group, option, n ? n - 1 : 1)
      return (moved[key] ?? 0) === n ? undefined : moved
    }
    const single = group.kind !== 'multi'
    const next: PickMap = { ...picks }
    if (single) for (const other of group.options) delete next[optKey(other)]
    else delete next[key]
    if (!n || isPickOne(group)) next[key] = 1
    return { ...dropUnmetRequirements(model, settleSlots(model, picks, next)) }
  }

  return { closed, stateOf, step, tap }
}
