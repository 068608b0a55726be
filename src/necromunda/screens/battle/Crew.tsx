import { isManualTracking } from '@/prefs/trackingMode'
import type { Fighters } from '../../battle/crew'
import { mayActivate } from '../../battle/rounds'
import type { NecroBattle } from '../../lists/records'
import { CrewCard } from './CrewCard'
import type { Reach } from './useMoments'

interface CrewProps {
  battle: NecroBattle
  fighters: Fighters
  /** Has to stay the same function: every card is drawn anew otherwise. */
  reach: Reach
}

/** The cards of the crew. Whoever has left the gang has none. */
export function Crew({ battle, fighters, reach }: CrewProps) {
  const isManual = isManualTracking(battle)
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
          reach={reach}
        />
      )
    )
  })
}
