import { trk } from '@/i18n/tr'
import type { BattlePosition, CpLogEntry } from '../../records'

// How often a side can use one stratagem.

interface Limit {
  /** Matches the limit in the stratagem's texts. */
  printed?: RegExp
  tag?: string
  /** Whether a use counts against the limit at that moment. */
  counts(use: CpLogEntry, at: BattlePosition): boolean
  /** Shown in place of the stratagem's button once the limit is reached. `why` is the reason, shown below it. */
  label: string
  why: string
}

const isInTurn = (use: CpLogEntry, at: BattlePosition) => use.round === at.round && use.turn === at.activeTurn
export const isInPhase = (use: CpLogEntry, at: BattlePosition): boolean =>
  isInTurn(use, at) && use.phase === at.phase

/** If a stratagem's text names several of these limits, the topmost one applies. */
const LIMITS = {
  battle: {
    printed: /once per battle(?!\s*round)/i,
    tag: trk('ONCE PER BATTLE'),
    counts: () => true,
    label: trk('USED THIS BATTLE'),
    why: trk('Once per battle.'),
  },
  round: {
    printed: /once per battle round/i,
    tag: trk('ONCE PER ROUND'),
    counts: (use, at) => use.round === at.round,
    label: trk('USED THIS ROUND'),
    why: trk('Once per battle round.'),
  },
  turn: {
    printed: /once per turn/i,
    tag: trk('ONCE PER TURN'),
    counts: isInTurn,
    label: trk('USED THIS TURN'),
    why: trk('Once per turn.'),
  },
  /** Applies to every Stratagem, on top of any printed limit. */
  phase: {
    counts: isInPhase,
    label: trk('USED THIS PHASE'),
    why: trk('The same stratagem cannot be used twice in a phase.'),
  },
} satisfies Record<string, Limit>

export type StratagemLimit = keyof typeof LIMITS
export const STRATAGEM_LIMITS: Readonly<Record<StratagemLimit, Limit>> = LIMITS

export const STRATAGEM_LIMIT_KINDS = Object.keys(LIMITS) as StratagemLimit[]
