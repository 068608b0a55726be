import { withFields } from '@/basics/fields'
import { shuffle } from '@/basics/shuffle'
import type { BySide, Side } from '@/battle/sides'
import { trackingForSession } from '@/prefs/trackingMode'
import { isBattleReady, SECONDARY_MISSIONS } from '@/w40k/data/missions'
import { rosterEdition } from '@/w40k/data/registry'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { NEW_BATTLE_FIELDS } from '../engine/battle'
import { openBattle } from '../engine/opening'
import type { BattleSession } from '../records'
import { newSecondaryEvent, openingHand } from '../rules/cards/secondaryDeck'
import { myDisposition, primaryMissions } from './missions'
import { opponentArmyAtBegin, opponentDisposition, opponentPatrolBox } from './opponent'
import {
  drawsRealCards,
  fixedMissionsOf,
  playedGameType,
  playedLayout,
  playedTwist,
  playRulesOfSetup,
  type Setup,
  secondaryModeOf,
  trackingModeOf,
  usesBattlePoints,
} from './setup'

/** Only the side that goes first is dealt cards now; the other side gets them in its first Command phase. */
function cardsOf(setup: Setup, side: Side): { hand: string[]; deck: string[]; dealt: boolean } {
  if (secondaryModeOf(setup, side) === 'fixed')
    return { hand: fixedMissionsOf(setup, side), deck: [], dealt: false }
  const deck = shuffle(SECONDARY_MISSIONS)
  const deals =
    setup.choices.firstTurn === side && trackingModeOf(setup) === 'automatic' && !drawsRealCards(setup, side)
  return deals ? { ...openingHand(deck), dealt: true } : { hand: [], deck, dealt: false }
}

function cardFields(setup: Setup): Partial<BattleSession> {
  if (!playRulesOfSetup(setup).missionCards)
    return { secondaryMode: 'fixed', secondaries: [], oppSecondaries: [] }
  const mine = cardsOf(setup, 'me')
  // A linked phone deals only its own player's cards.
  const theirs = setup.choices.linkedCode ? undefined : cardsOf(setup, 'opponent')
  const [mode, oppMode] = [secondaryModeOf(setup, 'me'), secondaryModeOf(setup, 'opponent')]
  const [draws, oppDraws] = [drawsRealCards(setup, 'me'), drawsRealCards(setup, 'opponent')]
  const drawn = { me: mine.dealt ? mine.hand : [], opponent: theirs?.dealt ? theirs.hand : [] }
  return {
    secondaryMode: mode,
    oppSecondaryMode: oppMode === mode ? undefined : oppMode,
    manualDraws: draws || undefined,
    oppManualDraws: theirs && oppDraws !== draws ? oppDraws : undefined,
    secondaries: mine.hand,
    deck: mine.deck,
    oppSecondaries: theirs?.hand,
    oppDeck: theirs?.deck,
    secondaryEvents: (['me', 'opponent'] as const).flatMap((side) =>
      drawn[side].map((name) => newSecondaryEvent(side, name, 1)),
    ),
  }
}

function formatFields(setup: Setup): Partial<BattleSession> {
  const gameType = playedGameType(setup)
  const { twistRollOff, kotcTable, layoutRoll } = setup.choices
  if (gameType === 'kotc')
    return { gameType, twistRollOff, kotcTable: kotcTable === 'other' ? 'other' : undefined }
  if (!gameType) return {}
  const boxes = { me: setup.list && rosterPatrol(setup.list)?.id, opponent: opponentPatrolBox(setup)?.id }
  return { gameType, layoutRoll, patrols: withFields<Partial<BySide<string>>>(boxes) }
}

function doublesFields({ choices }: Setup): Partial<BattleSession> {
  if (!choices.doubles) return {}
  const { myPartnerArmy, opponentPartnerArmy, teamWarlord, oppTeamWarlord } = choices
  return {
    doubles: true,
    myPartnerArmy,
    myPartnerName: myPartnerArmy?.displayName ?? myPartnerArmy?.name,
    opponentPartnerArmy,
    opponentPartnerName: opponentPartnerArmy?.displayName ?? opponentPartnerArmy?.name,
    teamWarlord:
      teamWarlord || oppTeamWarlord
        ? withFields<Partial<BySide<{ uid: string }>>>({ me: teamWarlord, opponent: oppTeamWarlord })
        : undefined,
    ...(choices.linkedCode && { myRoomTeam: choices.myRoomTeam, proposer: choices.proposer }),
  }
}

/**
 * Creates the battle from the setup, with the command points of the first Command phase. Undefined while the list, the
 * first turn or the defender is missing.
 */
export function battleFromSetup(setup: Setup, startedAt: string): BattleSession | undefined {
  const { choices, list } = setup
  const { firstTurn, defender, linkedCode } = choices
  if (!list || !firstTurn || !defender) return undefined
  const missions = primaryMissions(setup)
  const session = withFields<BattleSession>({
    startedAt,
    edition: rosterEdition(list),
    rosterId: list.id,
    rosterName: list.name,
    myFactionId: list.factionId,
    myDetachments: list.detachmentNames,
    myBattleReady: isBattleReady(list.battleReady),
    myName: setup.myName,
    myDisposition: myDisposition(setup),
    opponentName: choices.opponentName.trim(),
    opponentFactionId: choices.opponentFactionId,
    opponentArmy: opponentArmyAtBegin(setup),
    opponentDisposition: opponentDisposition(choices),
    primaryMission: missions.me,
    opponentPrimaryMission: missions.opponent,

    eventId: choices.eventId,
    eventPairingId: choices.eventPairingId,
    eventName: choices.eventName,
    eventKind: choices.eventKind,
    eventOpponentId: choices.eventOpponentId,
    tournament: choices.eventId ? undefined : choices.tournament,
    roomCode: linkedCode,
    linkRoomCode: linkedCode,

    pointsLimit: choices.pointsLimit,
    twist: playedTwist(setup),
    terrainLayout: playedLayout(setup),
    crusadeGame: choices.crusadeGame,
    tracking: trackingForSession(trackingModeOf(setup)),
    battlePoints: usesBattlePoints(setup) || undefined,
    ...formatFields(setup),
    ...doublesFields(setup),

    ...NEW_BATTLE_FIELDS,
    activeTurn: firstTurn,
    firstTurn,
    defender,
    ...cardFields(setup),
  })
  return openBattle(session, list)
}
