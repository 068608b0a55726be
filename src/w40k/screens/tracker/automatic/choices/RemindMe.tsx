import { norm } from '@/basics/names'
import { tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { CheckboxRow } from '@/ui/CheckboxRow'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { muteReminder, setRowReminder } from '@/w40k/battle/engine/reminderStore'
import type { PhaseTrigger } from '@/w40k/battle/force'
import { popsByDefault } from '@/w40k/battle/rules/rows/reminders'
import { reminderChoice, reminderMuteKey } from '@/w40k/battle/rules/rows/rowReminders'
import { useFlowActions } from '../flow/TrackerFlow'
import { seatOf } from './remindersPart'
import { phaseKey } from './steps'
import { useReminderWishes } from './useReminderWishes'

interface RemindMeProps {
  row: PhaseTrigger
  /** The key of the list that the row stands in: `priorityList` of the engine. */
  list: string
  accent: string
}

/** The switch by which an opened row is made to remind the player, or stops doing so. */
export function RemindMe({ row, list, accent }: RemindMeProps) {
  const engine = useBattleEngine()
  const wishes = useReminderWishes()
  const { change } = useFlowActions()
  if (engine.choiceRules.has(norm(row.name)) || !engine.session) return null
  const { session } = engine
  const seat = seatOf(engine, row)
  const byDefault = popsByDefault(row)
  const chosen = wishes && reminderChoice(wishes.rows, list, row, seat)
  const on = !wishes?.muted.has(reminderMuteKey(row, seat)) && (chosen ?? byDefault)
  const toggle = () => {
    if (!on) {
      // Whoever switches it on has the row in view: it comes up from the next phase on.
      change(() => ({ remindedAt: phaseKey(session) }))
      void muteReminder(row, seat, false)
    }
    setRowReminder(list, row, !on, byDefault, seat)
  }
  return (
    <CheckboxRow
      role="switch"
      on={on}
      onToggle={toggle}
      label={tr('REMIND ME')}
      accessibilityLabel={tr('Remind me of {name} as its phase starts', { name: tgRule(row.name) })}
      accent={accent}
    />
  )
}
