import { withFields } from '@/basics/fields'
import { clampPointsLimit, DEFAULT_POINTS_LIMIT } from '@/basics/pointsLimit'
import { isBattleReady } from '@/w40k/data/missions'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { isKotc } from '@/w40k/lists/formats/kotc'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import type { Roster } from '@/w40k/lists/records'
import type { FriendListSource } from '@/w40k/sharing/friendLists'
import type { LayoutLetter, SecondaryMode } from '../records'
import { gameSizeForList } from '../rules/formats/doubles'
import type { SetupDraft } from '../store/setupDraft'

/**
 * All that the player chooses for a battle, kept as the setup draft while the setup is closed. A choice not made yet is
 * absent, or empty.
 */
export interface SetupChoices extends SetupDraft {
  pointsLimit: number
  kotcTable: 'colosseum' | 'other'
  opponentName: string
  opponentFactionId: string
  opponentDetachments: string[]
  opponentDisposition: string
  opponentBattleReady: boolean
  mode: SecondaryMode
  fixed: string[]
  oppFixed: string[]
  terrainLayout: LayoutLetter
}

const NOTHING_CHOSEN: SetupChoices = {
  pointsLimit: DEFAULT_POINTS_LIMIT,
  kotcTable: 'colosseum',
  opponentName: '',
  opponentFactionId: '',
  opponentDetachments: [],
  opponentDisposition: '',
  opponentBattleReady: true,
  mode: 'tactical',
  fixed: [],
  oppFixed: [],
  terrainLayout: 'A',
}

/** The draft's choices, completed from the active list. A draft with a size but no game type is a normal game. */
export function initialChoices(draft: SetupDraft | null, active: Roster | null): SetupChoices {
  const { pointsLimit, gameType, ...others } = draft ?? {}
  const blank = { ...NOTHING_CHOSEN, doubles: others.doubles }
  return {
    ...(active ? withList(blank, active) : blank),
    ...withFields(others),
    ...(pointsLimit !== undefined && { pointsLimit: clampPointsLimit(pointsLimit), gameType }),
  }
}

// ---- Choices that change others ----

/** Chooses a list, which also sets the size and the type of the game. */
export const withList = (choices: SetupChoices, roster: Roster): SetupChoices => ({
  ...choices,
  army: { id: roster.id, name: roster.name, factionId: roster.factionId },
  pointsLimit: gameSizeForList(roster.pointsLimit, choices.doubles === true),
  gameType: isKotc(roster) ? 'kotc' : isPatrol(roster) ? 'combat-patrol' : undefined,
})

/** Chooses an opponent's army. A name that was already typed is kept if the army doesn't name its player. */
export const withOpponentArmy = (choices: SetupChoices, army: SharedArmy): SetupChoices => ({
  ...choices,
  opponentArmy: army,
  opponentListFrom: undefined,
  opponentName: army.displayName ?? choices.opponentName,
  opponentFactionId: army.faction,
  opponentDetachments: army.detachments,
  opponentDisposition: army.disposition ?? '',
  opponentBattleReady: isBattleReady(army.battleReady),
})

/** Chooses an army that a friend shares. Until the battle begins, it is updated when the friend changes the list. */
export const withArmySharedByFriend = (
  choices: SetupChoices,
  army: SharedArmy,
  source: FriendListSource,
): SetupChoices => ({ ...withOpponentArmy(choices, army), opponentListFrom: source })

export const withOpponentFaction = (choices: SetupChoices, factionId: string): SetupChoices => ({
  ...choices,
  opponentFactionId: factionId,
  opponentDetachments: [],
  opponentDisposition: '',
})

/** Removes the opponent: their name and army, the link to their phone, and the event that the game belongs to. */
export const withoutOpponent = (choices: SetupChoices): SetupChoices => ({
  ...withOpponentFaction(choices, ''),
  opponentArmy: undefined,
  opponentListFrom: undefined,
  opponentName: '',
  opponentBattleReady: NOTHING_CHOSEN.opponentBattleReady,
  linkedCode: undefined,
  eventId: undefined,
  eventPairingId: undefined,
  eventName: undefined,
  eventKind: undefined,
  eventOpponentId: undefined,
})
