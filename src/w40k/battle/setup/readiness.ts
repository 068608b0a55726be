import type { Side } from '@/battle/sides'
import { trk } from '@/i18n/tr'
import { isPatrol, rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { playsInArena } from './battlefield'
import { myDisposition, needsSharedMission, needsTwist, primaryMissions } from './missions'
import { hasPreBattleMovesLeft } from './moves'
import { armyOfOtherEdition, opponentDetachments, opponentDisposition, opponentPatrolBox } from './opponent'
import {
  firstTurnAgreement,
  fixedMissionsOf,
  playedGameType,
  playRulesOfSetup,
  type Setup,
  secondaryModeOf,
} from './setup'
import type { StepKey } from './steps'

type Test = (setup: Setup) => boolean

const isPatrolGame: Test = (setup) => playedGameType(setup) === 'combat-patrol'

/** A check that applies only if the app has mission cards for the game. */
const withCards =
  (test: Test): Test =>
  (setup) =>
    playRulesOfSetup(setup).missionCards && test(setup)

/** A check that Combat Patrol games skip: detachments and a disposition are only chosen in other games. */
const outsidePatrols =
  (test: Test): Test =>
  (setup) =>
    !isPatrolGame(setup) && test(setup)

const lacksList: Test = ({ list }) => !list
const lacksUnits: Test = ({ list }) => !list?.units.length
const lacksBox: Test = (setup) =>
  isPatrolGame(setup) && !(setup.list && isPatrol(setup.list) && rosterPatrol(setup.list))
const lacksDetachment = outsidePatrols(({ list }) => !list?.detachmentNames.length)
const lacksDisposition = withCards(outsidePatrols(({ list }) => !list?.disposition))

const lacksCards = (setup: Setup, side: Side) =>
  secondaryModeOf(setup, side) === 'fixed' && !fixedMissionsOf(setup, side).length
const lacksSecondaries = withCards(
  (setup) => lacksCards(setup, 'me') || (!setup.choices.linkedCode && lacksCards(setup, 'opponent')),
)

const clashes: Test = (setup) => firstTurnAgreement(setup).clash !== undefined

/** What the player may still have to enter about the opponent, in the order shown. */
const OPPONENT_LACKS = [
  {
    word: trk('name'),
    label: trk('Enter the opponent’s name'),
    missing: ({ choices }: Setup) => !choices.opponentName.trim(),
    isTyped: true,
  },
  {
    word: trk('faction'),
    label: trk('Pick the opponent’s faction'),
    missing: ({ choices }: Setup) => !choices.opponentFactionId,
  },
  {
    label: trk('Pick an army with a Combat Patrol'),
    missing: (setup: Setup) => isPatrolGame(setup) && !opponentPatrolBox(setup),
  },
  {
    word: trk('detachment(s)'),
    label: trk('Pick the opponent’s detachment'),
    missing: outsidePatrols(({ choices }) => !opponentDetachments(choices).length),
  },
  {
    word: trk('disposition'),
    label: trk('Pick the opponent’s disposition'),
    missing: withCards(outsidePatrols(({ choices }) => !opponentDisposition(choices))),
  },
] as const

/** The first thing that keeps the battle from beginning, and the step in which to settle it. */
export interface BattleStartBlocker {
  label: string
  step: StepKey
  /** The player still has to fill in a text field, which gets the focus when the step opens. */
  isTyped?: boolean
}

/** Everything that can keep a battle from beginning, in the order in which it is shown to the player. */
const NEEDS: readonly (BattleStartBlocker & { missing: Test })[] = [
  { label: trk('Resolve First Turn'), step: 'first-turn', missing: clashes },
  { label: trk('Select an army'), step: 'muster', missing: lacksList },
  { label: trk('Your army has no units'), step: 'muster', missing: lacksUnits },
  {
    label: trk('Pick lists of the same edition'),
    step: 'muster',
    missing: (setup) => armyOfOtherEdition(setup) !== undefined,
  },
  { label: trk('Pick a Combat Patrol list'), step: 'muster', missing: lacksBox },
  { label: trk('Set your detachment'), step: 'muster', missing: lacksDetachment },
  { label: trk('Set your disposition'), step: 'muster', missing: lacksDisposition },
  ...OPPONENT_LACKS.map((lack) => ({ ...lack, step: 'muster' as const })),
  {
    label: trk('Pick who goes first'),
    step: 'first-turn',
    missing: ({ choices }) => !choices.firstTurn,
  },
  { label: trk('Pick the defender'), step: 'attacker', missing: ({ choices }) => !choices.defender },
  { label: trk('Pick the shared mission'), step: 'mission', missing: needsSharedMission },
  { label: trk('Choose the Twist'), step: 'mission', missing: needsTwist },
  { label: trk('Pick a secondary'), step: 'secondaries', missing: lacksSecondaries },
  {
    label: trk('Tick off the moves before the first turn'),
    step: 'first-turn',
    missing: hasPreBattleMovesLeft,
  },
]

/** The first thing that is still missing; undefined once the battle can begin. */
export const beginNeed = (setup: Setup): BattleStartBlocker | undefined =>
  NEEDS.find(({ missing }) => missing(setup))

export const startBlockerExceptMoves = (setup: Setup): BattleStartBlocker | undefined =>
  NEEDS.find(({ missing }) => missing !== hasPreBattleMovesLeft && missing(setup))

/** The details missing in the chosen list itself, as texts for `tr`. */
export const missingListDetails = (setup: Setup): string[] => [
  ...(lacksDetachment(setup) ? [trk('detachment')] : []),
  ...(lacksDisposition(setup) ? [trk('disposition')] : []),
]

/** The opponent's missing details, as texts for `tr`. */
export const missingOpponentDetails = (setup: Setup): string[] =>
  OPPONENT_LACKS.flatMap((row) => ('word' in row && row.missing(setup) ? row.word : []))

// ---- Steps that are done ----

const musterLacks = NEEDS.filter(({ step }) => step === 'muster')

const missionSettled: Test = (setup) => {
  if (isPatrolGame(setup)) return Object.values(primaryMissions(setup)).every(Boolean)
  return !lacksPairing(setup) && !needsSharedMission(setup) && !needsTwist(setup)
}

/** Missions and layouts depend on both dispositions. */
const lacksPairing = withCards((setup) => !(myDisposition(setup) && opponentDisposition(setup.choices)))

const DONE: Record<StepKey, Test> = {
  size: () => true,
  muster: (setup) => !musterLacks.some(({ missing }) => missing(setup)),
  mission: missionSettled,
  battlefield: (setup) => isPatrolGame(setup) || playsInArena(setup) || !lacksPairing(setup),
  attacker: ({ choices }) => choices.defender !== undefined,
  secondaries: (setup) => !lacksSecondaries(setup),
  'first-turn': (setup) => setup.choices.firstTurn !== undefined && !clashes(setup),
}

/**
 * Whether the step is complete. This only decides whether a tick is shown: the player can go on to the next step
 * anyway.
 */
export const stepDone = (setup: Setup, step: StepKey): boolean => DONE[step](setup)
