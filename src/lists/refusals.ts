import { createSignal } from '@/platform/signal'

/** Why a change to a list or force was refused, for a message to the player. */
export interface EditRefusal {
  name: string
  kind: 'roster' | 'force'
  reason?: 'submitted' | 'locked' | 'patrol'
  unlock?: () => void
  /** The events that keep the list locked. */
  events?: readonly { eventId: string; event: string }[]
}

export const { on: onEditRefused, emit: editRefused } = createSignal<EditRefusal>()
