import { useState } from 'react'
import { whenAnswered } from '@/platform/whenAnswered'
import type { Way } from '@/ui/preparedPage'
import { useSheetOf } from '@/ui/SheetOf'

export interface Popup<Moment, Reminder> {
  moment: Moment
  reminders: Reminder[]
}

/**
 * What a button needs that changes the battle so that it reaches a moment, of one fighter if given, whose reminders then
 * come up.
 */
export type ReachOf<Battle, Moment> = (
  moment: Moment,
  change: (battle: Battle) => Battle,
  who?: string,
) => Required<Way>

interface BattleShelf<Battle> {
  view(): { battle: Battle | null }
  editBattle(next: (battle: Battle) => Battle): void
}

/** The sheet that comes up at the moments of a battle. */
export function useMomentSheet<Battle, Moment extends string, Reminder>(
  { view, editBattle }: BattleShelf<Battle>,
  reached: (
    before: Battle,
    change: (battle: Battle) => Battle,
    moment: Moment,
    who?: string,
  ) => { battle: Battle; reminders?: Reminder[] },
) {
  const sheet = useSheetOf<Popup<Moment, Reminder>>()
  const [reach] = useState(() => {
    /** What the button under the finger brings up. */
    let ahead: { before: Battle | null; key: string; popup?: Popup<Moment, Reminder> } | undefined

    const reachMoment: ReachOf<Battle, Moment> = (moment, change, who) => {
      const popupNow = () => {
        const before = view().battle
        const key = `${moment}:${who}`
        if (ahead?.before !== before || ahead.key !== key) {
          const reminders = before ? reached(before, change, moment, who).reminders : undefined
          ahead = { before, key, popup: reminders && { moment, reminders } }
        }
        return ahead.popup
      }
      return {
        onPressIn() {
          // The fighters may have changed since an earlier touch, though the battle hasn't.
          ahead = undefined
          const popup = popupNow()
          if (popup) sheet.way(popup).onPressIn?.()
        },
        onPress() {
          const popup = popupNow()
          const edit = () => editBattle((stored) => reached(stored, change, moment, who).battle)
          if (!popup) {
            edit()
            return
          }
          sheet.way(popup).onPress()
          // The page lies behind the sheet.
          whenAnswered(edit)
        },
      }
    }
    return reachMoment
  })
  return { sheet, reach }
}
