/*
 * Turns the windows and ranks parsed from stratagem texts into short phase labels and sorted
 * copies of lists. Both orders end in the same comparison by turn, phase and name.
 */
import { tr, trc } from '@/i18n/tr'
import type { Stratagem } from '@/w40k/data/records'
import { PHASE_IDS, type PhaseId } from './phases'
import { byTurnThenPhase, phaseRank, stratagemWindows } from './stratagems'

// How screens list and tag stratagems.

export type StratagemOrder = 'turn' | 'phase'

/**
 * Functions, so that each word is translated when a label is built and not when the module loads.
 */
const PHASE_WORDS: Record<PhaseId, () => string> = {
  command: () => tr('Command'),
  movement: () => tr('Movement'),
  shooting: () => trc('phase tag', 'Shoot'),
  charge: () => tr('Charge'),
  fight: () => tr('Fight'),
  end: () => tr('End of Turn'),
}

/** The phases of a stratagem as a short label, such as "Shoot / Fight"; undefined if it names none. */
export function stratagemPhaseTag(stratagem: Stratagem): string | undefined {
  // Handled first, because the window of "any phase" has a null phase, which would leave the label
  // empty.
  if (phaseRank(stratagem) < 0) return tr('Any phase')
  const named = new Set(stratagemWindows(stratagem).map(({ phase }) => phase))
  // Filtering `PHASE_IDS` puts the words in its order, whatever order the text names them in.
  const words = PHASE_IDS.filter((id) => named.has(id)).map((id) => PHASE_WORDS[id]())
  return words.length ? words.join(' / ') : undefined
}

const byPhaseThenTurn = (a: Stratagem, b: Stratagem): number =>
  phaseRank(a) - phaseRank(b) || byTurnThenPhase(a, b)

export const inTurnOrder = (stratagems: readonly Stratagem[]): Stratagem[] =>
  [...stratagems].sort(byTurnThenPhase)

export const inStratagemOrder = (stratagems: readonly Stratagem[], order: StratagemOrder): Stratagem[] =>
  order === 'phase' ? [...stratagems].sort(byPhaseThenTurn) : inTurnOrder(stratagems)
