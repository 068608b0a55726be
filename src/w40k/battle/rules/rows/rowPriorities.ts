import { groupBy } from '@/basics/grouping'
import { wordsWithoutPunctuation } from '@/basics/names'
import type { Side } from '@/battle/sides'
import { EDITION_IDS } from '@/w40k/data/editionIds'
import { editionRules } from '@/w40k/lists/playRules'
import type { PhaseTrigger } from '../../force'
import type { BattleSession } from '../../records'

// The order in which a player wants to see the rows of a phase, and the rows that they never want to see.

/** A rule or button in the list of a phase. Players can move or hide it. */
export interface PriorityRow extends Pick<PhaseTrigger, 'source' | 'name' | 'unit'> {
  /** Tells two rows of one rule apart. */
  as?: string
}

/**
 * Settings for the rules listed in a phase, such as their priorities. `core` is for rules that every army has; `lists`
 * is for all other rules, by army list.
 */
interface ByList<T> {
  core: T
  lists: Readonly<Record<string, T>>
}

type Numbers = Readonly<Record<string, number>>

/** The player's priorities by row key, and the keys of hidden rows. Rows with a higher priority come first. */
export interface RowPrioritySettings extends ByList<Numbers> {
  hidden: ByList<readonly string[]>
}

export interface RowPriorities extends RowPrioritySettings {
  on: boolean
  /**
   * Row priorities for battles against certain factions, by faction id. They completely replace the usual priorities.
   */
  vs?: Readonly<Record<string, RowPrioritySettings>>
}

const PRIORITY_DEFAULT = 5
export const NO_PRIORITIES: RowPriorities = {
  on: false,
  core: {},
  lists: {},
  hidden: { core: [], lists: {} },
}

const NEW_ORDERS = 'New Orders'

export const COMMAND_REROLL_ROW: PriorityRow = { source: 'stratagem', name: 'Command Re-roll' }
export const COMMAND_REROLL_REACTION_ROW: PriorityRow = { ...COMMAND_REROLL_ROW, as: 'reaction' }
export const NEW_ORDERS_ROW: PriorityRow = { source: 'stratagem', name: NEW_ORDERS }

// ---- Keys under which priorities are stored ----

export const rowKey = ({ source, unit = '', name, as }: PriorityRow): string =>
  [
    source,
    wordsWithoutPunctuation(unit),
    wordsWithoutPunctuation(name),
    ...(as === undefined ? [] : [as]),
  ].join('|')

const SHARED_SOURCES: readonly string[] = ['core', 'twist', 'format', 'patrol']
const SHARED_STRATAGEMS = new Set(
  [...EDITION_IDS.flatMap((id) => editionRules(id).coreStratagems), { name: NEW_ORDERS }].map(({ name }) =>
    wordsWithoutPunctuation(name),
  ),
)

export const isSharedRow = ({ source, name }: PriorityRow): boolean =>
  SHARED_SOURCES.includes(source) ||
  (source === 'stratagem' && SHARED_STRATAGEMS.has(wordsWithoutPunctuation(name)))

export function priorityListKey(session: BattleSession, side: Side): string {
  const { rosterId, rosterName = '', myFactionId = '', opponentArmy, opponentFactionId = '' } = session
  if (side === 'me')
    return rosterId ? `list:${rosterId}` : `army:${myFactionId}:${wordsWithoutPunctuation(rosterName)}`
  return opponentArmy
    ? `army:${opponentArmy.faction}:${wordsWithoutPunctuation(opponentArmy.name)}`
    : `army:${opponentFactionId}:`
}

// ---- Priorities and hidden rows ----

const partFor = <T>({ core, lists }: ByList<T>, list: string, row: PriorityRow): T | undefined =>
  isSharedRow(row) ? core : lists[list]

/** Replaces the settings that the row belongs to: those for all armies, or those of one army list. */
function withPart<T extends object>(all: ByList<T>, list: string, row: PriorityRow, part: T): ByList<T> {
  if (isSharedRow(row)) return { core: part, lists: all.lists }
  const { [list]: _, ...others } = all.lists
  return { core: all.core, lists: Object.keys(part).length ? { ...all.lists, [list]: part } : others }
}

