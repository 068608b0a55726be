import { useCallback, useState } from 'react'
import { type BattleMoment, reach } from '../../battle/moments'
import type { KTReminder } from '../../battle/reminders'
import type { KTBattle } from '../../lists/records'
import { rosters } from '../../lists/rosters'

/** Changes the battle so that it reaches a moment, whose reminders then come up. */
export type Reach = (moment: BattleMoment, change: (battle: KTBattle) => KTBattle, opId?: string) => void

export interface Popup {
  moment: BattleMoment
  reminders: KTReminder[]
}

/** The sheet that comes up at the moments of a battle. */
export function useMoments() {
  // It stays when the sheet closes, which goes on showing it while it fades.
  const [popup, setPopup] = useState<Popup>()
  const [isOpen, setOpen] = useState(false)
  const reachMoment = useCallback<Reach>((moment, change, opId) => {
    rosters.editBattle((stored) => {
      const { battle, reminders } = reach(stored, change, moment, opId)
      if (reminders) {
        setPopup({ moment, reminders })
        setOpen(true)
      }
      return battle
    })
  }, [])
  return { popup, isOpen, reach: reachMoment, close: useCallback(() => setOpen(false), []) }
}
