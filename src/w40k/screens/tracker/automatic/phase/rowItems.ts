import { memoize } from '@/basics/memoize'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { PhaseTrigger } from '@/w40k/battle/force'
import { BATTLE_SHOCK_ID } from '@/w40k/battle/rules/battleShock'
import {
  COMMAND_REROLL_REACTION_ROW,
  COMMAND_REROLL_ROW,
  isHidden,
  NEW_ORDERS_ROW,
  type PriorityRow,
  priorityOf,
  type RowPriorities,
} from '@/w40k/battle/rules/rows/rowPriorities'

/** Whether a row is used by the player whose turn it is, or by the one who reacts. */
export type TurnRole = 'acting' | 'reacting'

/** An entry of a phase panel: a rule, or a control such as New Orders that is sorted among the rules. */
export type RowItem = { key: string; row: PriorityRow } & (
  | { kind: 'trigger' | 'quick'; trigger: PhaseTrigger }
  | { kind: 'newOrders' | 'reroll' }
)

/** Ids of the Command Re-roll's two rows. If a player dismisses a row, the battle stores its id. */
export const COMMAND_REROLL_IDS: Record<TurnRole, string> = {
  acting: 'command-reroll',
  reacting: 'command-reroll-reaction',
}

type Engine = Pick<
  BattleEngine,
  | 'triggers'
  | 'quickStratagems'
  | 'reactiveTriggers'
  | 'opponentStratagems'
  | 'hiddenRows'
  | 'prioritiesOn'
  | 'priorityOrder'
  | 'priorityList'
  | 'dismissedHere'
>

interface Offers {
  /** Whether this phone's player can act in the current turn. */
  acts: boolean
  newOrders: boolean
  /** Whether the game is played with the Command Re-roll. */
  reroll: boolean
}

const itemsOf = (kind: 'trigger' | 'quick') =>
  memoize((trigger: PhaseTrigger): RowItem => ({ key: trigger.id, row: trigger, kind, trigger }))
const ITEMS = { trigger: itemsOf('trigger'), quick: itemsOf('quick') }

const ofTriggers = (kind: keyof typeof ITEMS, rows: readonly PhaseTrigger[]): RowItem[] =>
  rows.map(ITEMS[kind])

/** Sorts by priority, the highest first. Items of equal priority keep their order. */
const ranked = (items: RowItem[], order: RowPriorities, list: string): RowItem[] =>
  items
    .map((item) => ({ item, priority: priorityOf(order, list, item.row) }))
    .sort((a, b) => b.priority - a.priority)
    .map(({ item }) => item)

const NEW_ORDERS: RowItem = { key: 'new-orders', row: NEW_ORDERS_ROW, kind: 'newOrders' }
const REROLL: Record<TurnRole, RowItem> = {
  acting: { key: COMMAND_REROLL_IDS.acting, row: COMMAND_REROLL_ROW, kind: 'reroll' },
  reacting: { key: COMMAND_REROLL_IDS.reacting, row: COMMAND_REROLL_REACTION_ROW, kind: 'reroll' },
}

const rowsShown = ({ prioritiesOn, priorityOrder }: Engine, list: string, items: RowItem[]): RowItem[] =>
  prioritiesOn ? items.filter(({ row }) => !isHidden(priorityOrder, list, row)) : items

/** What the player whose turn it is can do: Battle-shock, Stratagems, the Command Re-roll, then their other rules. */
export function activePlayerRows(engine: Engine, { acts, newOrders, reroll: offered }: Offers): RowItem[] {
  const { triggers, quickStratagems, priorityList, priorityOrder, prioritiesOn, dismissedHere } = engine
  const rules = ofTriggers('trigger', triggers)
  const isShock = ({ key }: RowItem) => key === BATTLE_SHOCK_ID
  const controls = [
    ...(newOrders ? [NEW_ORDERS] : []),
    ...(acts ? ofTriggers('quick', quickStratagems) : []),
    ...(offered && !dismissedHere(COMMAND_REROLL_IDS.acting) ? [REROLL.acting] : []),
  ]
  const items = [
    ...rules.filter(isShock),
    ...rowsShown(engine, priorityList.acting, controls),
    ...rules.filter((item) => !isShock(item)),
  ]
  return prioritiesOn ? ranked(items, priorityOrder, priorityList.acting) : items
}

/**
 * Splits the rows into the parts of their panel. By default the Stratagems have a part of their own; with priorities
 * on, all rows form one list.
 */
export function groupActivePlayerRows(items: readonly RowItem[], prioritiesOn: boolean) {
  const isFirst = ({ key }: RowItem) => !prioritiesOn && key === BATTLE_SHOCK_ID
  const isPaid = ({ kind }: RowItem) => prioritiesOn || kind === 'quick' || kind === 'newOrders'
  return {
    first: items.filter(isFirst),
    paid: items.filter(isPaid),
    others: items.filter((item) => !isFirst(item) && !isPaid(item)),
  }
}

/** Whether the phase has nothing of its own to list. The Command Re-roll doesn't count, since every phase has it. */
export const hasNothingToList = (items: readonly RowItem[], prioritiesOn: boolean): boolean =>
  prioritiesOn ? !items.length : items.every(({ kind }) => kind === 'reroll')

/** What can be used in response to the current turn: reactions and the Command Re-roll. */
export function reactionRows(engine: Engine, offered: boolean): RowItem[] {
  const { reactiveTriggers, priorityList, priorityOrder, prioritiesOn, dismissedHere } = engine
  const controls = offered && !dismissedHere(COMMAND_REROLL_IDS.reacting) ? [REROLL.reacting] : []
  const items = [
    ...ofTriggers('trigger', reactiveTriggers),
    ...rowsShown(engine, priorityList.reacting, controls),
  ]
  return prioritiesOn ? ranked(items, priorityOrder, priorityList.reacting) : items
}

/** The Stratagems that the opponent can use now, shown for reference on a linked phone. */
export const opponentStratagemRows = ({
  opponentStratagems,
  priorityList,
  priorityOrder,
  prioritiesOn,
}: Engine) => {
  const items = ofTriggers('trigger', opponentStratagems)
  return prioritiesOn ? ranked(items, priorityOrder, priorityList.theirs) : items
}

export interface HiddenItem {
  key: string
  row: PriorityRow
  /** Key of the list in which the row was hidden. */
  list: string
}

/** The rows that the player has hidden for good, including controls such as the Command Re-roll. */
export function hiddenItems(
  { hiddenRows, prioritiesOn, priorityOrder, priorityList }: Engine,
  seat: TurnRole,
  { newOrders, reroll: offered }: Pick<Offers, 'newOrders' | 'reroll'>,
): HiddenItem[] {
  if (!prioritiesOn) return []
  const list = priorityList[seat]
  const controls = [
    ...(offered ? [REROLL[seat]] : []),
    ...(newOrders && seat === 'acting' ? [NEW_ORDERS] : []),
  ]
  const rows = hiddenRows[seat === 'acting' ? 'active' : 'reactive']
  return [
    ...controls
      .filter(({ row }) => isHidden(priorityOrder, list, row))
      .map(({ key, row }) => ({ key, row, list })),
    ...rows.map((hidden) => ({ key: hidden.row.id, ...hidden })),
  ]
}
