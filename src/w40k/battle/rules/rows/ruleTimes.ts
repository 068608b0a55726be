import type { TurnKind } from '@/datasheets/turns'
import { CORE_STRATAGEMS } from '@/w40k/data/coreStratagems'
import { PHASE_IDS, type PhaseId } from '@/w40k/data/phases'
import type { Stratagem } from '@/w40k/data/records'
import { sentencesIn } from '@/w40k/lists/rules/phrases'
import type { PhaseTrigger } from '../../force'
import { stratagemRules } from './stratagemVerdicts'

/** A phase in which a rule can be used or needs attention, as read from its text. */
export type RuleTime = Pick<
  PhaseTrigger,
  'phase' | 'turn' | 'timing' | 'prompt' | 'rounds' | 'fromPoints' | 'closesRound'
>

const PHASE = '(?:command|movement|shooting|charge|fight)'
const ORDINAL = '(?:first|second|third|fourth|fifth)'
const ORDINALS = `(?:(${ORDINAL}(?:(?:, | or | and |, and )${ORDINAL})*) )?`
const OWNER = "(your opponent's|your|either player's|each player's|each|any|the|an?)"

/**
 * Matches a phase that a rule names, but not "your next Command phase", which is still to come. The first group catches
 * "until the end of your Command phase", which only ends an effect.
 */
