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
const ANY = 'Any battle round'
const SECOND = 'Second battle round onwards'
const THIRD = 'Third battle round onwards'

type Line = [vp: number, text: string, how?: 'per' | 'cumulative' | 'includesAbove']

const linesOf = (lines: Line[]): PrimaryLine[] =>
  lines.map(([vp, text, how]) => ({ text, vp, ...(how && { [how]: true }) }))

/** A stricter form of the line above: whoever fulfils it also fulfils that line. */
const more = ([vp, text]: Line): Line => [vp, text, 'includesAbove']

const turn = (round: string, ...lines: Line[]): PrimaryBlock => ({
  round,
  rounds: ROUNDS[round],
  timing: 'turn',
  when: 'End of your turn',
  lines: linesOf(lines),
})
const command = (round: string, ...lines: Line[]): PrimaryBlock => ({
  round,
  rounds: ROUNDS[round],
  timing: 'command',
  when: 'End of your Command phase, or of your turn in the fifth battle round',
  r5Turn: true,
  lines: linesOf(lines),
})
const atTheEnd = (...lines: Line[]): PrimaryBlock => ({
  round: 'End of the battle',
  timing: 'endgame',
  lines: linesOf(lines),
})

const mission = (
  name: string,
  blocks: PrimaryBlock[],
  texts: Pick<PrimaryMission, 'rules' | 'action'> = {},
) => ({ name, info: { ...texts, perTurnCap: 15, blocks } satisfies PrimaryMission })

const ONE: Line = [5, 'You control at least one objective.']
const TWO: Line = [5, 'You control at least two objectives.']
const HOME: Line = [5, 'You control your home objective.']
const ENEMY_HOME: Line = [5, "You control your opponent's home objective."]
const ONE_AWAY: Line = [5, 'You control at least one objective other than your home objective.']
const EACH_EXPANSION: Line = [5, 'Each expansion objective that you control.', 'per']
const EACH_AT_LAST: Line = [5, 'Each objective that you control.', 'per']
const A_KILL: Line = [5, 'An enemy unit was destroyed in this turn or the one before.']
const NO_SHOCK = 'that is not Battle-shocked'
const IN_THE_CENTRE: Line = [10, `You have a unit ${NO_SHOCK} within 3" of the centre of the battlefield.`]
const IN_THEIR_TERRITORY: Line = [5, `You have a unit ${NO_SHOCK} in your opponent's territory.`]

const GOLDEN_THRONE = mission('Defenders of the Golden Throne', [
  command(SECOND, IN_THE_CENTRE, [5, 'Your opponent does not control more objectives than you.']),
])