export function priorityOf(priorities: RowPrioritySettings, list: string, row: PriorityRow): number {
  const stored = partFor(priorities, list, row)?.[rowKey(row)]
  return Number.isFinite(stored) ? stored! : PRIORITY_DEFAULT
}

export const isHidden = ({ hidden }: RowPrioritySettings, list: string, row: PriorityRow): boolean =>
  partFor(hidden, list, row)?.includes(rowKey(row)) ?? false

/** Sets the row's priority, or hides the row if the priority is 0. */
export function withPriority(
  priorities: RowPriorities,
  list: string,
  row: PriorityRow,
  priority: unknown,
): RowPriorities {
  const wanted = Number.isFinite(priority) ? (priority as number) : PRIORITY_DEFAULT
  if (wanted === 0) return hideRow(priorities, list, row)
  if (wanted === priorityOf(priorities, list, row)) return priorities
  const { [rowKey(row)]: _, ...others } = partFor(priorities, list, row) ?? {}
  const part = wanted === PRIORITY_DEFAULT ? others : { ...others, [rowKey(row)]: wanted }
  return { ...priorities, ...withPart<Numbers>(priorities, list, row, part) }
}

export function hideRow(priorities: RowPriorities, list: string, row: PriorityRow): RowPriorities {
  if (isHidden(priorities, list, row)) return priorities
  const keys = [...(partFor(priorities.hidden, list, row) ?? []), rowKey(row)]
  return { ...priorities, hidden: withPart(priorities.hidden, list, row, keys) }
}

export function showRow(priorities: RowPriorities, list: string, row: PriorityRow): RowPriorities {
  if (!isHidden(priorities, list, row)) return priorities
  const keys = partFor(priorities.hidden, list, row)!.filter((key) => key !== rowKey(row))
  return { ...priorities, hidden: withPart(priorities.hidden, list, row, keys) }
}

// ---- Ranking and moving ----

export function prioritize<Row extends PriorityRow>(
  rows: readonly Row[],
  priorities: RowPriorities,
  list: string,
): { shown: Row[]; hidden: Row[] } {
  if (!priorities.on) return { shown: [...rows], hidden: [] }
  const ranked = rows
    .filter((row) => !isHidden(priorities, list, row))
    .map((row) => ({ row, priority: priorityOf(priorities, list, row) }))
    .sort((a, b) => b.priority - a.priority)
  return {
    shown: ranked.map(({ row }) => row),
    hidden: rows.filter((row) => isHidden(priorities, list, row)),
  }
}

const STEP = 0.001

/** Gives each row a priority of its own without changing the order. */
function spread(priorities: RowPriorities, list: string, rows: readonly PriorityRow[]): RowPriorities {
  const tied = [...groupBy(rows, (row) => priorityOf(priorities, list, row))].sort(([a], [b]) => b - a)
  let next = priorities
  tied.forEach(([value, group], at) => {
    const lower = tied[at + 1]?.[0] ?? Number.NEGATIVE_INFINITY
    const step = Math.min(STEP, (value - lower) / (group.length + 1))
    group.slice(1).forEach((row, before) => {
      const place = value - (before + 1) * step
      next = withPriority(next, list, row, place || step / 2)
    })
  })
  return next
}

/** A priority between those of two rows, or just past the only one given. Never 0, which would hide the row. */
function priorityBetween(above: number | undefined, below: number | undefined): number {
  if (above === undefined) return below === undefined ? PRIORITY_DEFAULT : below + 1 || 1
  if (below === undefined) return above - 1 || -1
  return (above + below) / 2 || above / 2
}

/** Moves a row from index `from` to index `to`. `rows` are in the order in which they are shown. */
export function moveRow(
  priorities: RowPriorities,
  list: string,
  rows: readonly PriorityRow[],
  from: number,
  to: number,
): RowPriorities {
  const moved = rows[from]
  const target = Math.max(0, Math.min(rows.length - 1, to))
  if (!moved || target === from) return priorities
  const apart = spread(priorities, list, rows)
  const others = rows.filter((row) => row !== moved)
  const priorityAt = (place: number) => {
    const row = others[place]
    return row && priorityOf(apart, list, row)
  }
  return withPriority(apart, list, moved, priorityBetween(priorityAt(target - 1), priorityAt(target)))
}

