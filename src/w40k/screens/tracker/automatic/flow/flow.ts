import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { BattlePosition, BattleSession } from '@/w40k/battle/records'
import type { RowReminders } from '@/w40k/battle/rules/rows/rowReminders'
import { NO_SCORES, type ScoresFlow } from '../scores/records'
import type { TrackerSheet } from './sheets'

/** What the tracker itself keeps while it is open; all that must outlive it is kept in the battle. */
export interface Flow extends ScoresFlow {
  sheet: TrackerSheet | null
  /** Built out of sight, for a finger that rests on what opens it. */
  ahead: TrackerSheet | null
  /** Another one for each that is built ahead or dropped: what nobody opens must go without coming into view. */
  aheadKey: number
  /** The row of the phase whose text is unfolded. */
  openRow: string | null
  /** An earlier phase for which a forgotten stratagem is being recorded. */
  lateAt: BattlePosition | null
  /** The windows in which an army's choice has come up. */
  askedChoices: readonly string[]
  /** The cards whose own choice has come up, each once a round. */
  askedCards: readonly string[]
  /** The phase whose reminders have come up. */
  remindedAt?: string
}

export const START: Flow = {
  sheet: null,
  ahead: null,
  aheadKey: 0,
  openRow: null,
  lateAt: null,
  askedChoices: [],
  askedCards: [],
  ...NO_SCORES,
}

/** Of which rows the player wants to be reminded. */
export interface ReminderWishes {
  rows: RowReminders
  /** For this battle. */
  muted: ReadonlySet<string>
}

/** What the flow looks at. A new one whenever the battle, the round that is viewed or a preference changes. */
export interface Scene {
  engine: BattleEngine
  session: BattleSession
  viewed: number
  /** Absent until they have been read. */
  reminders?: ReminderWishes
}

export interface Due {
  sheet: TrackerSheet
  /** What is remembered once it opens, such as that it has come. */
  flow?: Partial<Flow>
  /** Opens at once, unless another sheet is just going. */
  atOnce?: boolean
}

/**
 * One matter that the tracker sees to by itself: pure functions over the flow and the battle. The parts stand in
 * `PARTS` (parts.ts) in the order in which their sheets come.
 */
export interface FlowPart {
  /** What the battle has waiting when the tracker opens. */
  opened?(flow: Flow, now: Scene): Flow
  /** What follows from a change of the battle. */
  moved?(flow: Flow, now: Scene, before: Scene): Flow
  /** What follows when a sheet goes, however it was closed. */
  closed?(flow: Flow, sheet: TrackerSheet, now: Scene): Flow
  /** The sheet that is due. Asked while none is open. */
  due?(flow: Flow, now: Scene): Due | null
  /** What the tracker does in the battle by itself. Asked while no sheet is open, before `due`. */
  act?(flow: Flow, now: Scene): { flow: Flow; run: (engine: BattleEngine) => void } | null
}
