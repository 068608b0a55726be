import { useDeferredValue } from 'react'
import { isManualTracking } from '@/prefs/trackingMode'
import type { FightersById } from '../../battle/crew'
import { keepsAllActions } from '../../battle/reminders'
import { mayActivate, turnOf } from '../../battle/rounds'
import type { NecroBattle } from '../../lists/records'
import { CrewCard } from './CrewCard'
import type { ReachMoment } from './useNecroReminderSheet'

interface CrewProps {
  battle: NecroBattle
  fighters: FightersById
  /**
   * Makes the press handlers of a button that changes the battle and then shows reminders. Must always be the same
   * function, or every card re-renders.
   */
  reach: ReachMoment
}

/**
 * Whether the battle has moved on to the next step or activation. The top of the page shows that first, and the cards a
 * moment later.
 */
const hasMovedOn = (before: NecroBattle, now: NecroBattle) =>
  now.activeId === undefined &&
  (before.activeId !== undefined || before.turn !== now.turn || before.step !== now.step)

/** The cards of the crew, without fighters that have left the gang. */
export function Crew({ battle: present, fighters, reach }: CrewProps) {
  const later = useDeferredValue(present)
  const battle = hasMovedOn(later, present) ? later : present
  const isManual = isManualTracking(battle)
  const isOurTurn = turnOf(battle, fighters) === 'us'
  return battle.crew.map((entry) => {
    const fighter = fighters.get(entry.fighterId)
    return (
      fighter && (
        <CrewCard
          key={fighter.id}
          entry={entry}
          fighter={fighter}
          isManual={isManual}
          active={!isManual && battle.activeId === fighter.id}
          mayActivate={mayActivate(battle, entry, fighters)}
          allActions={!isManual && keepsAllActions(battle, entry)}
          isOurTurn={isOurTurn}
          reach={reach}
        />
      )
    )
  })
}
