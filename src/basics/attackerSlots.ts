// The attackers of a simulator: up to ten, of which one is being edited.

export const MAX_ATTACKERS = 10

export interface AttackerSlots<T> {
  slots: readonly T[]
  /** Position of the edited attacker. */
  at: number
}

/** Inserts the edited attacker among the others, at position `at`. */
export function insertEditedSlot<T>(others: readonly T[], edited: T, at = 0): AttackerSlots<T> {
  const place = Math.max(0, Math.min(others.length, at))
  return { slots: [...others.slice(0, place), edited, ...others.slice(place)], at: place }
}

// The functions below select, add, remove and move attackers. If nothing changes, they return the same object.

export const editSlot = <T>(now: AttackerSlots<T>, at: number): AttackerSlots<T> =>
  at === now.at || !now.slots[at] ? now : { ...now, at }

/** Adds an attacker at the end, and selects it for editing. */
export const addSlot = <T>(now: AttackerSlots<T>, slot: T): AttackerSlots<T> =>
  now.slots.length < MAX_ATTACKERS ? { slots: [...now.slots, slot], at: now.slots.length } : now

/** If the edited attacker is removed, the next one is edited instead. */
export function removeSlot<T>(now: AttackerSlots<T>, gone: number): AttackerSlots<T> {
  const { slots, at } = now
  if (slots.length < 2 || !slots[gone]) return now
  const left = slots.filter((_, place) => place !== gone)
  return { slots: left, at: gone < at ? at - 1 : Math.min(at, left.length - 1) }
}

/** The attacker being edited stays the same, even if its position changes. */
export function moveSlot<T>(now: AttackerSlots<T>, from: number, to: number): AttackerSlots<T> {
  const { slots, at } = now
  const moved = slots[from]
  const edited = slots[at]
  if (!moved || !edited || !slots[to] || from === to) return now
  const next = slots.filter((_, place) => place !== from)
  next.splice(to, 0, moved)
  const passed = from < at ? (to >= at ? -1 : 0) : from > at && to <= at ? 1 : 0
  return { slots: next, at: from === at ? to : at + passed }
}
