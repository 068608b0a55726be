import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { BattlePosition, BattleSession } from '@/w40k/battle/records'
import type { RowReminders } from '@/w40k/battle/rules/rows/rowReminders'
import { INITIAL_SCORES_FLOW, type ScoresFlow } from '../scores/records'
import type { TrackerSheet } from './sheets'

/** State of the automatic tracker while it is open. Whatever must outlive it is stored in the battle. */
export interface TrackerFlowState extends ScoresFlow {
  sheet: TrackerSheet | null
  /** Sheet rendered out of sight while a finger rests on its button. */
  ahead: TrackerSheet | null
  /**
   * React key. Changes when a sheet is rendered in advance or dropped unopened, so that a dropped one unmounts without
   * becoming visible.
   */
  aheadKey: number
  /** Key of the row whose text is expanded. */
  openRow: string | null
  /** An earlier phase for which a forgotten stratagem is being recorded. */
  lateAt: BattlePosition | null
  /** Keys of the army choices that have already been asked for in their round or turn. */
  askedChoices: readonly string[]
  /** Keys of the cards whose choice has already been asked for in a round. */
  askedCards: readonly string[]
  /** The phase whose reminders have already been shown. */
  remindedAt?: string
}

export const INITIAL_TRACKER_FLOW: TrackerFlowState = {
  sheet: null,
  ahead: null,
  aheadKey: 0,
  openRow: null,
  lateAt: null,
  askedChoices: [],
  askedCards: [],
  ...INITIAL_SCORES_FLOW,
}

/** Which abilities, Stratagems and other rules the player wants to be reminded of. */
export interface ReminderSettings {
  rows: RowReminders
  /** Keys of the rows whose reminders are muted for this battle. */
  muted: ReadonlySet<string>
}

/** Everything the flow reacts to. Replaced whenever the battle, the viewed round or a preference changes. */
export interface TrackerFlowInputs {
  engine: BattleEngine
  session: BattleSession
  viewed: number
  /** Undefined until the settings have been loaded. */
  reminders?: ReminderSettings
}

export interface TrackerSheetToOpen {
  sheet: TrackerSheet
  /** Flow state to set when the sheet opens, e.g. that its choice has now been asked for. */
  flow?: Partial<TrackerFlowState>
  /** Opens the sheet without a pause, unless another one has just closed. */
  atOnce?: boolean
}

/**
 * One thing that the tracker does by itself, such as asking for scores. Its functions have no side effects: they only
 * return what to change or to open.
 */
export interface TrackerAutomation {
  /** Called when the tracker opens, to pick up whatever is still due in the battle. */
  opened?(flow: TrackerFlowState, now: TrackerFlowInputs): TrackerFlowState
  /** Called after each change of the battle. */
  moved?(flow: TrackerFlowState, now: TrackerFlowInputs, before: TrackerFlowInputs): TrackerFlowState
  /** Called after a sheet was closed with `close`, whether it was answered or dismissed. */
  closed?(flow: TrackerFlowState, sheet: TrackerSheet, now: TrackerFlowInputs): TrackerFlowState
  /** The sheet to open next. Called while no sheet is open. */
  due?(flow: TrackerFlowState, now: TrackerFlowInputs): TrackerSheetToOpen | null
  /** A change that the tracker makes to the battle by itself. Called while no sheet is open, before `due`. */
  act?(
    flow: TrackerFlowState,
    now: TrackerFlowInputs,
  ): { flow: TrackerFlowState; run: (engine: BattleEngine) => void } | null
}
