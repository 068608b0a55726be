import { memoize } from '@/basics/memoize'
import type { Side } from '@/battle/sides'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { PhaseTrigger } from '@/w40k/battle/force'
import { dueReminderList, rowSeat } from '@/w40k/battle/rules/rows/reminders'
import { reminderChoice, reminderMuteKey } from '@/w40k/battle/rules/rows/rowReminders'
import type { ReminderSettings, TrackerAutomation } from '../flow/flow'
import { hasSteppedBack, isCurrentRoundViewed, phaseKey } from './steps'

// Reminds players, as a phase starts, of what is easily forgotten in it.

type Rows = Pick<
  BattleEngine,
  'linked' | 'session' | 'triggers' | 'reactiveTriggers' | 'quickStratagems' | 'priorityList' | 'choiceRules'
>

/** The side that a row belongs to. A linked phone lists only its own player's rows. */
export const sideOfRow = ({ linked, session }: Pick<Rows, 'linked' | 'session'>, row: PhaseTrigger): Side =>
  rowSeat(row, linked ? 'me' : (session?.activeTurn ?? 'me'))

export function dueReminders(engine: Rows, { rows, muted }: ReminderSettings): PhaseTrigger[] {
  const { triggers, reactiveTriggers, quickStratagems, priorityList, choiceRules } = engine
  const list = dueReminderList(triggers, reactiveTriggers, {
    pickerRules: choiceRules,
    quick: quickStratagems,
    wants: (row, reacts) =>
      reminderChoice(rows, reacts ? priorityList.reacting : priorityList.acting, row, sideOfRow(engine, row)),
  })
  return list.filter((row) => !muted.has(reminderMuteKey(row, sideOfRow(engine, row))))
}

/** The reminders due in the current phase. Cached, because each change of the battle reads them several times. */
const dueNow = memoize(({ engine, reminders }: Parameters<NonNullable<TrackerAutomation['due']>>[1]) =>
  reminders ? dueReminders(engine, reminders) : [],
)

export const remindersAutomation: TrackerAutomation = {
  moved(flow, now, before) {
    const next = hasSteppedBack(now, before) ? { ...flow, remindedAt: undefined } : flow
    return next.sheet?.kind === 'reminders' && !dueNow(now).length ? { ...next, sheet: null } : next
  },
  due({ remindedAt }, now) {
    const phase = phaseKey(now.session)
    if (!isCurrentRoundViewed(now) || remindedAt === phase || !dueNow(now).length) return null
    return { sheet: { kind: 'reminders' }, flow: { remindedAt: phase }, atOnce: true }
  },
}
