import { withFields } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { type ArchivedList, archiveShared, isSameList } from '@/w40k/lists/archive'
import { archivedListToRoster, archivedLoadouts } from '@/w40k/lists/archivedRoster'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { Roster } from '@/w40k/lists/records'
import type { BattleRecord } from '../records'
import { playerNames } from './facts'

// The two armies of a logged battle, and the opponent's list if the player adds it after the game.

export interface PlayedArmy {
  roster: Roster
  /** True for the player's list as it is now, at today's points; false for the copy kept with the battle. */
  live: boolean
  loadoutFor?: (uid: string) => string[] | undefined
}

/** Turns the battle's copy of a list into a roster, with the battle's game type: the copy has none. */
function copyOf(
  list: ArchivedList,
  name: string,
  { gameType, patrols }: BattleRecord,
  side: Side,
): PlayedArmy {
  const loadouts = archivedLoadouts(list)
  const roster = archivedListToRoster(list, { id: `arc:${list.id}`, name })
  return {
    roster: withFields(roster, { gameType, patrolId: patrols?.[side] }),
    live: false,
    loadoutFor: (uid) => loadouts.get(uid),
  }
}

/**
 * The army that the player used in the battle: their list if it hasn't changed since, otherwise the battle's copy of
 * it, with a note. `current`: the list as it is now, if it still exists.
 */
export function myPlayedArmy(
  battle: BattleRecord,
  current: Roster | undefined,
): { army?: PlayedArmy; note?: string } {
  const { myList, rosterName } = battle
  if (current && (!myList || isSameList(current, myList))) return { army: { roster: current, live: true } }
  if (!myList) return {}
  const note = current
    ? tr('Shown as played. The list has changed since.')
    : tr('Shown as played. The list no longer exists.')
  return { army: copyOf(myList, rosterName, battle, 'me'), note }
}

export const opponentArmy = (battle: BattleRecord): PlayedArmy | undefined =>
  battle.opponentList && copyOf(battle.opponentList, playerNames(battle).opponent, battle, 'opponent')

// ---- The opponent's list, added after the game ----

export const canAddListAfterGame = ({ opponentList, doubles }: BattleRecord): boolean =>
  !opponentList?.units.length && !doubles

export const listAddedAfterGame = ({ opponentList, opponentListAdded }: BattleRecord): boolean =>
  Boolean(opponentList && opponentListAdded)

/**
 * The changes that add the opponent's list to the record. Its faction and detachments are used only if the record has
 * none.
 */
export function withListAfterGame(battle: BattleRecord, army: SharedArmy): Partial<BattleRecord> {
  const { opponentFactionId: factionId, opponentDetachments: detachments } = battle
  const { battleReady: _, ...list } = army
  return {
    opponentList: archiveShared(list),
    opponentListPrivate: true,
    opponentListAdded: withFields({ factionId, detachments }),
    opponentFactionId: factionId || army.faction,
    opponentDetachments: detachments?.length ? detachments : army.detachments,
  }
}

/** Removes the opponent's list that was added after the game, and restores their earlier faction and detachments. */
export function withoutListAfterGame({ opponentListAdded }: BattleRecord): Partial<BattleRecord> {
  if (!opponentListAdded) return {}
  return {
    opponentList: undefined,
    opponentListPrivate: undefined,
    opponentListAdded: undefined,
    opponentFactionId: opponentListAdded.factionId ?? '',
    opponentDetachments: opponentListAdded.detachments,
  }
}
