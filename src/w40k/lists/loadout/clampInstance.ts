import type { CompModel, Composition, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import type { PickMap } from '../records'
import { clampGroup, isPickOne, maxPicksPerModel, rangedRoom } from './groups'
import { optKey } from './nameKeys'
import { dropUnmetRequirements } from './requirements'
import { capMax, sharedCapCountsOption, sharedCapsOf } from './sharedCaps'

export const UNLIMITED = Number.POSITIVE_INFINITY

export interface SharedCaps {
  composition: Composition
  size: number
  /** How much of each cap has been used so far. */
  tally: Map<string, number>
}

/** Limits on one model's options that apply beyond a single group. */
function limitsOf(model: CompModel, { composition, size, tally }: SharedCaps) {
  const carried = new Map<string, number>()
  const sharedRoom = (option: WeaponOption): number => {
    const caps = sharedCapsOf(composition).filter((cap) =>
      sharedCapCountsOption(cap, model.name, optKey(option)),
    )
    const rooms = caps.map((cap) => capMax(cap, size) - (tally.get(cap.key) ?? 0))
    return Math.max(0, Math.min(UNLIMITED, ...rooms))
  }
  return {
    sharedRoom,
    /** How many more of the option the model can take. Some weapons are limited per model, across all groups. */
    roomOf(option: WeaponOption): number {
      const most = model.crossMax?.[option.name] ?? UNLIMITED
      return Math.min(sharedRoom(option), Math.max(0, most - (carried.get(option.name) ?? 0)))
    },
    take: ({ name }: WeaponOption, n: number) => void carried.set(name, (carried.get(name) ?? 0) + n),
  }
}

/** Makes the saved picks of one model legal. */
export function clampInstance(model: CompModel, saved: Readonly<PickMap>, caps: SharedCaps): PickMap {
  const picks = dropUnmetRequirements(model, saved, 1)
  const { sharedRoom, roomOf, take } = limitsOf(model, caps)
  const held = (option: WeaponOption): boolean => (picks[optKey(option)] ?? 0) > 0

  // First choose in the groups that need exactly one option, because these choices limit the other groups.
  const chosen = new Map<WeaponGroup, WeaponOption>()
  const closing: WeaponOption[] = []
  for (const group of model.weaponGroups) {
    const [first] = group.options
    if (!isPickOne(group)) {
      closing.push(...group.options.filter((option) => held(option) && sharedRoom(option) > 0))
    } else if (first) {
      const wanted = group.options.find(held) ?? first
      const option = roomOf(wanted) > 0 ? wanted : first
      take(option, 1)
      chosen.set(group, option)
      closing.push(option)
    }
  }
  const closed = new Set(closing.flatMap(({ clearsGroups = [] }) => clearsGroups))

  const result: PickMap = {}
  for (const group of model.weaponGroups) {
    if (closed.has(group.name)) continue
    const one = chosen.get(group)
    if (one) result[optKey(one)] = 1
    else clampGroup(group, picks, result, { models: 1, capacity: maxPicksPerModel(group), roomOf, take })
  }
  return result
}

/** Spreads the picks of a model type over its single models. */
export function distributeToInstances(model: CompModel, picks: Readonly<PickMap>, models: number): PickMap[] {
  const result: PickMap[] = Array.from({ length: Math.max(0, models) }, () => ({}))
  // Models that already have an optional item, such as a banner. The next item, such as a horn, goes to another model
  // if possible.
  const bearers = new Set<PickMap>()
  for (const group of model.weaponGroups) {
    const isExtra = group.kind === 'optional'
    const order = isExtra
      ? [...result].sort((a, b) => Number(bearers.has(a)) - Number(bearers.has(b)))
      : result
    const capacity = group.kind === 'multi' ? maxPicksPerModel(group) : 1
    const left = new Map<WeaponOption, number>()
    for (const option of group.options) {
      const n = picks[optKey(option)] ?? 0
      if (n > 0) left.set(option, n)
    }
    for (let round = 0; round < capacity && left.size; round++) {
      for (const held of order) {
        for (const [option, n] of left) {
          const key = optKey(option)
          const now = held[key] ?? 0
          if (now >= (option.optMax ?? capacity) || rangedRoom(group, held, option) <= 0) continue
          held[key] = now + 1
          if (isExtra) bearers.add(held)
          if (n > 1) left.set(option, n - 1)
          else left.delete(option)
          break
        }
      }
    }
  }
  return result
}
