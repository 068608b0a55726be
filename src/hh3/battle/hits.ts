import { ownValue } from '@/basics/ownValue'
import type { HH3BattleSession, HH3Step } from './records'
import { wreckedBy } from './vehicles'

/** Hull points that both phones take from a vehicle, or give back. */

export const lostIn = ({ conditions = {} }: Partial<HH3BattleSession>, key: string): number =>
  ownValue(conditions, key)?.hullPointsLost ?? 0

/** The vehicle that a step has hit or mended, with what its line tells of it. */
export function hitIn({ before, after }: HH3Step) {
  const key = Object.keys({ ...before.conditions, ...after.conditions }).find(
    (each) => lostIn(before, each) !== lostIn(after, each),
  )
  if (key === undefined) return
  const lines = [...(before.log ?? []), ...(after.log ?? [])]
  const { unit, max } = lines.find(({ said }) => typeof said?.vars?.max === 'number')?.said?.vars ?? {}
  return { key, unit, max: Number(max ?? 0), regained: lostIn(before, key) - lostIn(after, key) }
}

/** A wreck has nothing left to lose, and a whole vehicle nothing to get back. */
export function isBeyond(step: HH3Step, now: HH3BattleSession): boolean {
  const hit = hitIn(step)
  if (!hit?.max) return false
  const lost = lostIn(now, hit.key) - hit.regained
  return lost < 0 || lost > hit.max
}

/** A vehicle that both phones have hit is destroyed by what it has lost in all, and no longer once it gets some back. */
export function withWreck(next: HH3BattleSession, step: HH3Step, now: HH3BattleSession): HH3BattleSession {
  const hit = hitIn(step)
  const condition = hit && ownValue(next.conditions, hit.key)
  if (!condition || !hit.max) return next
  const destroyed = ownValue(now.conditions, hit.key)?.destroyed
  const changed = wreckedBy({ ...condition, destroyed }, hit.max, lostIn(now, hit.key))
  return { ...next, conditions: { ...next.conditions, [hit.key]: changed } }
}
