/*
 * Holds the texts of King of the Colosseum and decides which of its rules apply to a battle. The
 * reminders are built from the battle's twist, then filtered by format and table, and from there
 * they go two ways: as plain rule lines, or as triggers for one phase. Nothing is stored between
 * calls, so a changed twist or table shows at the next call. Doubles get no reminders, because
 * `isKotcGame` refuses them.
 */
import { tr, trk } from '@/i18n/tr'
import type { PhaseId } from '@/w40k/data/phases'
import { KOTC } from '@/w40k/lists/formats/kotc'
import type { PhaseTrigger } from '../../force'
import type { BattleSession } from '../../records'
import { type AnyBattle, isKotcGame } from './gameTypes'

// King of the Colosseum: its arena and its reminders. The texts go through `tr`.

export const KOTC_SETUP_LINES = {
  oneVsOne: trk('King of the Colosseum is played one against one.'),
  tacticalWhy: trk('King of the Colosseum is played with Tactical secondaries; Fixed is not used.'),
  twistRequired: trk('A Twist is always played in King of the Colosseum.'),
  noTwistTitle: trk('Play Without A Twist?'),
  noTwistBody: trk(
    'The King of the Colosseum rules do not allow a game without a Twist. You can still play without one if you both agree.',
  ),
  noTwistGo: trk('Play Without A Twist'),
  arenaGuide: trk('The arena’s sizes are not published yet; this map is a guide.'),
  zones: trk('Deployment zones are {n}" deep, each from its own player’s edge.'),
  otherTable: trk('Play the format on a table of your own: the layouts below, or none.'),
} as const

/**
 * The climbing cost of 7" is in both wall texts, so a change to it has to be made twice. A test
 * also expects the second one to begin with "Ruinscape is in play".
 */
const KOTC_REMINDERS = {
  wallsName: trk('Arena Walls'),
  walls: trk(
    'INFANTRY, SWARM and BEAST units, and any unit with MOBILE, move through the arena’s outer walls as they would through other Dense terrain. Any other model climbing over a wall uses 7" more of its move: 3.5" up and 3.5" down, plus the depth of its base.',
  ),
  wallsRuinscape: trk(
    'Ruinscape is in play: during a Normal or Advance move every model has MOBILE, so every unit moves through the arena’s outer walls in those moves. In any other move, a model that is not INFANTRY, SWARM or BEAST still uses 7" more, plus its base, to climb over one.',
  ),
  terrainName: trk('Arena Terrain'),
  terrain: trk(
    'A model on the upper floor of one of the four inner ruins has Plunging Fire. The centre objective has no terrain on it: it gives no cover and blocks no line of sight.',
  ),
  tabledName: trk('Tabled Armies'),
  tabled: trk(
    'A player with no models left plays on to the last round: objectives that stay theirs with no models on them still count, and they keep drawing and scoring Secondary Missions. The battle does not end early.',
  ),
} as const

/**
 * Any value except 'other' means the arena, including `undefined` from a battle where no table was
 * chosen.
 */
export const kotcTableOf = (table: unknown): 'other' | 'colosseum' =>
  table === 'other' ? 'other' : 'colosseum'

export const playsInArena = (battle: AnyBattle): boolean =>
  isKotcGame(battle) && kotcTableOf(battle.kotcTable) === 'colosseum'

/** Whether a twist still has to be chosen: the format needs one, unless both players agree to play without. */
export const twistStillOwed = (isKotc: boolean, twist: string | undefined, agreedWithout: boolean): boolean =>
  isKotc && !twist && !agreedWithout

export const kotcSizeCaption = (): string =>
  tr('{name} · {points} pts · one Detachment', { name: tr(KOTC.name), points: KOTC.points })

/** A rule as a heading and a paragraph. */
export interface RuleLine {
  name: string
  text: string
}

interface Reminder extends RuleLine {
  /**
   * Becomes part of the trigger's id, such as `kotc-walls`. `kotcTriggers` also looks for 'tabled'
   * by this id, so if only the id were renamed, that reminder would appear in every command phase.
   */
  id: string
  phase: PhaseId
  /**
   * If true, the reminder is left out on a table of the players' own.
   */
  inArena: boolean
}

/**
 * The wall text depends on the twist, so the list is built for the battle at hand. The order here
 * is the order in which the rule lines are shown.
 */
const reminders = ({ twist }: AnyBattle): Reminder[] => [
  {
    id: 'walls',
    name: KOTC_REMINDERS.wallsName,
    text: twist === 'Ruinscape' ? KOTC_REMINDERS.wallsRuinscape : KOTC_REMINDERS.walls,
    phase: 'movement',
    inArena: true,
  },
  {
    id: 'terrain',
    name: KOTC_REMINDERS.terrainName,
    text: KOTC_REMINDERS.terrain,
    phase: 'shooting',
    inArena: true,
  },
  {
    id: 'tabled',
    name: KOTC_REMINDERS.tabledName,
    text: KOTC_REMINDERS.tabled,
    phase: 'command',
    inArena: false,
  },
]

/**
 * In the arena all three remain, on another table only the one about tabled armies, and in any
 * other format or in doubles none.
 */
const remindersOf = (battle: AnyBattle): Reminder[] =>
  isKotcGame(battle) ? reminders(battle).filter(({ inArena }) => !inArena || playsInArena(battle)) : []

/**
 * Takes no account of the phase or of whether a side is tabled, so the rule about tabled armies is
 * listed from the start, unlike in `kotcTriggers`.
 */
export const kotcRuleLines = (battle: AnyBattle): RuleLine[] =>
  remindersOf(battle).map(({ name, text }) => ({ name, text }))

/** Reminders of the phase. `tabled`: one side has no unit left. */
export const kotcTriggers = (
  battle: BattleSession,
  phase: PhaseId,
  { tabled = false }: { tabled?: boolean } = {},
): PhaseTrigger[] =>
  remindersOf(battle)
    .filter((reminder) => reminder.phase === phase && (tabled || reminder.id !== 'tabled'))
    .map(({ id, name, text }) => ({
      id: `kotc-${id}`,
      name,
      text,
      phase,
      turn: 'either',
      source: 'format',
      prompt: 'reminder',
    }))
