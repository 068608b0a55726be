import { tr } from '@/i18n/tr'
import type { EditionId } from '@/w40k/data/records'
import { isMarkedDead, type UnitMark } from '@/w40k/lists/unitMarks'
import type { ForceUnit, PhaseTrigger } from '../force'
import type { ModelLossMap } from '../records'
import { attachedLabel, attachedUnits } from './attachedUnits'
import { lostTotal } from './modelLosses'
import { coreRulesOf } from './rows/coreByEdition'

export const BATTLE_SHOCK_ID = 'core:battle-shock'

export interface BattleShockDue {
  name: string
  /** Remaining models, out of the unit's Starting Strength (`of`). */
  left: number
  of: number
}

const modelsOf = ({ models }: ForceUnit) => Math.max(1, models ?? 1)
const sum = (counts: readonly number[]) => counts.reduce((total, count) => total + count, 0)

/**
 * Units (with their leaders) that must take a Battle-shock test. Units of one model are left out, as their wounds
 * aren't tracked.
 */
export function battleShockDue(
  units: readonly ForceUnit[],
  losses: ModelLossMap | undefined,
  marks: readonly UnitMark[] | undefined,
  edition: EditionId,
): BattleShockDue[] {
  const { isDue } = coreRulesOf(edition).battleShock
  const leftOf = (unit: ForceUnit) =>
    isMarkedDead(marks, unit) ? 0 : Math.max(0, modelsOf(unit) - lostTotal(losses, unit))
  // Once its squad is destroyed, a leader counts as a unit of its own, with its own Starting Strength.
  const standing = attachedUnits(units).flatMap((group) =>
    leftOf(group.at(-1)!) > 0 ? [group] : group.map((unit) => [unit]),
  )
  return standing.flatMap((group) => {
    const of = sum(group.map(modelsOf))
    const left = sum(group.map(leftOf))
    return of > 1 && left > 0 && isDue(left, of) ? [{ name: attachedLabel(group), left, of }] : []
  })
}

export function battleShockTrigger(due: readonly BattleShockDue[], edition: EditionId): PhaseTrigger {
  const { name, rule, due: units } = coreRulesOf(edition).battleShock
  const row: PhaseTrigger = {
    id: BATTLE_SHOCK_ID,
    name,
    text: tr(rule),
    phase: 'command',
    turn: 'your',
    source: 'core',
  }
  if (!due.length) return row
  const listed = due.map(({ name, left, of }) => `${name} ${left}/${of}`).join(', ')
  return {
    ...row,
    text: `${tr(units, { units: listed })}\n${row.text}`,
    prompt: 'reminder',
    units: due.map(({ name }) => name),
  }
}
