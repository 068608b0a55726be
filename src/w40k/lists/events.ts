import { createSignal } from '@/platform/signal'
import type { Roster, RosterUnit } from './records'

/** A change that the player has made to the set of lists, as announced to other stores. */
export type RosterEvent =
  | { type: 'created' | 'imported' | 'deleted'; roster: Roster }
  /** `set-apart`: a version that lost against another device's is kept as a separate list. */
  | { type: 'duplicated' | 'set-apart'; from: Roster; to: Roster }
  /** `roster` is the list before the unit was removed. */
  | { type: 'unit-removed'; roster: Roster; unit: RosterUnit }
  /** A character built by the player was changed. Its id encodes the build, so the unit has a new `unitId`. */
  | { type: 'unit-rebuilt'; roster: Roster; from: RosterUnit; to: RosterUnit }

export const { on: onRosterEvent, emit: emitRosterEvent } = createSignal<RosterEvent>()
