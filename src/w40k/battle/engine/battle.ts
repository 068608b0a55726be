import { withFields } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import type { Roster } from '@/w40k/lists/records'
import type { BattleSession, CpLogEntry, SessionPatch, SideScore } from '../records'
import { cpTotal } from '../rules/ledger'
import type { RowPriorities } from '../rules/rows/rowPriorities'
import type { BattleLink } from './link'

/** The battle with all that its rules look at. A new one at every change, so views can be remembered by it. */
export interface Battle {
  session: BattleSession
  /** The player's own list. */
  roster?: Roster
  link: BattleLink
  priorities?: RowPriorities
}

/** What an action of the player changes; nothing where the rules refuse it. */
export type Change = SessionPatch | undefined

/** Whether a second phone follows the battle. */
export const isLinked = ({ roomCode }: BattleSession): boolean => roomCode !== undefined

/** Whose cards an operation touches: a linked phone has its own player's alone. */
export const cardSide = ({ session }: Battle, asked: Side = 'me'): Side => (isLinked(session) ? 'me' : asked)

/** As on one phone: a linked one pays for both sides too, until the other one sends its own entries. */
export const asUnlinked = (battle: Battle): Battle => ({
  ...battle,
  session: withFields(battle.session, { roomCode: undefined }),
})

const withCp = (score: SideScore, cp: number): SideScore => (score.cp === cp ? score : { ...score, cp })

/** The ledger with the totals that follow from it. */
export const withTotals = ({ session }: Battle, cpLog: CpLogEntry[]): SessionPatch => ({
  cpLog,
  me: withCp(session.me, cpTotal(cpLog, 'me')),
  // The other phone counts its own side.
  ...(!isLinked(session) && { opponent: withCp(session.opponent, cpTotal(cpLog, 'opponent')) }),
})

/** A battle of which nothing has been played. */
export const UNPLAYED = {
  round: 1,
  phase: 'command',
  secondaryEvents: [],
  dismissedTriggers: [],
  me: { primary: 0, secondary: 0, cp: 0 },
  opponent: { primary: 0, secondary: 0, cp: 0 },
  primaryByRound: { me: [], opponent: [] },
  cpLog: [],
} satisfies Partial<BattleSession>

/** Stands in for the battle where none is open, so that no view has to ask. */
export const NO_SESSION: BattleSession = {
  ...UNPLAYED,
  startedAt: '',
  activeTurn: 'me',
  firstTurn: 'me',
  pointsLimit: 0,
}
