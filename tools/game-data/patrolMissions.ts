/*
 * Holds the primary mission of each Combat Patrol box as data: blocks that say in which rounds and
 * when points are scored, each with its scoring lines. Small helpers build it up: lines are
 * written as short tuples, turn, command and atTheEnd turn them into blocks, and mission adds the
 * name and the limit for each turn. patrolOf looks missions up by box id and throws if there is
 * none, so a new box needs an entry here before its record can be made.
 */
import type { PrimaryBlock, PrimaryLine, PrimaryMission } from '@/w40k/data/missions'

// The primary mission of each boxed force, by the id of its box.

const ROUNDS: Record<string, number[]> = {
  'Any battle round': [1, 2, 3, 4, 5],
  'First and second battle rounds': [1, 2],
  'Second battle round onwards': [2, 3, 4, 5],
  'Second and third battle rounds': [2, 3],
  'Third battle round onwards': [3, 4, 5],
  'Fourth and fifth battle rounds': [4, 5],
}
/**
 * These strings are both the text of a block and its key in ROUNDS, so they must match a key there
 * letter for letter. ROUNDS accepts any string as a key, so a misspelt one would compile and leave
 * the block without rounds.
 */
const ANY_ROUND = 'Any battle round'
const FROM_SECOND_ROUND = 'Second battle round onwards'
const FROM_THIRD_ROUND = 'Third battle round onwards'

/**
 * Points, condition and, if needed, how the line counts. 'per' scores once for each thing that the
 * text names, 'includesAbove' marks a stricter form of the line before it, and 'cumulative' is for
 * a bonus on top of that line, such as the one for destroying the WARLORD before the third battle
 * round has ended.
 */
type Line = [vp: number, text: string, how?: 'per' | 'cumulative' | 'includesAbove']

/**
 * The third entry becomes a flag of that name: [5, 'Each objective that you control.', 'per']
 * gives { text, vp: 5, per: true }. Without it no flag is added at all. The order of the lines is
 * kept, and it has to be, since 'includesAbove' and 'cumulative' refer to the line before.
 */
const linesOf = (lines: Line[]): PrimaryLine[] =>
  lines.map(([vp, text, how]) => ({ text, vp, ...(how && { [how]: true }) }))

/** A stricter form of the line above: whoever fulfils it also fulfils that line. */
const more = ([vp, text]: Line): Line => [vp, text, 'includesAbove']

/**
 * A block scored at the end of the player's own turn. `round` is shown as it stands and also
 * selects the round numbers, so 'Third battle round onwards' gives 3, 4 and 5.
 */
const turn = (round: string, ...lines: Line[]): PrimaryBlock => ({
  round,
  rounds: ROUNDS[round],
  timing: 'turn',
  when: 'End of your turn',
  lines: linesOf(lines),
})
/**
 * A block scored in the Command phase, except in the fifth battle round, where it moves to the end
 * of the turn; `when` and r5Turn both say so and must agree. A block that never reaches round 5
 * has to override both, as that of askars-wolfpack does for rounds 2 and 3.
 */
const command = (round: string, ...lines: Line[]): PrimaryBlock => ({
  round,
  rounds: ROUNDS[round],
  timing: 'command',
  when: 'End of your Command phase, or of your turn in the fifth battle round',
  r5Turn: true,
  lines: linesOf(lines),
})
/**
 * Has neither `rounds` nor `when`, as it is scored once, after the last round. Its text is not a
 * key of ROUNDS.
 */
const atTheEnd = (...lines: Line[]): PrimaryBlock => ({
  round: 'End of the battle',
  timing: 'endgame',
  lines: linesOf(lines),
})

/**
 * Each mission gets the same limit of 15 points a turn. `texts` is only for missions with a
 * special rule or an action of their own; the others leave both fields out. `satisfies` checks the
 * record here, at the helper, and not only where it is used.
 */
const mission = (
  name: string,
  blocks: PrimaryBlock[],
  texts: Pick<PrimaryMission, 'rules' | 'action'> = {},
) => ({ name, info: { ...texts, perTurnCap: 15, blocks } satisfies PrimaryMission })

/**
 * The lines from here on are shared between missions, so a new wording or value changes each
 * mission that uses them. linesOf makes new objects from them, so the blocks don't share any.
 */
const ONE_OBJECTIVE: Line = [5, 'You control at least one objective.']
/**
 * Wrapped in `more` where it follows ONE_OBJECTIVE, as two objectives include one. In
 * zarkans-daemonkin it follows HOME without `more`, because two objectives need not include the
 * home objective.
 */
const TWO_OBJECTIVES: Line = [5, 'You control at least two objectives.']
const HOME: Line = [5, 'You control your home objective.']
/**
 * After ONE_AWAY this goes through `more`, since the opponent's home objective is itself one other
 * than your own. In coven-of-agonies it stands first and is used as it is.
 */
const ENEMY_HOME: Line = [5, "You control your opponent's home objective."]
const ONE_AWAY: Line = [5, 'You control at least one objective other than your home objective.']
/**
 * With 'per', two expansion objectives are worth 10 points.
 */
