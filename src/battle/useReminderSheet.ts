import { useState } from 'react'
import { afterNextPaint } from '@/platform/afterNextPaint'
import { singleTap } from '@/platform/doubleTap'
import { useSheetController } from '@/ui/sheetController'
import type { PressHandlers } from '@/ui/wayTo'

export interface ReminderPopup<Moment, Reminder> {
  moment: Moment
  reminders: Reminder[]
}

/**
 * Returns press handlers for a button that changes the battle and shows the reminders for `moment`, such as the end of
 * an activation. `who`: id of the fighter or datacard that the reminders are for.
 */
export type ReachMomentOf<Battle, Moment> = (
  moment: Moment,
  change: (battle: Battle) => Battle,
  who?: string,
) => PressHandlers

interface BattleShelf<Battle> {
  view(): { battle: Battle | null }
  editBattle(next: (battle: Battle) => Battle): void
}

/**
 * Provides a sheet of reminders, which opens when the battle reaches a moment that has some, such as the end of an
 * activation.
 */
export function useReminderSheet<Battle, Moment extends string, Reminder>(
  { view, editBattle }: BattleShelf<Battle>,
  reached: (
    before: Battle,
    change: (battle: Battle) => Battle,
    moment: Moment,
    who?: string,
  ) => { battle: Battle; reminders?: Reminder[] },
) {
  const sheet = useSheetController<ReminderPopup<Moment, Reminder>>()
  const [reach] = useState(
    (): ReachMomentOf<Battle, Moment> => (moment, change, who) => {
      const look = () => {
        const before = view().battle
        const reminders = before ? reached(before, change, moment, who).reminders : undefined
        return { before, popup: reminders && { moment, reminders } }
      }
      /** The result of the press, worked out as soon as the finger is down. */
      let ahead: ReturnType<typeof look> | undefined
      return {
        onPressIn() {
          ahead = look()
          if (ahead.popup) sheet.way(ahead.popup).onPressIn?.()
        },
        // Ignore a second tap: by then, the button already leads to the next step.
        onPress: singleTap(() => {
          const edit = () => editBattle((stored) => reached(stored, change, moment, who).battle)
          const { popup } = ahead?.before === view().battle ? ahead : look()
          if (!popup) return edit()
          sheet.way(popup).onPress()
          // Update the page behind the sheet only after the sheet has appeared.
          afterNextPaint(edit)
        }),
      }
    },
  )
  return { sheet, reach }
}
