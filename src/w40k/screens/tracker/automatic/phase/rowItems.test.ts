/*
 * Checks which rows a phase lists, in which order and in which groups, with plain objects in place
 * of the battle engine. Most checks compare only the keys, since these identify both the rules and
 * the controls sorted among them. The same fixture serves with priorities on and off, so the
 * default order can be compared between the two.
 */
import { expect, test } from 'vitest'
import type { PhaseTrigger } from '@/w40k/battle/force'
import {
  COMMAND_REROLL_ROW,
  hideRow,
  NO_PRIORITIES,
  type RowPriorities,
  withPriority,
} from '@/w40k/battle/rules/rows/rowPriorities'
import {
  activePlayerRows,
  groupActivePlayerRows,
  hasNothingToList,
  hiddenItems,
  reactionRows,
} from './rowItems'

const row = (id: string, fields: Partial<PhaseTrigger> = {}): PhaseTrigger => ({
  id,
  name: id,
  text: '',
  phase: 'command',
  turn: 'your',
  source: 'army',
  ...fields,
})

/**
 * Has one row for each source that the functions read, apart from the opponent's. The acting and
 * reacting lists have different keys, so a row hidden in one is still listed in the other.
 */
const engine = (priorities: RowPriorities = NO_PRIORITIES, dismissed: string[] = []) => ({
  triggers: [row('waaagh'), row('core:battle-shock', { source: 'core' })],
  quickStratagems: [row('strike', { source: 'stratagem', cost: 1 })],
  reactiveTriggers: [row('parry')],
  opponentStratagems: [],
  hiddenRows: { active: [], reactive: [] },
  priorityOrder: priorities,
  prioritiesOn: priorities.on,
  priorityList: { acting: 'mine', reacting: 'theirs', theirs: 'theirs' },
  dismissedHere: (id: string) => dismissed.includes(id),
})
const OFFERS = { acts: true, newOrders: true, reroll: true }
const USUAL = ['core:battle-shock', 'new-orders', 'strike', 'command-reroll', 'waaagh']
/**
 * Turns priorities on without storing any, so the order comes from the defaults.
 */
const ON = { ...NO_PRIORITIES, on: true }

const keys = (items: { key: string }[]) => items.map(({ key }) => key)

test('what must be done is listed first, then what costs command points, with and without priorities', () => {
  expect(keys(activePlayerRows(engine(), OFFERS))).toEqual(USUAL)
  expect(keys(activePlayerRows(engine(ON), OFFERS))).toEqual(USUAL)
  // Raised to 7, the rule moves from the last place to the first, ahead of Battle-shock too.
  const first = withPriority(ON, 'mine', row('waaagh'), 7)
  expect(keys(activePlayerRows(engine(first), OFFERS))[0]).toBe('waaagh')
  // Quick stratagems are listed only for a player who can act in this turn.
  expect(keys(activePlayerRows(engine(), { ...OFFERS, acts: false, newOrders: false }))).not.toContain(
    'strike',
  )
})

test('a Command Re-roll dismissed for the phase or hidden for good isn’t listed, and a hidden one can be shown again', () => {
  expect(keys(activePlayerRows(engine(NO_PRIORITIES, ['command-reroll']), OFFERS))).not.toContain(
    'command-reroll',
  )
  const hidden = engine(hideRow(ON, 'mine', COMMAND_REROLL_ROW))
  expect(keys(activePlayerRows(hidden, OFFERS))).not.toContain('command-reroll')
  // The Command Re-roll has a separate row for reactions, which isn't hidden.
  expect(keys(reactionRows(hidden, true))).toEqual(['parry', 'command-reroll-reaction'])
  // The result names the list in which the row was hidden, which is needed to show it again.
  expect(hiddenItems(hidden, 'acting', OFFERS)).toMatchObject([{ key: 'command-reroll', list: 'mine' }])
  expect(hiddenItems(hidden, 'reacting', OFFERS)).toEqual([])
})

test('a phase’s rows are split into groups unless they are sorted by priority, and a phase with only the Command Re-roll counts as empty', () => {
  const items = activePlayerRows(engine(), OFFERS)
  // Split by kind, and by id for Battle-shock. The Command Re-roll isn't counted as paid here, so
  // it ends up with the other rules.
  const { first, paid, others } = groupActivePlayerRows(items, false)
  expect([first, paid, others].map(keys)).toEqual([
    ['core:battle-shock'],
    ['new-orders', 'strike'],
    ['command-reroll', 'waaagh'],
  ])
  // With priorities on, one group takes all the rows, so that Battle-shock isn't set apart and the
  // sorted order stays whole.
  expect(keys(groupActivePlayerRows(items, true).paid)).toEqual(USUAL)
  const reroll = items.filter(({ kind }) => kind === 'reroll')
  expect([hasNothingToList(items, false), hasNothingToList(reroll, false)]).toEqual([false, true])
})
