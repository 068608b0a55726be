import { memoize } from '@/basics/memoize'
import type { Stratagem } from '@/w40k/data/records'
import { PHASE_IDS, type PhaseWindow, phaseFromText } from './phases'

// Works out from the texts of stratagems when they may be used, and sorts them by that.

type Timed = Pick<Stratagem, 'when' | 'turn'>
type Turn = PhaseWindow['turn']

const ANY_PHASE = /\bany phase\b/i
const EVERY_PHASE = /\bany phase\b|\bany of (?:your|the) phases\b/i
const OWNER = "(?:your opponent['’]?s|either player['’]?s?|your|the)"
const PHASE = '(command|movement|shooting|charge|fight)'
const TWO_PHASES = new RegExp(String.raw`(?:\b(${OWNER})\s+)?\b${PHASE}\s*/\s*${PHASE}\s+phase\b`, 'i')
const MOMENT =
  /,\s*(?:(?:right|just|immediately) (?:after|before)|after|before|when|as|while|each time)\b[\s\S]*$/i

function ownerIn(text: string): Turn | undefined {
  if (/your opponent['’]?s/i.test(text)) return 'opponent'
  if (/either player/i.test(text)) return 'either'
  return /\byour\b/i.test(text) ? 'your' : undefined
}

/** The first sentence without the trigger at its end: ", just after an enemy unit has shot". */
const timingClause = (text: string) =>
  text
    .replace(/\.\s[\s\S]*$/, '.')
    .replace(MOMENT, '')
    .trim()

const phaseIn = (text: string): PhaseWindow['phase'] => {
  const phase = phaseFromText(text)
  return phase === 'round-start' ? 'command' : phase
}

function alternatives(clause: string, turn: Turn): PhaseWindow[] {
  let owner: Turn | undefined
  return clause.split(/\s+or\s+/i).flatMap((alternative) => {
    const pieces = alternative.split(',')
    const piece = (pieces.find((part) => /\b(?:phase|step)\b/i.test(part)) ?? pieces[0] ?? '').trim()
    const phase = phaseFromText(/phase|step/i.test(piece) ? piece : `${piece} phase`)
    if (!phase || phase === 'round-start') return []
    const own = ownerIn(piece)
    owner = own ?? owner
    const anyones = !own && /^(?:in |during )?the\b/i.test(piece)
    return [{ phase, turn: anyones ? 'either' : (owner ?? turn) }]
  })
}

const EXCEPT = new RegExp(
  String.raw`\bany phase (?:except|\(excluding) (?:an?|the|your) ${PHASE} phase\b`,
  'i',
)

/** The phases and turns in which a stratagem may be used; always at least one. */
export function stratagemWindows({ when = '', turn = 'either' }: Timed): [PhaseWindow, ...PhaseWindow[]] {
  const [, except] = EXCEPT.exec(when) ?? []
  if (except) {
    const phases = PHASE_IDS.filter((phase) => phase !== except.toLowerCase() && phase !== 'end')
    return phases.map((phase) => ({ phase, turn })) as [PhaseWindow, ...PhaseWindow[]]
  }
  const anyPhase = ANY_PHASE.test(when)
  const [, words = '', first, second] = (!anyPhase && TWO_PHASES.exec(when)) || []
  if (first && second && first.toLowerCase() !== second.toLowerCase()) {
    const owner = ownerIn(words) ?? (words.toLowerCase() === 'the' ? 'either' : turn)
    return [
      { phase: phaseIn(`${first} phase`), turn: owner },
      { phase: phaseIn(`${second} phase`), turn: owner },
    ]
  }
  const clause = timingClause(when)
  const [one, two, ...more] =
    /\bor\b/i.test(clause) && !ANY_PHASE.test(clause) ? alternatives(clause, turn) : []
  if (one && two) return [one, two, ...more]
  const owner = clause.includes(',') ? undefined : ownerIn(clause)
  return [{ phase: anyPhase ? null : phaseIn(when), turn: owner ?? turn }]
}

const TURNS: readonly Turn[] = ['your', 'either', 'opponent']

/** Position in the turn of the first phase in which the stratagem may be used; -1 if it may be used in every phase. */
export function phaseRank(stratagem: Stratagem): number {
  if (EVERY_PHASE.test(stratagem.when ?? '')) return -1
  const places = stratagemWindows(stratagem).flatMap(({ phase }) => (phase ? [PHASE_IDS.indexOf(phase)] : []))
  return Math.min(PHASE_IDS.length, ...places)
}

/**
 * Position of a stratagem in sorted lists, by turn and then by phase. Cached, because its text has to be parsed for
 * that.
 */
const rank = memoize(
  (stratagem: Stratagem) => TURNS.indexOf(stratagem.turn ?? 'either') * 10 + phaseRank(stratagem),
)

/** Your turn first, the opponent's last; within a turn by phase, then by name. */
export const byTurnThenPhase = (a: Stratagem, b: Stratagem): number =>
  rank(a) - rank(b) || a.name.localeCompare(b.name)
