import type { CompModel, Composition, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import type { PickMap } from '../records'
import { clampCap, isPickOne, isRangedOption, raiseToFloor, rangedRoom } from './groups'
import { optKey } from './nameKeys'
import { dropUnmetRequirements } from './requirements'
import { capMax, sharedCapsOf } from './sharedCaps'

export const UNLIMITED = Number.POSITIVE_INFINITY

export interface SharedCaps {
  composition: Composition
  size: number
  /** What counts against each cap so far. */
  tally: Map<string, number>
}

export function clampInstance(
  model: CompModel,
  saved: Readonly<PickMap>,
  { composition, size, tally }: SharedCaps,
): PickMap {
  const picks = dropUnmetRequirements(model, saved)
  const caps = sharedCapsOf(composition)
  const sharedRoom = (option: WeaponOption): number => {
    let room = UNLIMITED
    for (const cap of caps) {
      const covers = cap.picks.some(
        (entry) => entry.model === model.name && entry.keys.includes(optKey(option)),
      )
      if (covers) room = Math.min(room, capMax(cap, size) - (tally.get(cap.key) ?? 0))
    }
    return Math.max(0, room)
  }
  const crossed = new Map<string, number>()
  const crossRoom = (option: WeaponOption): number => {
    const max = model.crossMax?.[option.name]
    return max === undefined ? UNLIMITED : Math.max(0, max - (crossed.get(option.name) ?? 0))
  }
  const cross = (option: WeaponOption, n: number): void => {
    if (model.crossMax?.[option.name] !== undefined) {
      crossed.set(option.name, (crossed.get(option.name) ?? 0) + n)
    }
  }
  const held = (option: WeaponOption): boolean => (picks[optKey(option)] ?? 0) > 0

  const chosen = new Map<WeaponGroup, WeaponOption>()
  const cleared = new Set<string>()
  for (const group of model.weaponGroups) {
    if (isPickOne(group)) {
      const first = group.options[0]
      if (!first) continue
      let option = group.options.find(held) ?? first
      if (option !== first && (sharedRoom(option) <= 0 || crossRoom(option) <= 0)) option = first
      cross(option, 1)
      chosen.set(group, option)
      for (const name of option.clearsGroups ?? []) cleared.add(name)
    } else {
      for (const option of group.options) {
        if (!held(option) || sharedRoom(option) <= 0) continue
        for (const name of option.clearsGroups ?? []) cleared.add(name)
      }
    }
  }

  const result: PickMap = {}
  for (const group of model.weaponGroups) {
    if (cleared.has(group.name)) continue
    const one = chosen.get(group)
    if (one) result[optKey(one)] = 1
    if (isPickOne(group)) continue
    const capacity = clampCap(group)
    let left = capacity
    let rangedLeft = group.rangedMax ?? UNLIMITED
    for (const option of group.options) {
      const ranged = isRangedOption(option)
      const kept = Math.min(
        picks[optKey(option)] ?? 0,
        option.optMax ?? capacity,
        left,
        sharedRoom(option),
        crossRoom(option),
        ranged ? rangedLeft : UNLIMITED,
      )
      if (kept <= 0) continue
      result[optKey(option)] = kept
      cross(option, kept)
      left -= kept
      if (ranged) rangedLeft -= kept
    }
    if (left < capacity) continue
    const roomOf = (option: WeaponOption) => Math.min(sharedRoom(option), crossRoom(option))
    raiseToFloor(group, result, { models: 1, capacity, roomOf })
    for (const option of group.options) cross(option, result[optKey(option)] ?? 0)
  }
  return result
}

/** Spreads the picks of a model type over its single models. */
export function distributeToInstances(model: CompModel, picks: Readonly<PickMap>, models: number): PickMap[] {
  const result: PickMap[] = Array.from({ length: Math.max(0, models) }, () => ({}))
  for (const group of model.weaponGroups) {
    const capacity = group.kind === 'multi' ? clampCap(group) : 1
    const left = new Map<WeaponOption, number>()
    for (const option of group.options) {
      const n = picks[optKey(option)] ?? 0
      if (n > 0) left.set(option, n)
    }
    for (let round = 0; round < capacity && left.size; round++) {
      for (const held of result) {
        for (const [option, n] of left) {
          const key = optKey(option)
          const now = held[key] ?? 0
          if (now >= (option.optMax ?? capacity) || rangedRoom(group, held, option) <= 0) continue
          held[key] = now + 1
          if (n > 1) left.set(option, n - 1)
          else left.delete(option)
          break
        }
      }
    }
  }
  return result
}
