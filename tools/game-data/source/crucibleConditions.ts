/*
 * Reduces conditions whose parts may already be true or false, so that the converter passes on
 * only what choices can still decide. One remaining part is returned without a wrapper.
 */
import type { CrucibleCondition, CrucibleConditionOperator } from '../../../src/w40k/data/crucible.ts'

// Combines conditions on the options of build-your-own characters, leaving out those that are already known to be true
// or false.

export function comparisonHolds(count: number, op: CrucibleConditionOperator, n: number): boolean {
  const results: Record<CrucibleConditionOperator, boolean> = {
    lessThan: count < n,
    atMost: count <= n,
    greaterThan: count > n,
    atLeast: count >= n,
    equalTo: count === n,
    notEqualTo: count !== n,
    instanceOf: count > 0,
    notInstanceOf: count === 0,
  }
  return results[op]
}

export function allOf(parts: CrucibleCondition[]): CrucibleCondition {
  // True parts change nothing here, so an empty list holds. In anyOf false parts are dropped
  // instead, and an empty list fails.
  const open = parts.filter((part) => part !== true)
  if (open.includes(false)) return false
  return open.length > 1 ? { all: open } : (open[0] ?? true)
}

export function anyOf(parts: CrucibleCondition[]): CrucibleCondition {
  const open = parts.filter((part) => part !== false)
  if (open.includes(true)) return true
  return open.length > 1 ? { any: open } : (open[0] ?? false)
}

export function countInRange(parts: CrucibleCondition[], min = 0, max?: number): CrucibleCondition {
  // True parts stay because they count: with a minimum of 2, [true, false, x] keeps [true, x].
  const open = parts.filter((part) => part !== false)
  if (open.length < min) return false
  return { count: open, min, ...(max !== undefined && { max }) }
}
