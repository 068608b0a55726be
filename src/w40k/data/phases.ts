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

/** The phase that a rule names first. */
export function phaseFromText(text: string | undefined): PhaseId | 'round-start' | null {
  const words = (text ?? '').toLowerCase()
  if (ROUND_START.test(words)) return 'round-start'
  const named = NAMED.exec(words)
  if (named) return (named[1] ?? named[2]) as PhaseId
  if (words.includes('reinforcements step')) return 'movement'
  if (/battle-?shock/.test(words)) return 'command'
  return TURN_END.test(words) ? 'end' : null
}

const OWNER = "(your opponent['’]?s|either player['’]?s|your|the)"
const PHASE = '(command|movement|shooting|charge|fight)'
const TIMING = new RegExp(
  String.raw`^(?:once per (?:battle round|battle|turn),\s*)?(?:in|during|at the (?:start|end) of)\s+${OWNER}\s+${PHASE}(?:\s+(?:or|and)\s+${PHASE})?\s+phase\b`,
  'i',
)
const FURTHER = new RegExp(
  String.raw`\b(?:or|and)\s+(?:(?:in|during|at)\s+)?(?:the (?:start|end) of\s+)?${OWNER}\s+${PHASE}\s+phase\b`,
  'gi',
)

function turnOf(owner = ''): PhaseWindow['turn'] {
  const word = owner.toLowerCase()
  if (word.startsWith('your opponent')) return 'opponent'
  return word === 'your' ? 'your' : 'either'
}

/** The windows that a rule opens with, where it names several phases; otherwise none. */
export function phaseWindowsFromText(text: string | undefined): PhaseWindow[] {
  const sentence = (text ?? '').trim().replace(/\.\s[\s\S]*$/, '.')
  const opening = TIMING.exec(sentence)
  if (!opening) return []
  const [words, owner, first, second] = opening
  const named = [first, second].map((phase) => [owner, phase])
  for (const [, other, phase] of sentence.slice(words.length).matchAll(FURTHER)) named.push([other, phase])
  const turns = new Map<PhaseId, PhaseWindow['turn']>()
  for (const [whose, phase] of named) {
    if (!phase) continue
    const id = phase.toLowerCase() as PhaseId
    const turn = turnOf(whose)
    turns.set(id, (turns.get(id) ?? turn) === turn ? turn : 'either')
  }
  return turns.size > 1 ? [...turns].map(([phase, turn]) => ({ phase, turn })) : []
}
