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
import { sideOfRow } from './remindersAutomation'
import { phaseKey } from './steps'
import { useReminderSettings } from './useReminderSettings'

interface RemindMeProps {
  row: PhaseTrigger
  /** Key of the list that the row belongs to, from the engine's `priorityList`. */
  list: string
  accent: string
}

/** Switch in an expanded row that turns the row's reminder on or off. */
export function RemindMe({ row, list, accent }: RemindMeProps) {
  const engine = useBattleEngine()
  const settings = useReminderSettings()
  const { change } = useFlowActions()
  if (engine.choiceRules.has(norm(row.name)) || !engine.session) return null
  const { session } = engine
  const seat = sideOfRow(engine, row)
  const byDefault = popsByDefault(row)
  const chosen = settings && reminderChoice(settings.rows, list, row, seat)
  const on = !settings?.muted.has(reminderMuteKey(row, seat)) && (chosen ?? byDefault)
  const toggle = () => {
    if (!on) {
      // Skip the reminders of the current phase, since the player is looking at the row right now.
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
