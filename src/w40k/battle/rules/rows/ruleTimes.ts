import type { TurnKind } from '@/datasheets/turns'
import { CORE_STRATAGEMS } from '@/w40k/data/coreStratagems'
import { PHASE_IDS, type PhaseId } from '@/w40k/data/phases'
import { stratagemWindows } from '@/w40k/data/stratagems'
import { SENTENCES } from '@/w40k/lists/rules/phrases'
import type { PhaseTrigger } from '../../force'

/** A phase in which a rule can be used or asks for something, as its text tells it. */
export type RuleTime = Pick<PhaseTrigger, 'phase' | 'turn' | 'timing' | 'prompt' | 'rounds'>

const PHASE = '(?:command|movement|shooting|charge|fight)'
const ORDINAL = '(?:first|second|third|fourth|fifth)'
const ORDINALS = `(?:(${ORDINAL}(?:(?:, | or | and |, and )${ORDINAL})*) )?`
const OWNER = "(your opponent's|your|either player's|each player's|each|any|the|an?)"

/** "until the end of your Command phase" only ends an effect, and "your next Command phase" is not yet there. */
const NAMED_PHASE = new RegExp(
  String.raw`(until (?:the )?)?\b(in|during|start of|end of|ends|step of|or of|or|and) ${OWNER} ${ORDINALS}(${PHASE}(?:(?:, | or | and )${PHASE})*) (?:phase|step)\b`,
  'gi',
)
const STEP = /\bin (your opponent's|your) (battle-shock|reinforcements) step\b/i
const ROUND_START = new RegExp(String.raw`\b(until (?:the )?)?start of the ${ORDINALS}battle rounds?\b`, 'i')
const TURN_END = new RegExp(String.raw`(until (?:the )?)?\bend of ${OWNER} turn\b`, 'i')

const PHASES = PHASE_IDS.filter((phase) => phase !== 'end')
const everyPhase = (timing?: RuleTime['timing']): RuleTime[] =>
  PHASES.map((phase) => ({ phase, turn: 'either', ...(timing && { timing }) }))
const SHOOTING: RuleTime = { phase: 'shooting', turn: 'your' }
const FIGHT: RuleTime = { phase: 'fight', turn: 'either' }
const SHOT_AT: RuleTime = { phase: 'shooting', turn: 'opponent' }
const MOVING: RuleTime = { phase: 'movement', turn: 'your' }
const MOVED_AT: RuleTime = { phase: 'movement', turn: 'opponent' }

/** Moments that belong to a phase without naming it. */
const EVENTS: readonly [RegExp, readonly RuleTime[]][] = [
  [/\bstart of (?:any|a) phase\b/i, everyPhase('start')],
  [/\bend of (?:any|each) phase\b/i, everyPhase('end')],
  [/\bin any phase\b/i, everyPhase()],
  [/\b(?:is|are) picked to shoot or fight\b|\bhas shot or fought\b/i, [SHOOTING, FIGHT]],
  [/\benemy unit\b[^.]* (?:Falls|to Fall) Back\b/, [MOVED_AT]],
  [/\benemy unit (?:is set up|that arrives from Reserves)\b/i, [MOVED_AT]],
  [/\bpicked (?:to|for an) Advance\b/i, [MOVING]],
  [/\bwhen (?:this|the equipped) (?:unit|model)(?:'s unit)? (?:arrives|is set up)\b/i, [MOVING]],
  [
    /\benemy unit has shot\b|\benemy unit [^.,]{0,90}\bis picked to shoot\b|\bwhen a ranged attack targets\b/i,
    [SHOT_AT],
  ],
  [
    /\bunit is picked as a target\b|\benemy unit has picked its targets\b|\bwhen an attack targets\b/i,
    [SHOT_AT, FIGHT],
  ],
  [/\benemy unit (?:picks [^.,]* as a|can) target\b/i, [SHOT_AT, FIGHT]],
  [/\b(?:is|are) picked to shoot\b|\b(?:after|once) [^.,]* has shot\b/i, [SHOOTING]],
  [/\b(?:is|are) picked to fight\b|\b(?:after|once) [^.,]* has fought\b/i, [FIGHT]],
  [
    /\bmelee attack destroys\b|\bdestroys (?:an enemy unit )?with a melee attack\b|\battacks destroy [\w ]+ in a fight\b/i,
    [FIGHT],
  ],
  [/\bdestroyed before (?:it|its unit) has fought\b/i, [FIGHT]],
  [/\ban enemy unit declares a charge\b/i, [{ phase: 'charge', turn: 'opponent' }]],
  [/\bdeclares a charge\b/i, [{ phase: 'charge', turn: 'your' }]],
  [
    /\bfirst time (?:in a battle round )?that [^.]* is destroyed\b|\bfails a saving throw\b|\ballocated to\b/i,
    [SHOT_AT, FIGHT],
  ],
  [
    /\b(?:this model|a model of this unit) is destroyed, roll\b|\bfor each [\w ]{1,40} model that is destroyed\b/i,
    [SHOT_AT, FIGHT],
  ],
  [/\bphase in which (?:this|the equipped) model was destroyed\b/i, [SHOT_AT, FIGHT]],
  [/\b(?:once the attacking unit has finished|after an enemy unit has attacked)\b/i, [SHOT_AT, FIGHT]],
  [/\bafter (?:a|its) saving throw\b/i, [SHOT_AT, FIGHT]],
  [/\bwhen(?:ever)? [^.]*\b(?:destroys an enemy|an enemy unit is destroyed)\b/i, [SHOOTING, FIGHT]],
  [
    /\bthis (?:unit|model) or an enemy unit ends a move\b/i,
    [
      { phase: 'movement', turn: 'either' },
      { phase: 'charge', turn: 'either' },
    ],
  ],
  [/\benemy unit ends a move\b/i, [MOVED_AT, { phase: 'charge', turn: 'opponent' }]],
  [/\bre-roll a Battle-shock test\b/i, [{ phase: 'command', turn: 'your' }]],
  [/\bone Hit roll(?:, (?:one )?Wound roll)? or\b/i, [SHOOTING, FIGHT]],
  [/\bopponent (?:uses|has used) a Stratagem\b/i, everyPhase()],
  [/\b(?:use a Stratagem on|a Stratagem (?:that|costs?|can))\b/i, everyPhase()],
]

const MOVE = '(?:Normal|Advance|Fall Back|Charge|ingress)'
const MOVE_ENDS = new RegExp(String.raw`\b(?:ends|has ended) an? (${MOVE}(?:(?:, | or )${MOVE})*) move\b`)
const CLAUSE_START = /,|\b(?:when|whenever|after|once)\b/i

/** A move ends in the phase in which it is made, in the turn of the player who makes it. */
function moveTimes(sentence: string): RuleTime[] {
  const found = MOVE_ENDS.exec(sentence)
  if (!found) return []
  const mover = sentence.slice(0, found.index).split(CLAUSE_START).at(-1)!
  const turn = /\benemy (?:unit|model)/i.test(mover) ? 'opponent' : 'your'
  const moves = found[1]!.split(/, | or /)
  const phases = new Set(moves.map((move): PhaseId => (move === 'Charge' ? 'charge' : 'movement')))
  return [...phases].map((phase) => ({ phase, turn }))
}

const turnOf = (owner = ''): TurnKind => {
  const word = owner.toLowerCase()
  if (word.startsWith('your opponent')) return 'opponent'
  return word === 'your' ? 'your' : 'either'
}

const ROUNDS = ['first', 'second', 'third', 'fourth', 'fifth']

function roundsOf(ordinals: string | undefined): Pick<RuleTime, 'rounds'> {
  if (!ordinals) return {}
  const rounds = ROUNDS.flatMap((word, at) => (ordinals.toLowerCase().includes(word) ? [at + 1] : []))
  return { rounds }
}

const timingOf = (moment = ''): Pick<RuleTime, 'timing'> => {
  const word = moment.toLowerCase()
  if (word.startsWith('start')) return { timing: 'start' }
  return word.startsWith('end') ? { timing: 'end' } : {}
}

/** A rule that makes core stratagems cheaper acts when they do. */
const coreStratagemTimes = (sentence: string): RuleTime[] =>
  /\bStratagems? (?:then )?costs? (?:you )?\dCP\b|\bStratagem on\b|\buse (?:[A-Z][\w-]* |or ){1,6}(?:on|for \dCP less)\b|\bfires with the\b/.test(
    sentence,
  )
    ? CORE_STRATAGEMS.filter(({ name }) => sentence.includes(name)).flatMap((stratagem) =>
        stratagemWindows(stratagem).flatMap(({ phase, turn }) => (phase ? [{ phase, turn }] : everyPhase())),
      )
    : []

function timesIn(sentence: string): RuleTime[] {
  const times: RuleTime[] = []
  for (const [, until, moment, owner, ordinals, phases = ''] of sentence.matchAll(NAMED_PHASE)) {
    if (until) continue
    const named = PHASE_IDS.filter((id) => phases.toLowerCase().includes(id))
    const about = { turn: turnOf(owner), ...timingOf(moment), ...roundsOf(ordinals) }
    times.push(...named.map((phase): RuleTime => ({ phase, ...about })))
  }
  const [, whose, step] = STEP.exec(sentence) ?? []
  if (step) times.push({ phase: step.startsWith('B') ? 'command' : 'movement', turn: turnOf(whose) })
  const round = ROUND_START.exec(sentence)
  if (round && !round[1]) times.push({ phase: 'round-start', turn: 'either', ...roundsOf(round[2]) })
  const end = TURN_END.exec(sentence)
  if (end && !end[1]) times.push({ phase: 'end', turn: turnOf(end[2]) })
  if (!times.length) times.push(...coreStratagemTimes(sentence))
  // What happens in a phase that the sentence names has no other one, but for "shot in your Shooting phase, or fought".
  if (times.length) return /, or fought\b/.test(sentence) ? [...times, FIGHT] : times
  const event = EVENTS.find(([words]) => words.test(sentence))
  return event ? [...event[1]] : moveTimes(sentence)
}

// ---- What the player has to do ----

const CHOICE = /\b(?:choose|pick|select|decide|call|declare)\b/i
const TASK =
  /\b(?:can|must|rolls?|gains?|receives?|takes?|issues?|reanimates?|regains?|counts?|spends?|suffers?)\b/i

/** A set moment: the player would miss it. What holds for a whole phase needs no reminder. */
function promptOf(sentence: string, { phase, timing }: RuleTime): Pick<RuleTime, 'prompt'> {
  if (!timing && phase !== 'command' && phase !== 'round-start' && phase !== 'end') return {}
  if (CHOICE.test(sentence)) return { prompt: 'choice' }
  return TASK.test(sentence) ? { prompt: 'reminder' } : {}
}

// ---- A whole text ----

const merged = (one: RuleTime, other: RuleTime): RuleTime => ({
  phase: one.phase,
  turn: one.turn === other.turn ? one.turn : 'either',
  ...(one.timing && one.timing === other.timing && { timing: one.timing }),
  ...((one.prompt ?? other.prompt) && { prompt: one.prompt ?? other.prompt }),
  ...(one.rounds && other.rounds && { rounds: [...new Set([...one.rounds, ...other.rounds])] }),
})

/** What comes after it is in force only once it was chosen. */
const OPTIONS = /\bof (?:the following|these)\b/i

/** One time for each phase, in the order in which the text names them. */
export function ruleTimes(text: string): RuleTime[] {
  const times = new Map<PhaseId | 'round-start', RuleTime>()
  for (const sentence of SENTENCES(text)) {
    const found = timesIn(sentence)
    for (const moment of found) {
      // A rule for every phase would open each of them with a pop-up.
      const prompt = found.length < PHASES.length ? promptOf(sentence, moment) : {}
      const time = { ...moment, ...prompt }
      const known = times.get(time.phase)
      times.set(time.phase, known ? merged(known, time) : time)
    }
    if (times.size && OPTIONS.test(sentence)) break
  }
  return [...times.values()]
}
