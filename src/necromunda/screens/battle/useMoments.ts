import { useCallback, useState } from 'react'
import { fightersById } from '../../battle/crew'
import { reach } from '../../battle/moments'
import type { NecroMoment, NecroReminder } from '../../battle/reminders'
import { gangs } from '../../lists/gangs'
import type { NecroBattle } from '../../lists/records'

/** Changes the battle so that it reaches a moment, of one fighter if given, whose reminders then come up. */
export type Reach = (
  moment: NecroMoment,
  change: (battle: NecroBattle) => NecroBattle,
  fighterId?: string,
) => void

export interface Popup {
  moment: NecroMoment
  reminders: NecroReminder[]
}

/** The sheet that comes up at the moments of a battle. */
export function useMoments() {
  // It stays when the sheet closes, which goes on showing it while it fades.
  const [popup, setPopup] = useState<Popup>()
  const [isOpen, setOpen] = useState(false)
  const reachMoment = useCallback<Reach>((moment, change, fighterId) => {
    gangs.editBattle((stored) => {
      const fighters = fightersById(gangs.get(stored.gangId)?.fighters ?? [])
      const { battle, reminders } = reach(stored, change, moment, fighters, fighterId)
      if (reminders) {
        setPopup({ moment, reminders })
        setOpen(true)
      }
      return battle
    })
  }, [])
  return { popup, isOpen, reach: reachMoment, close: useCallback(() => setOpen(false), []) }
}