const EACH_EXPANSION: Line = [5, 'Each expansion objective that you control.', 'per']
const EACH_OBJECTIVE: Line = [5, 'Each objective that you control.', 'per']
/**
 * Has no 'per', so several destroyed units score no more than one. The turn before is included, so
 * losses in the opponent's turn count too.
 */
const A_KILL: Line = [5, 'An enemy unit was destroyed in this turn or the one before.']
/**
 * Goes into the middle of a sentence, straight after a single unit, as in "You have a unit that is
 * not Battle-shocked within range of your home objective."
 */
const NOT_BATTLE_SHOCKED = 'that is not Battle-shocked'
/**
 * One unit is enough, and more of them add nothing.
 */
const IN_THE_CENTRE: Line = [
  10,
  `You have a unit ${NOT_BATTLE_SHOCKED} within 3" of the centre of the battlefield.`,
]
const IN_THEIR_TERRITORY: Line = [5, `You have a unit ${NOT_BATTLE_SHOCKED} in your opponent's territory.`]

/**
 * Two boxes play this mission and share this one object, so a change made through either entry
 * would show in both. Its lines are worth 10 and 5, together exactly the limit of 15 a turn.
 */
const GOLDEN_THRONE = mission('Defenders of the Golden Throne', [
  command(FROM_SECOND_ROUND, IN_THE_CENTRE, [5, 'Your opponent does not control more objectives than you.']),
])

/**
 * The keys must equal the box ids; the type accepts any string, so a wrong key only shows when
 * patrolOf throws. Lines made with `more` must stay right below the line they include: in
 * sanctuary-guardians, three objectives include two, and two include one. Blocks that fit none of
 * the helpers are written out, like the one in prism-of-zadophon, which scores when a Ritual is
 * bound and has no `timing`.
 */