const NAMED_PHASE = new RegExp(
  String.raw`(until (?:the )?)?\b(in|during|start of|end of|ends|step of|or of|or|and) ${OWNER} ${ORDINALS}(${PHASE}(?:(?:, | or | and )${PHASE})*) (?:phase|step)\b`,
  'gi',
)
const STEP = /\bin (your opponent's|your) (battle-shock|reinforcements) step\b/i
/** Rules that are due before the first turn. The app shows them when the first battle round begins. */
const BATTLE_START =
  /\bAt the start of the battle,(?! before\b)|\bBefore the first turn begins\b|\bis first set up\b/
const ROUND_START = new RegExp(String.raw`\b(until (?:the )?)?start of the ${ORDINALS}battle rounds?\b`, 'i')
const TURN_START = /\bat the start of (your opponent's|your|each player's) turn\b/i
const TURN_END = new RegExp(String.raw`(until (?:the )?)?\bend of ${OWNER} turn\b`, 'i')
const ROUND_END = /\bIf the round ends\b/
const ROUNDS_ON = new RegExp(String.raw`\bfrom the (${ORDINAL}) battle round on\b`, 'i')

/** Phases and stratagems that a sentence mentions only as a comparison, as something past or as not allowed. */
const ASIDES =
  /\byou cannot use the [^.]*|\bas (?:it would )?in (?:your|the) \w+ phase\b(?: or in the \w+ phase\b)?|\bin a turn in which [^.,]*/gi

const PHASES = PHASE_IDS.filter((phase) => phase !== 'end')
const everyPhase = (timing?: RuleTime['timing']): RuleTime[] =>
  PHASES.map((phase) => ({ phase, turn: 'either', ...(timing && { timing }) }))
const SHOOTING: RuleTime = { phase: 'shooting', turn: 'your' }
const FIGHT: RuleTime = { phase: 'fight', turn: 'either' }
const SHOT_AT: RuleTime = { phase: 'shooting', turn: 'opponent' }
const MOVING: RuleTime = { phase: 'movement', turn: 'your' }
const MOVED_AT: RuleTime = { phase: 'movement', turn: 'opponent' }
/** With Rapid Ingress, units can also arrive in the opponent's turn, but not in the first round. */
const INGRESSED: RuleTime = { ...MOVED_AT, rounds: [2, 3, 4, 5] }
const CHARGING: RuleTime = { phase: 'charge', turn: 'your' }
const CHARGED_AT: RuleTime = { phase: 'charge', turn: 'opponent' }
const ANY_ROLL = [MOVING, { ...SHOOTING, turn: 'either' }, CHARGING, FIGHT] as const

/** Events that imply a phase without naming it. The first match counts. */
const EVENTS: readonly [RegExp, readonly RuleTime[]][] = [
  [/\bstart of (?:any|a) phase\b/i, everyPhase('start')],
  [/\bend of (?:any|each) phase\b/i, everyPhase('end')],
  [/\bin any phase\b/i, everyPhase()],
  [/\b(?:is|are) picked to shoot or fight\b|\bhas shot or fought\b|\bshoots or fights\b/i, [SHOOTING, FIGHT]],
  [
    /\bwhen(?:ever)? [^.]*\bmakes a Dark Pact\b|\bthat makes a Dark Pact can\b|\bLeadership test of a Dark Pact\b/i,
    [SHOOTING, FIGHT],
  ],
  [/\bis an Observer unit\b/, [SHOOTING]],
  [/\bwhen [^.]*\b(?:manifests|attempts) a Ritual\b|\bChannels the Warp\b/i, [SHOOTING]],
  [/\benemy unit\b[^.]* (?:Falls|to Fall|can Fall) Back\b/, [MOVED_AT]],
  [/\benemy units? (?:is set up|arrives|that arrives?|that make an ingress move)\b/i, [MOVED_AT]],
  [/\bpicked for an? [^.]* move or declares a charge\b/i, [MOVING, CHARGING]],
  [/\bpicked (?:to|for an) Advance\b|\bis picked for a Normal\b(?![^.]*\bcharge\b)/i, [MOVING]],
  [
    /\bWhen(?:ever)? (?:the|this) (?:unit|model) makes a Normal\b|\b[Ww]henever this unit Remains Stationary\b|\bWhen (?:this|the equipped model's) unit Falls Back\b/,
    [MOVING],
  ],
  [/\bmakes an ingress move in your turn\b|\bAfter a TRANSPORT made a Normal\b/i, [MOVING]],
  [
    /\bwhen (?:this|the equipped|a friendly(?: [^.,]*?)?) (?:unit|model)(?:'s unit)? (?:arrives|is set up|makes an ingress move)\b/i,
    [MOVING, INGRESSED],
  ],
  [
    /\bFor (?:its|this unit's) ingress moves?\b|\bfriendly [^.]* that arrives? [^.]* (?:set up|keep)\b/,
    [MOVING],
  ],
  [/\bfriendly [^.,]*\bunit that arrives (?:as|by)\b/i, [MOVING, INGRESSED]],
  [/\bwhen (?:one of your|a friendly|the equipped)\b[^.,]*\bdisembarks from\b/i, [MOVING]],
  [
    /\benemy unit has shot\b|\benemy unit [^.,]{0,90}\bis picked to shoot\b|\bwhen a ranged attack targets\b/i,
    [SHOT_AT],
  ],
  [
    /\bunit is picked as a target\b|\bbecomes the target of an attack\b|\benemy unit has picked its targets\b|\bwhen an attack targets\b/i,
    [SHOT_AT, FIGHT],
  ],
  [
    /\benemy unit (?:picks [^.,]* as a|can) target\b|\benemy unit (?:[^.,]* targets it|targets this unit)\b/i,
    [SHOT_AT, FIGHT],
  ],
  [
    /\b(?:is|are) picked to shoot\b|\b(?:after|once) [^.,]* has shot\b|\bhas fired this weapon\b/i,
    [SHOOTING],
  ],
  [/^When(?:ever)? (?!an enemy)[^.,]* shoots\b/, [SHOOTING]],
  [/\b(?:is|are) picked to fight\b|\b(?:after|once) [^.,]* has fought\b/i, [FIGHT]],
  [/^When(?:ever)? (?!an enemy)[^.,]* fights\b/, [FIGHT]],
  [
    /\bmelee attacks?(?: of this unit)? destroys?\b|\bfinished its melee attacks\b|\bdestroys (?:an enemy unit )?with a melee attack\b|\battacks destroy [\w ]+ in a fight\b/i,
    [FIGHT],
  ],
  [/\bdestroyed before (?:it|its unit) has fought\b/i, [FIGHT]],
  [/\ban enemy unit declares a charge\b|\bCharge rolls? of (?:an )?enemy units?\b/i, [CHARGED_AT]],
  [/\bdeclares a charge\b/i, [CHARGING]],
  [
    /\bfirst time (?:in a battle round )?that [^.]* is destroyed\b|\bfails a saving throw\b|\bhas to save\b/i,
    [SHOT_AT, FIGHT],
  ],
  // Not "attacks that are allocated to": that describes a permanent effect, such as less Damage.
  [/\battack (?:that )?is allocated to\b|\battacks are allocated to\b/i, [SHOT_AT, FIGHT]],
  [
    /\b(?:this model|a model of this unit) is destroyed, roll\b|\bfor each (?!enemy)[^.,]{1,60} that is destroyed\b/i,
    [SHOT_AT, FIGHT],
  ],
  [
    /\b(?:when(?:ever)?|each time) (?:a friendly [^.,]*|one of your [^.,]*|the equipped model|it) is destroyed\b|\benemy unit that destroys one of your\b/i,
    [SHOT_AT, FIGHT],
  ],
  [/\bphase in which (?:this|the equipped) model was destroyed\b/i, [SHOT_AT, FIGHT]],
  [/\b(?:once the attacking unit has finished|after an enemy unit has attacked)\b/i, [SHOT_AT, FIGHT]],
  [/\bafter (?:a|its) saving throw\b/i, [SHOT_AT, FIGHT]],
  [
    /\b(?:when(?:ever)?|each time) [^.]*\b(?:destroys? an enemy|an enemy unit is destroyed)\b/i,
    [SHOOTING, FIGHT],
  ],
  [
    /\bWhenever it destroys a\b|\bfirst time in a turn [^.]* destroy a\b|\bto destroy an enemy\b/,
    [SHOOTING, FIGHT],
  ],
  [/\b(?:each|every) [^.]* that (?:[^.]* destroys\b|is destroyed within\b)/i, [SHOOTING, FIGHT]],
  [/\bis destroyed, (?:you can )?pick another\b|\b(?:target|your hatred) is destroyed\b/i, [SHOOTING, FIGHT]],
  [/\benemy unit\b[^.]* fails a Battle-shock test\b/i, [{ phase: 'command', turn: 'opponent' }]],
  [
    /\bthis (?:unit|model) or an enemy unit ends a move\b/i,
    [
      { phase: 'movement', turn: 'either' },
      { phase: 'charge', turn: 'either' },
    ],
  ],
  [/\benemy unit ends a move\b/i, [MOVED_AT, CHARGED_AT]],
  [/\bre-roll a Battle-shock test\b/i, [{ phase: 'command', turn: 'your' }]],
  [/\bone Hit roll\b[^.]* or (?:one )?saving throw\b/i, [{ ...SHOOTING, turn: 'either' }, FIGHT]],
  [
    /\bone Hit roll(?:, (?:one )?Wound roll)? or\b|\bre-roll one Hit roll, one Wound\b|\ba Hit roll or a Wound roll\b/i,
    [SHOOTING, FIGHT],
  ],
  [/\b(?:each|next|your) Blessings of Khorne\b/, [{ phase: 'round-start', turn: 'either' }]],
  [/\bre-roll one Hit, Wound\b|\bAfter an Advance, Hit\b/, ANY_ROLL],
  [/\bBefore you roll dice for a unit\b|\bperform(?:s|ed) an Act of Faith\b/, ANY_ROLL],
  [/\bopponent (?:uses|has used) a Stratagem\b/i, everyPhase()],
  [
    /\b(?:use a Stratagem on|a Stratagem (?:that|used|costs?|can)|Stratagems (?:cost|that) your opponent)\b/i,
    everyPhase(),
  ],
]

const MOVE = '(?:Normal|Advance|Fall Back|Charge|ingress)'
const MOVE_ENDS = new RegExp(
  String.raw`\b(?:ends|has ended|has made) an? (${MOVE}(?:(?:, | or )${MOVE})*) move\b`,
)
const CLAUSE_START = /,|\b(?:when|whenever|after|once)\b/i

/** For a rule such as "after it ends a Charge move": the phase of that move, in the turn of the player who makes it. */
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

/** The battle rounds from `first` on; empty for the first round, since the rule then applies in all of them. */
export const roundsStartingAt = (first: number): Pick<RuleTime, 'rounds'> =>
  first > 1 ? { rounds: ROUNDS.map((_, at) => at + 1).slice(first - 1) } : {}

/** In "At the start of your Shooting phase or of the Fight phase", the start applies to both phases. */
const JOINED = /^(?:or of|or|and)$/i

const timingOf = (moment = ''): Pick<RuleTime, 'timing'> => {
  const word = moment.toLowerCase()
  if (word.startsWith('start')) return { timing: 'start' }
  return word.startsWith('end') ? { timing: 'end' } : {}
}

/** A rule that makes stratagems cheaper is due when those stratagems can be used. */
const stratagemTimes = (sentence: string, stratagems: readonly Stratagem[]): RuleTime[] =>
  /\bStratagems? (?:then )?costs? (?:you )?\dCP\b|\bStratagem on\b|\btarget this unit with\b|\buse (?:the )?(?:[A-Z][\w-]* |or ){1,6}(?:on|for \dCP less)\b|\bfires with the\b|^With the [\w ]+ Stratagem\b/.test(
    sentence,
  )
    ? stratagems
        .filter(({ name }) => sentence.includes(name))
        .map(stratagemRules)
        .flatMap(({ windows, fromRound }) =>
          windows.flatMap(({ phase, turn }) =>
            phase ? [{ phase, turn, ...roundsStartingAt(fromRound) }] : everyPhase(),
          ),
        )
    : []

function timesIn(text: string, stratagems: readonly Stratagem[]): RuleTime[] {
  const sentence = text.replace(ASIDES, '')
  const times: RuleTime[] = []
  const [, firstRound = ''] = ROUNDS_ON.exec(sentence) ?? []
  for (const [, until, moment = '', owner, ordinals, phases = ''] of sentence.matchAll(NAMED_PHASE)) {
    if (until) continue
    const named = PHASE_IDS.filter((id) => phases.toLowerCase().includes(id))
    const { timing } = JOINED.test(moment) ? (times.at(-1) ?? {}) : timingOf(moment)
    const about = {
      turn: turnOf(owner),
      ...(timing && { timing }),
      ...roundsOf(ordinals),
      ...roundsStartingAt(ROUNDS.indexOf(firstRound.toLowerCase()) + 1),
    }
    times.push(...named.map((phase): RuleTime => ({ phase, ...about })))
  }
  const [, whose, step] = STEP.exec(sentence) ?? []
  if (step) times.push({ phase: step.startsWith('B') ? 'command' : 'movement', turn: turnOf(whose) })
  const [, mover] = TURN_START.exec(sentence) ?? []
  if (mover) times.push({ phase: 'command', turn: turnOf(mover), timing: 'start' })
  if (BATTLE_START.test(sentence)) times.push({ phase: 'round-start', turn: 'either', rounds: [1] })
  const round = ROUND_START.exec(sentence)
  if (round && !round[1]) times.push({ phase: 'round-start', turn: 'either', ...roundsOf(round[2]) })
  const end = TURN_END.exec(sentence)
  if (end && !end[1]) times.push({ phase: 'end', turn: turnOf(end[2]) })
  if (ROUND_END.test(sentence)) times.push({ phase: 'end', turn: 'either', closesRound: true })
  if (!times.length) times.push(...stratagemTimes(sentence, stratagems))
  // Add the Fight phase for texts such as "shot in your Shooting phase, or fought".
  if (times.length)
    return /, or (?:has )?fought\b|\bphase or to fight\b/.test(sentence) ? [...times, FIGHT] : times
  const event = EVENTS.find(([words]) => words.test(sentence))
  return event ? [...event[1]] : moveTimes(sentence)
}

// ---- What the player has to do ----

const CHOICE = /\b(?:choose|pick|select|decide|call|declare)\b/i
const TASK =
  /\b(?:can|must|rolls?|gains?|receives?|takes?|issues?|reanimates?|regains?|heals?|counts?|spends?|suffers?|gives?|brings?|joins?|due)\b/i

/**
 * Decides whether the player is prompted when a rule is due. Rules that apply throughout a Movement, Shooting, Charge
 * or Fight phase need no prompt, since they are hard to miss.
 */
function promptOf(sentence: string, { phase, timing }: RuleTime): Pick<RuleTime, 'prompt'> {
  if (!timing && phase !== 'command' && phase !== 'round-start' && phase !== 'end') return {}
  if (CHOICE.test(sentence)) return { prompt: 'choice' }
  return TASK.test(sentence) ? { prompt: 'reminder' } : {}
}

// ---- All times named in a rule's text ----

const merged = (one: RuleTime, other: RuleTime): RuleTime => ({
  phase: one.phase,
  turn: one.turn === other.turn ? one.turn : 'either',
  ...(one.timing && one.timing === other.timing && { timing: one.timing }),
  ...((one.prompt ?? other.prompt) && { prompt: one.prompt ?? other.prompt }),
  ...(one.rounds && { rounds: one.rounds }),
  ...(one.closesRound && other.closesRound && { closesRound: true }),
})

/** Introduces a list of options, which apply only once chosen. */
const OPTIONS = /\bof (?:the following|these)\b/i
/** Some options are chosen only when they are used, so each has its own timing. */
const USED_LATER = /\bused? one of these\b/i

/**
 * When a rule is due: one entry for each phase and set of rounds, in the order of the text. `stratagems` are those that
 * the text may name.
 */
export function ruleTimes(text: string, stratagems: readonly Stratagem[] = CORE_STRATAGEMS): RuleTime[] {
  const times = new Map<string, RuleTime>()
  for (const sentence of sentencesIn(text)) {
    const found = timesIn(sentence, stratagems)
    for (const moment of found) {
      // A rule that is due in every phase gets no prompt, as it would pop up in each of them.
      const prompt = found.length < PHASES.length ? promptOf(sentence, moment) : {}
      const time = { ...moment, ...prompt }
      const key = [time.phase, ...(time.rounds ?? [])].join()
      const known = times.get(key)
      times.set(key, known ? merged(known, time) : time)
    }
    if (times.size && OPTIONS.test(sentence) && !USED_LATER.test(sentence)) break
  }
  return [...times.values()]
}
