import { tr, trk } from '@/i18n/tr'
import type { EditionId } from '@/w40k/data/records'
import { isMarkedDead, type UnitMark } from '@/w40k/lists/unitMarks'
import type { ForceUnit, PhaseTrigger } from '../force'
import type { ModelLossMap } from '../records'
import { attachedLabel, attachedUnits } from './attachedUnits'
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
  return attachedUnits(units).flatMap((group) => {
    const of = sum(group.map(modelsOf))
    const living = group.filter((unit) => !isMarkedDead(marks, unit))
    const left = sum(living.map((unit) => Math.max(0, modelsOf(unit) - lostTotal(losses, unit))))
    const isDue = edition === '10e' ? left * 2 < of : left * 2 <= of
    return of > 1 && left > 0 && isDue ? [{ name: attachedLabel(group), left, of }] : []
  })
}

export function battleShockTrigger(due: readonly BattleShockDue[], edition: EditionId): PhaseTrigger {
  const tenth = edition === '10e'
  const rule = tenth
    ? tr(
        'Take a Battle-shock test for each unit below half-strength (a unit of one model goes by its wounds): 2D6, its Leadership or more passes.',
      )
    : tr(
        'Each unit that is battle-shocked, or at or under half-strength (a unit of one model is judged by its wounds), rolls 2D6: a result of at least its Leadership passes and ends battle-shock.',
      )
  const row: PhaseTrigger = {
    id: BATTLE_SHOCK_ID,
    name: tenth ? trk('Battle-shock Tests') : trk('Battle-shock Rolls'),
    text: rule,
    phase: 'command',
    turn: 'your',
    source: 'core',
  }
  if (!due.length) return row
  const units = due.map(({ name, left, of }) => `${name} ${left}/${of}`).join(', ')
  const first = tenth
    ? tr('Below half-strength: {units}.', { units })
    : tr('At or below half-strength: {units}.', { units })
  return { ...row, text: `${first}\n${rule}`, prompt: 'reminder', units: due.map(({ name }) => name) }
}
