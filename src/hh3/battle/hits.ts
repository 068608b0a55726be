import { ownPropertyOf } from '@/basics/ownPropertyOf'
import type { HH3BattleSession, HH3RecordedStep } from './records'
import { newCondition } from './statuses'
import { withWreckStatus } from './vehicles'

// Merges the hull points that both phones take from a vehicle, or give back.

const vehicleIn = ({ conditions = {} }: Partial<HH3BattleSession>, key: string) =>
  ownPropertyOf(conditions, key) ?? newCondition()

export const hullPointsLostIn = (session: Partial<HH3BattleSession>, key: string): number =>
  vehicleIn(session, key).hullPointsLost ?? 0

/** The change that a step makes to a vehicle's hull points, if any. */
export function hullChangeIn({ before, after }: HH3RecordedStep) {
  const key = Object.keys({ ...before.conditions, ...after.conditions }).find(
    (each) => hullPointsLostIn(before, each) !== hullPointsLostIn(after, each),
  )
  if (key === undefined) return
  const [was, became] = [vehicleIn(before, key), vehicleIn(after, key)]
  return {
    key,
    max: became.hullPoints ?? was.hullPoints,
    regained: hullPointsLostIn(before, key) - hullPointsLostIn(after, key),
    /** Ids of the hits that the step has repaired. */
    mended: was.hits?.filter((id) => !became.hits?.includes(id)) ?? [],
  }
}

/**
 * Whether a step comes too late: a wreck has no hull points left to lose, an undamaged vehicle none to get back, and no
 * hit is repaired twice.
 */
export function isHullChangeTooLate(step: HH3RecordedStep, now: HH3BattleSession): boolean {
  const hit = hullChangeIn(step)
  if (!hit) return false
  const { hullPointsLost = 0, hits = [] } = vehicleIn(now, hit.key)
  const lost = hullPointsLost - hit.regained
  if (lost < 0 || (hit.max !== undefined && lost > hit.max)) return true
  // Compare the ids only if there is one for each lost hull point: earlier app versions don't record all hits.
  return hits.length === hullPointsLost && hit.mended.some((id) => !hits.includes(id))
}

/** Works out, from the hull points lost on both phones together, whether the vehicle is destroyed. */
export function withMergedWreckStatus(
  next: HH3BattleSession,
  step: HH3RecordedStep,
  now: HH3BattleSession,
): HH3BattleSession {
  const hit = hullChangeIn(step)
  const condition = hit && ownPropertyOf(next.conditions, hit.key)
  if (!condition || !hit.max) return next
  const { destroyed } = vehicleIn(now, hit.key)
  // Undoing the first hit may have removed these fields.
  const known = { ...condition, hullPoints: hit.max, destroyed }
  const changed = withWreckStatus(known, hit.max, hullPointsLostIn(now, hit.key))
  return { ...next, conditions: { ...next.conditions, [hit.key]: changed } }
}