export const PATROL_MISSIONS: Record<string, { name: string; info: PrimaryMission }> = {
  'purge-corps-deltic-9': mission(
    'Complete Annihilation',
    [
      turn(FROM_SECOND_ROUND, ONE_OBJECTIVE, more(TWO_OBJECTIVES)),
      atTheEnd([15, 'Each chosen enemy unit that is destroyed.', 'per']),
    ],
    {
      rules:
        'When the battle starts, you choose one enemy unit, then your opponent chooses another one of them.',
    },
  ),
  'draydens-lance': mission('For Cadia!', [
    turn(FROM_SECOND_ROUND, ONE_OBJECTIVE, more(TWO_OBJECTIVES)),
    turn(ANY_ROUND, [5, `No enemy unit ${NOT_BATTLE_SHOCKED} is in your territory.`]),
  ]),
  'sudden-dawn-cadre': mission('Expansionary Campaign', [
    turn(
      'First and second battle rounds',
      [10, 'You control at least one expansion objective.'],
      [15, 'You control at least two expansion objectives.'],
    ),
    turn(
      FROM_THIRD_ROUND,
      [5, 'You control at least one expansion objective.'],
      [10, 'You control at least two expansion objectives.'],
    ),
  ]),
  'callous-blades': mission('Grandiose Slaughter', [
    turn(FROM_SECOND_ROUND, [5, 'You control an objective that you did not control when the turn started.']),
    turn(
      ANY_ROUND,
      [10, 'The enemy WARLORD was destroyed in this turn or the one before.'],
      [10, 'The third battle round has not ended yet.', 'cumulative'],
    ),
    atTheEnd(EACH_OBJECTIVE),
  ]),
  'coven-of-agonies': mission('Architects of Agony', [
    turn(FROM_SECOND_ROUND, ENEMY_HOME, [5, 'You control at least one expansion objective.']),
    turn(ANY_ROUND, A_KILL),
  ]),
  'sanguinary-spearhead': mission('Strike from on High', [
    command(FROM_SECOND_ROUND, EACH_EXPANSION),
    command(FROM_THIRD_ROUND, IN_THE_CENTRE),
  ]),
  'amonhotekhs-guard': mission(
    'Dynastic Reclamation',
    [
      command(
        FROM_SECOND_ROUND,
        [5, 'You control at least one chosen objective.'],
        more([5, 'You control both of them.']),
      ),
      turn(ANY_ROUND, [
        5,
        'In this turn or the one before, an enemy unit was destroyed that began the phase within range of an objective.',
      ]),
    ],
    { rules: 'When the battle starts, you choose one objective, then your opponent chooses another one.' },
  ),
  'the-vengeful-brethren': mission('Seize their Strongholds', [
    command(FROM_SECOND_ROUND, HOME, ONE_AWAY, [5, 'You control more objectives than your opponent.']),
  ]),
  'prism-of-zadophon': mission('Cult Ritual', [
    {
      round: FROM_SECOND_ROUND,
      rounds: ROUNDS[FROM_SECOND_ROUND],
      when: 'Once per turn, when you bind a Ritual',
      lines: linesOf([[10, 'You bound an objective that you had not bound before.']]),
    },
    atTheEnd(EACH_OBJECTIVE),
  ]),
  'tristraens-gilded-blades': GOLDEN_THRONE,
  'aquilan-wing': GOLDEN_THRONE,
  'aquilan-talon': mission('Open the Way', [
    command(
      FROM_SECOND_ROUND,
      [
        2,
        `A unit ${NOT_BATTLE_SHOCKED} is wholly in your territory, more than 6" from your opponent's.`,
        'per',
      ],
      [
        4,
        `A unit ${NOT_BATTLE_SHOCKED} is wholly in your opponent's territory, more than 6" from yours.`,
        'per',
      ],
    ),
  ]),
  'sanctuary-guardians': mission('On Holy Ground', [
    turn(
      FROM_SECOND_ROUND,
      [5, `You have a unit ${NOT_BATTLE_SHOCKED} within range of your home objective.`],
      ONE_OBJECTIVE,
      more(TWO_OBJECTIVES),
      more([5, 'You control at least three objectives.']),
    ),
  ]),
  'askars-wolfpack': mission('Encircle and Destroy', [
    {
      ...command('Second and third battle rounds', EACH_EXPANSION),
      when: 'End of your Command phase',
      r5Turn: undefined,
    },
    command('Fourth and fifth battle rounds', [10, 'Each home objective that you control.', 'per']),
  ]),
  'frenzied-reavers': mission('Indiscriminate Butchery', [
    command(
      FROM_SECOND_ROUND,
      [5, 'You control two expansion objectives.'],
      [5, 'One of your CHARACTER units controls an objective.'],
    ),
    turn(ANY_ROUND, [
      5,
      'In this turn or the one before, an enemy unit was destroyed that had lost a wound to one of your CHARACTER units in the same turn.',
    ]),
  ]),
  'inquisitors-hand': mission('Inquisitorial Sanction', [
    turn(FROM_SECOND_ROUND, ONE_OBJECTIVE, more(TWO_OBJECTIVES)),
    turn(ANY_ROUND, [10, 'Each enemy CHARACTER destroyed in this turn or the one before.', 'per']),
    atTheEnd([10, 'No enemy CHARACTER is left.']),
  ]),
  ardmob: mission("Duff 'em Up!", [
    command(FROM_SECOND_ROUND, ONE_AWAY, more(ENEMY_HOME)),
    turn(ANY_ROUND, A_KILL),
  ]),
  'assault-force': mission('Honour the Chapter', [
    command(
      FROM_SECOND_ROUND,
      [5, 'You control an objective, and your opponent does not control more than you.'],
      [10, 'You control at least two objectives other than your home objective.'],
    ),
  ]),
  'claw-of-ascension': mission('Slay the Oppressors', [
    turn(FROM_THIRD_ROUND, [5, 'Each objective that you control, other than your home objective.', 'per']),
    atTheEnd([15, 'The enemy WARLORD is destroyed.']),
  ]),
  'crowes-sanctifiers': mission(
    'Purification',
    [atTheEnd(EACH_OBJECTIVE, [10, 'Each objective that your army has sanctified.', 'per'])],
    {
      action:
        'SANCTIFICATION. STARTS: The start of your Shooting phase. UNITS: One unit of yours within range of an objective that is not sanctified yet. USE LIMIT: Once a turn. COMPLETES: End of your next Command phase, or of the battle if that comes first. EFFECT: Unless the unit is Battle-shocked, your army sanctifies that objective.',
    },
  ),
  'zarkans-daemonkin': mission('Shatter the Veil', [
    command(FROM_SECOND_ROUND, HOME, TWO_OBJECTIVES),
    turn(FROM_SECOND_ROUND, [
      5,
      `You have a unit ${NOT_BATTLE_SHOCKED} within 12" of the centre of the battlefield, and your opponent has none within 6" of it.`,
    ]),
  ]),
  'vow-sworn-of-vedrenn': mission(
    'Uphold Your Vows',
    [
      turn(ANY_ROUND, [5, 'Each enemy CHARACTER destroyed in this turn or the one before.', 'per']),
      atTheEnd([10, 'Each objective that your army has blessed.', 'per'], [5, 'No enemy CHARACTER is left.']),
    ],
    {
      action:
        'HALLOWED GROUND. STARTS: The start of your Shooting phase. UNITS: One unit of yours, not a CHARACTER, within range of an objective that is not blessed yet. USE LIMIT: Once a turn. COMPLETES: End of the turn. EFFECT: Your army blesses that objective.',
    },
  ),
  'bane-slayers-bulwark': mission('For the Kindred', [
    turn(FROM_SECOND_ROUND, IN_THEIR_TERRITORY),
    command(FROM_SECOND_ROUND, EACH_EXPANSION),
  ]),
  'the-vardenghast-swarm': mission('Prepare the Way', [
    turn(ANY_ROUND, [10, `You have a unit ${NOT_BATTLE_SHOCKED} in your opponent's deployment zone.`]),
    command(
      FROM_SECOND_ROUND,
      ONE_AWAY,
      more([5, 'You control at least two objectives other than your home objective.']),
    ),
  ]),
}