export const PATROL_MISSIONS: Record<string, { name: string; info: PrimaryMission }> = {
  'purge-corps-deltic-9': mission(
    'Complete Annihilation',
    [turn(SECOND, ONE, more(TWO)), atTheEnd([15, 'Each chosen enemy unit that is destroyed.', 'per'])],
    {
      rules:
        'When the battle starts, you choose one enemy unit, then your opponent chooses another one of them.',
    },
  ),
  'draydens-lance': mission('For Cadia!', [
    turn(SECOND, ONE, more(TWO)),
    turn(ANY, [5, `No enemy unit ${NO_SHOCK} is in your territory.`]),
  ]),
  'sudden-dawn-cadre': mission('Expansionary Campaign', [
    turn(
      'First and second battle rounds',
      [10, 'You control at least one expansion objective.'],
      [15, 'You control at least two expansion objectives.'],
    ),
    turn(
      THIRD,
      [5, 'You control at least one expansion objective.'],
      [10, 'You control at least two expansion objectives.'],
    ),
  ]),
  'callous-blades': mission('Grandiose Slaughter', [
    turn(SECOND, [5, 'You control an objective that you did not control when the turn started.']),
    turn(
      ANY,
      [10, 'The enemy WARLORD was destroyed in this turn or the one before.'],
      [10, 'The third battle round has not ended yet.', 'cumulative'],
    ),
    atTheEnd(EACH_AT_LAST),
  ]),
  'coven-of-agonies': mission('Architects of Agony', [
    turn(SECOND, ENEMY_HOME, [5, 'You control at least one expansion objective.']),
    turn(ANY, A_KILL),
  ]),
  'sanguinary-spearhead': mission('Strike from on High', [
    command(SECOND, EACH_EXPANSION),
    command(THIRD, IN_THE_CENTRE),
  ]),
  'amonhotekhs-guard': mission(
    'Dynastic Reclamation',
    [
      command(
        SECOND,
        [5, 'You control at least one chosen objective.'],
        more([5, 'You control both of them.']),
      ),
      turn(ANY, [
        5,
        'In this turn or the one before, an enemy unit was destroyed that began the phase within range of an objective.',
      ]),
    ],
    { rules: 'When the battle starts, you choose one objective, then your opponent chooses another one.' },
  ),
  'the-vengeful-brethren': mission('Seize their Strongholds', [
    command(SECOND, HOME, ONE_AWAY, [5, 'You control more objectives than your opponent.']),
  ]),
  'prism-of-zadophon': mission('Cult Ritual', [
    {
      round: SECOND,
      rounds: ROUNDS[SECOND],
      when: 'Once per turn, when you bind a Ritual',
      lines: linesOf([[10, 'You bound an objective that you had not bound before.']]),
    },
    atTheEnd(EACH_AT_LAST),
  ]),
  'tristraens-gilded-blades': GOLDEN_THRONE,
  'aquilan-wing': GOLDEN_THRONE,
  'aquilan-talon': mission('Open the Way', [
    command(
      SECOND,
      [2, `A unit ${NO_SHOCK} is wholly in your territory, more than 6" from your opponent's.`, 'per'],
      [4, `A unit ${NO_SHOCK} is wholly in your opponent's territory, more than 6" from yours.`, 'per'],
    ),
  ]),
  'sanctuary-guardians': mission('On Holy Ground', [
    turn(
      SECOND,
      [5, `You have a unit ${NO_SHOCK} within range of your home objective.`],
      ONE,
      more(TWO),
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
      SECOND,
      [5, 'You control two expansion objectives.'],
      [5, 'One of your CHARACTER units controls an objective.'],
    ),
    turn(ANY, [
      5,
      'In this turn or the one before, an enemy unit was destroyed that had lost a wound to one of your CHARACTER units in the same turn.',
    ]),
  ]),
  'inquisitors-hand': mission('Inquisitorial Sanction', [
    turn(SECOND, ONE, more(TWO)),
    turn(ANY, [10, 'Each enemy CHARACTER destroyed in this turn or the one before.', 'per']),
    atTheEnd([10, 'No enemy CHARACTER is left.']),
  ]),
  ardmob: mission("Duff 'em Up!", [command(SECOND, ONE_AWAY, more(ENEMY_HOME)), turn(ANY, A_KILL)]),
  'assault-force': mission('Honour the Chapter', [
    command(
      SECOND,
      [5, 'You control an objective, and your opponent does not control more than you.'],
      [10, 'You control at least two objectives other than your home objective.'],
    ),
  ]),
  'claw-of-ascension': mission('Slay the Oppressors', [
    turn(THIRD, [5, 'Each objective that you control, other than your home objective.', 'per']),
    atTheEnd([15, 'The enemy WARLORD is destroyed.']),
  ]),
  'crowes-sanctifiers': mission(
    'Purification',
    [atTheEnd(EACH_AT_LAST, [10, 'Each objective that your army has sanctified.', 'per'])],
    {
      action:
        'SANCTIFICATION. STARTS: The start of your Shooting phase. UNITS: One unit of yours within range of an objective that is not sanctified yet. USE LIMIT: Once a turn. COMPLETES: End of your next Command phase, or of the battle if that comes first. EFFECT: Unless the unit is Battle-shocked, your army sanctifies that objective.',
    },
  ),
  'zarkans-daemonkin': mission('Shatter the Veil', [
    command(SECOND, HOME, TWO),
    turn(SECOND, [
      5,
      `You have a unit ${NO_SHOCK} within 12" of the centre of the battlefield, and your opponent has none within 6" of it.`,
    ]),
  ]),
  'vow-sworn-of-vedrenn': mission(
    'Uphold Your Vows',
    [
      turn(ANY, [5, 'Each enemy CHARACTER destroyed in this turn or the one before.', 'per']),
      atTheEnd([10, 'Each objective that your army has blessed.', 'per'], [5, 'No enemy CHARACTER is left.']),
    ],
    {
      action:
        'HALLOWED GROUND. STARTS: The start of your Shooting phase. UNITS: One unit of yours, not a CHARACTER, within range of an objective that is not blessed yet. USE LIMIT: Once a turn. COMPLETES: End of the turn. EFFECT: Your army blesses that objective.',
    },
  ),
  'bane-slayers-bulwark': mission('For the Kindred', [
    turn(SECOND, IN_THEIR_TERRITORY),
    command(SECOND, EACH_EXPANSION),
  ]),
  'the-vardenghast-swarm': mission('Prepare the Way', [
    turn(ANY, [10, `You have a unit ${NO_SHOCK} in your opponent's deployment zone.`]),
    command(
      SECOND,
      ONE_AWAY,
      more([5, 'You control at least two objectives other than your home objective.']),
    ),
  ]),
}
