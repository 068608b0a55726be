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

/** The other phone counts its own side, unless it has been gone for long; once it is back, its word replaces this. */
export const countsBoth = ({ session, link }: Battle): boolean => !isLinked(session) || link.handBack

const withCp = (score: SideScore, cp: number): SideScore => (score.cp === cp ? score : { ...score, cp })

/** The ledger with the totals that follow from it. */
export const withTotals = (battle: Battle, cpLog: CpLogEntry[]): SessionPatch => {
  const { me, opponent } = battle.session
  return {
    cpLog,
    me: withCp(me, cpTotal(cpLog, 'me')),
    ...(countsBoth(battle) && { opponent: withCp(opponent, cpTotal(cpLog, 'opponent')) }),
  }
}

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