// ---- Priorities for battles against one faction ----

const prioritySettingsOf = ({ core, lists, hidden }: RowPrioritySettings): RowPrioritySettings => ({
  core,
  lists,
  hidden,
})

export const hasOwnOrder = ({ vs = {} }: RowPriorities, factionId: string | undefined): factionId is string =>
  factionId !== undefined && Object.keys(vs).includes(factionId)

/** The priorities that apply against that faction. */
export const priorityView = (priorities: RowPriorities, factionId?: string): RowPriorities =>
  hasOwnOrder(priorities, factionId) ? { ...priorities, ...priorities.vs?.[factionId] } : priorities

/**
 * Applies `edit` to the priorities used against the faction: the separate ones if there are any, otherwise the usual
 * ones.
 */
export function editView(
  priorities: RowPriorities,
  factionId: string | undefined,
  edit: (view: RowPriorities) => RowPriorities,
): RowPriorities {
  if (!hasOwnOrder(priorities, factionId)) return edit(priorities)
  const view = priorityView(priorities, factionId)
  const edited = edit(view)
  return edited === view
    ? priorities
    : { ...priorities, vs: { ...priorities.vs, [factionId]: prioritySettingsOf(edited) } }
}

export const startOwnOrder = (priorities: RowPriorities, factionId: string): RowPriorities =>
  !factionId || hasOwnOrder(priorities, factionId)
    ? priorities
    : { ...priorities, vs: { ...priorities.vs, [factionId]: prioritySettingsOf(priorities) } }

export function dropOwnOrder(priorities: RowPriorities, factionId: string): RowPriorities {
  if (!hasOwnOrder(priorities, factionId)) return priorities
  const { vs, ...common } = priorities
  const { [factionId]: _, ...others } = vs!
  return Object.keys(others).length ? { ...common, vs: others } : common
}

// ---- What is stored ----

const fieldsOf = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : {}

const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? [...new Set(value.filter((text) => typeof text === 'string'))] : []

/** Reads the stored priorities and hidden rows. Earlier versions stored a hidden row as a priority of 0. */
function readPart(numbers: unknown, hidden: unknown): { priorities: Numbers; hidden: string[] } {
  const entries = Object.entries(fieldsOf(numbers)).filter((entry): entry is [string, number] =>
    Number.isFinite(entry[1]),
  )
  const zeros = entries.filter(([, priority]) => priority === 0).map(([key]) => key)
  return {
    priorities: Object.fromEntries(entries.filter(([, value]) => value !== 0 && value !== PRIORITY_DEFAULT)),
    hidden: [...new Set([...textsOf(hidden), ...zeros])],
  }
}

function readPrioritySettings(value: unknown): RowPrioritySettings {
  const { core, lists, hidden } = fieldsOf(value)
  const { core: hiddenCore, lists: hiddenLists } = fieldsOf(hidden)
  const shared = readPart(core, hiddenCore)
  const keys = [...new Set([...Object.keys(fieldsOf(lists)), ...Object.keys(fieldsOf(hiddenLists))])]
  const parts = keys.map((key) => [key, readPart(fieldsOf(lists)[key], fieldsOf(hiddenLists)[key])] as const)
  const filled = <T extends object>(entries: [string, T][]) =>
    Object.fromEntries(entries.filter(([, part]) => Object.keys(part).length))
  return {
    core: shared.priorities,
    lists: filled(parts.map(([key, { priorities }]) => [key, priorities])),
    hidden: { core: shared.hidden, lists: filled(parts.map(([key, part]) => [key, part.hidden])) },
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Reads stored JSON, or the value parsed from it, and drops malformed parts. */
export function normalizePriorities(stored: unknown): RowPriorities {
  const fields = fieldsOf(typeof stored === 'string' ? parsed(stored) : stored)
  const layers = Object.entries(fieldsOf(fields.vs)).filter(
    ([id, layer]) => id && typeof layer === 'object' && layer !== null && !Array.isArray(layer),
  )
  return {
    on: fields.on === true,
    ...readPrioritySettings(fields),
    ...(layers.length && {
      vs: Object.fromEntries(layers.map(([id, layer]) => [id, readPrioritySettings(layer)])),
    }),
  }
}
