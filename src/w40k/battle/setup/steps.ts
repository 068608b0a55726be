/*
 * Defines the steps of the setup screen, in order, with the panels that each one shows. One base
 * list holds the full sequence, and the versions for the game formats and for editions without
 * mission cards are derived from it once, when the module loads. `stepsFor` picks the list for a
 * game, and `stepOrNextAvailableStep` keeps the player's place when a switch to another list
 * removes the current step.
 */
import { trk } from '@/i18n/tr'
import type { GameType } from '../records'

// The steps of the setup. All texts go through `tr`.

export type StepKey =
  'size' | 'muster' | 'mission' | 'battlefield' | 'attacker' | 'secondaries' | 'first-turn'

/**
 * Some keys, such as "secondaries", name both a step and a panel. Leaving out such a key therefore
 * removes the step as well as the panel.
 */
export type PanelKey =
  | 'tracking'
  | 'size'
  | 'you'
  | 'opponent'
  | 'primary'
  | 'twist'
  | 'terrain'
  | 'defender'
  | 'secondaries'
  | 'first-turn'

export interface SetupStep {
  key: StepKey
  title: string
  /** The step's name on the button that leads to it. */
  short: string
  blurb: string
  panels: readonly PanelKey[]
}

/**
 * The order here is the order of play, and `stepOrNextAvailableStep` relies on it to find what
 * comes next. Every `StepKey` needs an entry, or its position can't be found.
 */
const SETUP_STEPS: readonly SetupStep[] = [
  {
    key: 'size',
    title: trk('Game Size'),
    short: trk('Game Size'),
    blurb: trk('Agree the points limit; it sets the Detachment budget.'),
    panels: ['tracking', 'size'],
  },
  {
    key: 'muster',
    title: trk('Muster Armies'),
    short: trk('Armies'),
    blurb: trk('Both lists, with their Detachments and Force Dispositions.'),
    panels: ['you', 'opponent'],
  },
  {
    key: 'mission',
    title: trk('Determine the Mission'),
    short: trk('Mission'),
    blurb: trk('The primary missions follow from the Dispositions; add a Twist if you play one.'),
    panels: ['primary', 'twist'],
  },
  {
    key: 'battlefield',
    title: trk('Create the Battlefield'),
    short: trk('Battlefield'),
    blurb: trk('Pick the terrain layout for your Disposition pairing.'),
    panels: ['terrain'],
  },
  {
    key: 'attacker',
    title: trk('Attacker and Defender'),
    short: trk('Defender'),
    blurb: trk('Roll off and record who defends.'),
    panels: ['defender'],
  },
  {
    key: 'secondaries',
    title: trk('Secondary Missions'),
    short: trk('Secondaries'),
    blurb: trk('Fixed or Tactical, and the cards if Fixed.'),
    panels: ['secondaries'],
  },
  {
    key: 'first-turn',
    title: trk('Deploy and Begin'),
    short: trk('Deploy'),
    blurb: trk('Declare formations, deploy, settle who goes first, then begin.'),
    panels: ['first-turn'],
  },
]

type Blurbs = Partial<Record<StepKey, string>>

/**
 * A step without a text here keeps its standard description, as "attacker" does in both formats.
 * Combat Patrol needs none for "secondaries", because that step is left out of its list.
 */
const BLURBS: Record<GameType, Blurbs> = {
  'combat-patrol': {
    size: trk('Played as Combat Patrol: one box against another, one against one.'),
    muster: trk('Both Combat Patrols.'),
    mission: trk('Each player plays their own Combat Patrol’s mission. No secondaries and no Twist.'),
    battlefield: trk('A 44" by 30" table: roll a D6 for Layout A, B or C.'),
  },
  kotc: {
    size: trk('Played as King of the Colosseum: one Detachment, one against one.'),
    mission: trk(
      'The primary missions follow from the Dispositions; the cheaper Detachment chooses the Twist.',
    ),
    battlefield: trk('Play in the Colosseum, or on a table of your own.'),
    secondaries: trk('Tactical secondaries only: dealt by the app, or drawn from real cards.'),
  },
}

const WITHOUT_CARDS: Blurbs = {
  size: trk('Agree the points limit.'),
  muster: trk('Both lists, with their Detachments.'),
  mission: trk('The app has no mission cards for this edition.'),
}

/** A copy of the steps with other descriptions, without the steps and panels whose keys are in `without`. */
const variant = (blurbs: Blurbs, without: readonly string[] = []): readonly SetupStep[] =>
  SETUP_STEPS.filter(({ key }) => !without.includes(key)).map((step) => ({
    ...step,
    blurb: blurbs[step.key] ?? step.blurb,
    panels: step.panels.filter((panel) => !without.includes(panel)),
  }))

/**
 * "twist" is only a panel, so Combat Patrol keeps its mission step with just the "primary" panel.
 * "secondaries" is also a step, so that step goes entirely and six of the seven remain.
 */
const FORMAT_STEPS: Record<GameType, readonly SetupStep[]> = {
  kotc: variant(BLURBS.kotc),
  'combat-patrol': variant(BLURBS['combat-patrol'], ['twist', 'secondaries']),
}
/**
 * "battlefield" is a step key, and its "terrain" panel disappears with it. Five steps remain:
 * size, muster, mission, attacker and first turn.
 */
const STEPS_WITHOUT_CARDS = variant(WITHOUT_CARDS, ['twist', 'battlefield', 'secondaries'])

/**
 * Missing mission cards take precedence over the format, so `game` has no effect when
 * `missionCards` is false. The lists returned are shared constants and must not be changed by the
 * caller.
 */
export function stepsFor(game: GameType | undefined, missionCards = true): readonly SetupStep[] {
  if (!missionCards) return STEPS_WITHOUT_CARDS
  return game ? FORMAT_STEPS[game] : SETUP_STEPS
}

/** The step with this key or, if the game doesn't have that step, the next one. */
export function stepOrNextAvailableStep(steps: readonly SetupStep[], key: StepKey): SetupStep {
  // The position comes from the full list, because `steps` may lack the key. In Combat Patrol,
  // "secondaries" is at index 5, so the candidates are "secondaries" and "first-turn", and the
  // player lands on "first-turn".
  const from = SETUP_STEPS.findIndex((step) => step.key === key)
  const following = SETUP_STEPS.slice(from).map((step) => step.key)
  // The last step is the fallback when nothing from that position on is available. `steps` must
  // not be empty, since the assertion would then hide an undefined result.
  return steps.find((step) => following.includes(step.key)) ?? steps.at(-1)!
}

/** The steps before the first turn, each as "Heading: what to do". */
export const BEFORE_FIRST_TURN: readonly string[] = [
  trk(
    'Declare battle formations: say which units start in Strategic Reserves, and which will arrive by Deep Strike.',
  ),
  trk(
    'Deploy armies: the Defender places first and you alternate; units that set up forward with Infiltrators do so within their own rule.',
  ),
  trk('Determine who goes first: roll off, then record it below.'),
  trk('Resolve pre-battle rules: Scouts moves and any other rule that happens before the first turn.'),
]
