import { exhaustiveRecord } from '@/basics/fields'
import type { Roster } from '@/w40k/lists/records'
import { turnOrderFollowable } from '../engine/setupChange'
import type { BattleSession } from '../records'
import { secondaryModeFor } from '../rules/cards/secondaryDeck'
import { drawsPhysicalCards } from '../rules/cards/secondaryHand'
import { isKotcGame, isPatrolGame } from '../rules/formats/gameTypes'
import { battlePositionOf } from '../rules/positions'
import type { LiveSetup, LiveState } from './messages'

// The state that a phone sends about its own player.

/** The setup as sent to the other phone; undefined until it is settled who goes first and who defends. */
export function wireSetup(session: BattleSession): LiveSetup | undefined {
  const { firstTurn, defender, twist } = session
  if (!firstTurn || !defender) return undefined
  const isKotc = isKotcGame(session)
  const mode = secondaryModeFor(session, 'me')
  return exhaustiveRecord<LiveSetup>({
    pointsLimit: session.pointsLimit,
    gameType: isKotc || isPatrolGame(session) ? session.gameType : undefined,
    twistRollOff: isKotc ? session.twistRollOff : undefined,
    kotcTable: isKotc ? session.kotcTable : undefined,
    doubles: session.doubles === true,
    mode,
    manualDraws: drawsPhysicalCards(session, 'me') || undefined,
    fixed: mode === 'fixed' ? (session.secondaries ?? []) : [],
    twist: twist || undefined,
    twistMission: (twist && session.primaryMission) || undefined,
    terrainLayout: session.terrainLayout,
    firstTurn,
    defender,
    name: session.myName || session.rosterName || undefined,
    disposition: session.myDisposition || undefined,
  })
}

/** Whether the setup was corrected after the battle began. The players have to agree on such changes. */
export const isSetupCorrected = ({ cpLog }: Pick<BattleSession, 'cpLog'>): boolean =>
  cpLog.some(({ kind }) => kind === 'change')

/** If both players have begun a game: whether this phone can still switch to the other player's. */
export const canSwitchToTheirGame = (session: BattleSession): boolean =>
  turnOrderFollowable(session) && !isSetupCorrected(session)

/** When a list was last edited. It tells the other phone whether its copy is up to date. */
export const listTime = ({ editedAt, updatedAt }: Roster): string => editedAt ?? updatedAt

const isMine = ({ side }: { side: string }) => side === 'me'

export const liveSnapshot = (session: BattleSession, list?: Roster): LiveState =>
  exhaustiveRecord<LiveState>({
    me: session.me,
    ...battlePositionOf(session),
    firstTurn: session.firstTurn,
    log: session.cpLog.filter(isMine),
    primaryRounds: session.primaryByRound.me,
    secondaryEvents: session.secondaryEvents.filter(isMine),
    secondaries: session.secondaries ?? [],
    mode: secondaryModeFor(session, 'me'),
    peerChoices: session.peerChoices?.length
      ? session.peerChoices.map(({ name, choice, at }) => ({ name, choice, at }))
      : undefined,
    armyChoices: (session.armyChoices ?? []).filter(isMine),
    tracking: session.tracking,
    oppTracked: session.oppTracked,
    setup: wireSetup(session),
    mayFollow: canSwitchToTheirGame(session) || undefined,
    // Send no time for a list that the other player hasn't agreed to: their phone would request the list.
    listAt: list && list.id === (session.agreedList ?? list.id) ? listTime(list) : undefined,
    destroyed: session.deadCpUnits?.me ?? [],
    destroyedLog: (session.destroyedLog ?? []).filter(isMine),
    lost: session.modelsLost?.me ?? {},
  })
