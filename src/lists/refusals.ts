import { createSignal } from '@/platform/signal'

/** A refused change to a list or force, for telling the player. */
export interface EditRefusal {
  name: string
  kind: 'roster' | 'force'
  reason?: 'submitted' | 'locked' | 'patrol'
  unlock?: () => void
  /** The events that hold the list. */
  events?: readonly { eventId: string; event: string }[]
}

export const { on: onEditRefused, emit: editRefused } = createSignal<EditRefusal>()
