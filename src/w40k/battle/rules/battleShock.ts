import { tr } from '@/i18n/tr'
import type { EditionId } from '@/w40k/data/records'
import { isMarkedDead, type UnitMark } from '@/w40k/lists/unitMarks'
import type { ForceUnit, PhaseTrigger } from '../force'
import type { ModelLossMap } from '../records'
import { attachedLabel, attachedUnits } from './attachedUnits'
import { coreRulesOf } from './coreByEdition'
import { lostTotal } from './modelLosses'

export const BATTLE_SHOCK_ID = 'core:battle-shock'

export interface BattleShockDue {
  name: string
  /** Models left, of how many. */
  left: number
  of: number
}

const modelsOf = ({ models }: ForceUnit) => Math.max(1, models ?? 1)
const sum = (counts: readonly number[]) => counts.reduce((total, count) => total + count, 0)

/** The attached units that have lost so many models that they must test. Wounds of single models are not known. */
export function battleShockDue(
  units: readonly ForceUnit[],
  losses: ModelLossMap | undefined,
  marks: readonly UnitMark[] | undefined,
  edition: EditionId,
): BattleShockDue[] {
  const { isDue } = coreRulesOf(edition).battleShock
  return attachedUnits(units).flatMap((group) => {
    const of = sum(group.map(modelsOf))
    const living = group.filter((unit) => !isMarkedDead(marks, unit))
    const left = sum(living.map((unit) => Math.max(0, modelsOf(unit) - lostTotal(losses, unit))))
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
