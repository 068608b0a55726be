import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { NO_SESSION } from '@/w40k/battle/engine/battle'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { BattleArmies } from './BattleArmies'

const THEIRS: SharedArmy = {
  app: 'quorvel',
  v: 1,
  name: 'Green Tide',
  listId: 'tide',
  faction: 'orks',
  factionName: 'Orks',
  points: 300,
  limit: 2000,
  detachments: ['War Horde'],
  disposition: 'Purge the Foe',
  units: [
    { uid: 'b', unitId: 'warboss', name: 'Warboss', points: 75, warlord: true, attachedToUid: 'a' },
    { uid: 'a', unitId: 'boyz', name: 'Boyz', points: 80 },
    { uid: 'c', unitId: 'constructor', name: 'Unheard Of', points: 60 },
  ],
}

/** Sample for the component gallery: the armies of the running battle, or of a made-up one with the active list. */
export function ArmySamples() {
  const roster = useRosters((state) => state.activeRoster)
  const { startSession, free } = useBattles(({ startSession, loaded, session }) => ({
    startSession,
    free: loaded && !session,
  }))
  const { id, factionId, detachmentNames } = roster ?? {}
  usePageEffect(() => {
    if (!id || !free) return
    startSession({
      ...NO_SESSION,
      startedAt: new Date().toISOString(),
      rosterId: id,
      myName: 'Anna',
      myFactionId: factionId,
      myDetachments: detachmentNames,
      opponentName: 'Ben',
      opponentFactionId: 'orks',
      opponentArmy: THEIRS,
    })
  }, [id, factionId, detachmentNames, free, startSession])
  return roster ? <BattleArmies /> : <Text tone="muted">It takes a list.</Text>
}
