import { createSignal } from '@/platform/signal'
import type { Roster, RosterUnit } from './records'

/** What other stores hear of changes that the user made to the set of lists. */
export type RosterEvent =
  | { type: 'created' | 'imported' | 'deleted'; roster: Roster }
  /** A version that another device's has taken the place of is set apart as a list of its own. */
  | { type: 'duplicated' | 'set-apart'; from: Roster; to: Roster }
  /** `roster` is the list as it was with the unit. */
  | { type: 'unit-removed'; roster: Roster; unit: RosterUnit }
  /** A character of the player's own making, whose id tells what it is made of. */
  | { type: 'unit-rebuilt'; roster: Roster; from: RosterUnit; to: RosterUnit }

export const { on: onRosterEvent, emit: emitRosterEvent } = createSignal<RosterEvent>()
