import { createSignal } from '@/platform/signal'
import type { Roster, RosterUnit } from './records'

/** What other stores hear of changes that the user made to the set of lists. */
export type RosterEvent =
  | { type: 'created' | 'imported' | 'deleted'; roster: Roster }
  | { type: 'duplicated'; from: Roster; to: Roster }
  /** `roster` is the list as it was with the unit. */
  | { type: 'unit-removed'; roster: Roster; unit: RosterUnit }

export const { on: onRosterEvent, emit: emitRosterEvent } = createSignal<RosterEvent>()
