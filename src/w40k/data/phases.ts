export const PHASE_IDS = ['command', 'movement', 'shooting', 'charge', 'fight', 'end'] as const

export type PhaseId = (typeof PHASE_IDS)[number]

/** When a rule may be used: whose turn it is, and in which phase; null stands for every phase. */
export interface PhaseWindow {
  phase: PhaseId | null
  turn: 'your' | 'opponent' | 'either'
}

export const isPhaseId = (value: unknown): value is PhaseId => PHASE_IDS.includes(value as PhaseId)

export const nextPhase = (phase: string): PhaseId | null =>
  isPhaseId(phase) ? (PHASE_IDS[PHASE_IDS.indexOf(phase) + 1] ?? null) : null

export const prevPhase = (phase: string): PhaseId | null =>
  isPhaseId(phase) ? (PHASE_IDS[PHASE_IDS.indexOf(phase) - 1] ?? null) : null

const ROUND_START = /start of (?:the |your |the next )?(?:first )?battle round/
const NAMED = /\b(?:(command|movement|shooting|charge|fight) phase|(fight) step)/
const TURN_END = /end of (?:your |the |any player['’]?s? |your opponent['’]?s |either player['’]?s? )?turn/

/**
 * When a rule applies, by its text: at the start of a battle round if it mentions that, or else in the phase that it
 * names first.
 */
export function phaseFromText(text: string | undefined): PhaseId | 'round-start' | null {
  const words = (text ?? '').toLowerCase()
  if (ROUND_START.test(words)) return 'round-start'
  const named = NAMED.exec(words)
  if (named) return (named[1] ?? named[2]) as PhaseId
  if (words.includes('reinforcements step')) return 'movement'
  if (/battle-?shock/.test(words)) return 'command'
  return TURN_END.test(words) ? 'end' : null
}
