import { pref } from '@/prefs/pref'
import { usePref } from '@/prefs/usePref'
import {
  dropOwnOrder,
  editView,
  hideRow,
  moveRow,
  NO_PRIORITIES,
  normalizePriorities,
  type PriorityRow,
  type RowPriorities,
  showRow,
  startOwnOrder,
} from '../rules/rows/rowPriorities'

// Stores in which order the player wants to see the rules, abilities and Stratagems of a phase, and which of them are
// hidden. `factionId`: the opponent's faction, if the player has a separate order against it.

const rowPriorities = pref({
  key: 'rowPriorities',
  first: NO_PRIORITIES,
  read: normalizePriorities,
  synced: true,
})

export const useRowPriorities = (): RowPriorities => usePref(rowPriorities)[0]

type Edit = (priorities: RowPriorities) => RowPriorities

/** Stores the edited priorities, unless the edit changes nothing. */
function edit(change: Edit): void {
  const before = rowPriorities.get()
  if (change(before) !== before) rowPriorities.set(change)
}

const editAgainst = (factionId: string | undefined, change: Edit) =>
  edit((priorities) => editView(priorities, factionId, change))

export const setRowPrioritiesOn = (on: boolean) =>
  edit((priorities) => (priorities.on === on ? priorities : { ...priorities, on }))

export const moveRowPriority = (
  list: string,
  rows: readonly PriorityRow[],
  from: number,
  to: number,
  factionId?: string,
) => editAgainst(factionId, (view) => moveRow(view, list, rows, from, to))

export const hideRowPriority = (list: string, row: PriorityRow, factionId?: string) =>
  editAgainst(factionId, (view) => hideRow(view, list, row))

export const showRowPriority = (list: string, row: PriorityRow, factionId?: string) =>
  editAgainst(factionId, (view) => showRow(view, list, row))

export const startOpponentOrder = (factionId: string) =>
  edit((priorities) => startOwnOrder(priorities, factionId))

export const dropOpponentOrder = (factionId: string) =>
  edit((priorities) => dropOwnOrder(priorities, factionId))
