import { withFields } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import type { Roster } from '@/w40k/lists/records'
import type { BattleSession, CpLogEntry, SessionPatch, SideScore } from '../records'
import { cpTotal } from '../rules/ledger'
import type { RowPriorities } from '../rules/rows/rowPriorities'
import type { BattleLink } from './link'

/** The battle with everything that its rules need. Every change creates a new object, so queries can be cached by it. */
export interface Battle {
  session: BattleSession
  /** The player's own list. */
  roster?: Roster
  link: BattleLink
  priorities?: RowPriorities
}

/** The changes made by a player's action; undefined if the rules don't allow it. */
export type BattleChange = SessionPatch | undefined

/** Whether a second phone follows the battle. */
export const isLinked = ({ roomCode }: BattleSession): boolean => roomCode !== undefined

/** The side that this phone acts for. If one phone tracks both sides, the side whose turn it is. */
export const actingSide = (session: BattleSession): Side => (isLinked(session) ? 'me' : session.activeTurn)

/** The side whose cards an operation changes. A linked phone only has its own player's cards. */
export const cardHolderSide = ({ session }: Battle, asked: Side = 'me'): Side =>
  isLinked(session) ? 'me' : asked

/** A copy of the battle without its link. Command points are then added for both sides, not only for this player. */
export const asUnlinked = (battle: Battle): Battle => ({
  ...battle,
  session: withFields(battle.session, { roomCode: undefined }),
})

const withCp = (score: SideScore, cp: number): SideScore => (score.cp === cp ? score : { ...score, cp })

/** The changes that store a new ledger, with the command points that each side has according to it. */
export const ledgerPatch = ({ session }: Battle, cpLog: CpLogEntry[]): SessionPatch => ({
  cpLog,
  me: withCp(session.me, cpTotal(cpLog, 'me')),
  // On a linked phone, the opponent's total comes from the other phone.
  ...(!isLinked(session) && { opponent: withCp(session.opponent, cpTotal(cpLog, 'opponent')) }),
})

/** Initial fields of a battle in which nothing has been played yet. */
export const NEW_BATTLE_FIELDS = {
  round: 1,
  phase: 'command',
  secondaryEvents: [],
  dismissedTriggers: [],
  me: { primary: 0, secondary: 0, cp: 0 },
  opponent: { primary: 0, secondary: 0, cp: 0 },
  primaryByRound: { me: [], opponent: [] },
  cpLog: [],
} satisfies Partial<BattleSession>

/** Placeholder while no battle is open, so that queries don't have to check for one. */
export const NO_SESSION: BattleSession = {
  ...NEW_BATTLE_FIELDS,
  startedAt: '',
  activeTurn: 'me',
  firstTurn: 'me',
  pointsLimit: 0,
}
