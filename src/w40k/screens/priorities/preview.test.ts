/*
 * Checks that the preview, built from the army list alone, agrees with what a played battle lists.
 * The main test walks a game through its phases and compares row keys in each one; the others pin
 * down single rows, duplicates and hidden rows. They share one small roster and its settings key.
 */
import { expect, test } from 'vitest'
import type { Side } from '@/battle/sides'
import { table } from '@/w40k/battle/engine/testing'
import { reactingRowId } from '@/w40k/battle/rules/rows/reminders'
import { hideRow, moveRow, NO_PRIORITIES } from '@/w40k/battle/rules/rows/rowPriorities'
import { myList } from '@/w40k/battle/testing'
import type { EditionId } from '@/w40k/data/records'
import { activePlayerRows, reactionRows } from '../tracker/automatic/phase/rowItems'
import {
  arrangePreview,
  PREVIEW_PHASES,
  type PreviewTurn,
  previewForce,
  previewList,
  previewRows,
} from './preview'

const roster = {
  ...myList('orks', [{ name: 'Boyz' }, { name: 'Warboss' }]),
  detachmentNames: ['War Horde'],
}
const list = previewList(roster)
const keysOf = (rows: readonly { key: string }[]) => rows.map(({ key }) => key)

test.each<[PreviewTurn, Side]>([
  ['mine', 'me'],
  ['theirs', 'opponent'],
])('the preview of each phase has the same rows as the battle: %s', (turn, firstTurn) => {
  // The loop below never sets a phase on this game. It advances the game once per pass, so
  // PREVIEW_PHASES must run in the battle's own order from its first phase.
  const game = table(
    { rosterId: roster.id, myFactionId: 'orks', myDetachments: roster.detachmentNames, round: 2, firstTurn },
    roster,
  )
  for (const phase of PREVIEW_PHASES) {
    const rows = previewRows(previewForce(roster), phase, turn)
    const order = arrangePreview(rows, NO_PRIORITIES, list).map(({ row }) => row)
    // Moves the last row to the top, so that the comparison covers a changed order and not just
    // the default one.
    const priorityOrder = { ...moveRow(NO_PRIORITIES, list, order, order.length - 1, 0), on: true }
    const arranged = arrangePreview(rows, priorityOrder, list)
    // Guards against a move that did nothing, which would leave the later comparison with little
    // to prove.
    expect(arranged[0]!.row).toBe(order.at(-1))

    const engine = {
      triggers: game.query('triggers'),
      quickStratagems: game.query('quickStratagems'),
      reactiveTriggers: game.query('reactiveTriggers'),
      opponentStratagems: game.query('opponentStratagems'),
      hiddenRows: game.query('hiddenRows'),
      priorityList: game.query('priorityList'),
      dismissedHere: game.query('dismissedHere'),
      prioritiesOn: true,
      priorityOrder,
    }
    const offers = { acts: true, newOrders: phase === 'command', reroll: true }
    const inBattle = turn === 'mine' ? activePlayerRows(engine, offers) : reactionRows(engine, true)
    // The battle's reacting rows carry an addition in their keys that the preview does not use, so
    // it is cut out before comparing.
    const reacting = reactingRowId('me', '')
    expect(keysOf(arranged)).toEqual(keysOf(inBattle).map((key) => key.replace(reacting, '')))
    game.play('advancePhase')
  }
})

test('the preview lists New Orders, which replaces a mission card, only in editions with mission cards', () => {
  const offers = (edition: EditionId) =>
    keysOf(previewRows(previewForce({ ...roster, edition }), 'command', 'mine')).includes('new-orders')
  // New Orders belongs to the player's own Command phase, hence the turn and phase used here.
  expect([offers('11e'), offers('10e')]).toEqual([true, false])
})

test('a rule due both at the start of the round and in its Command phase is listed once', () => {
  const knights = { ...myList('chaos-knights', []), detachmentNames: [] }
  const names = previewRows(previewForce(knights), 'command', 'theirs').map(({ row }) => row.name)
  expect(names.filter((name) => name === 'Harbingers of Dread')).toHaveLength(1)
})

test('a hidden row keeps its place in the preview', () => {
  const rows = previewRows(previewForce(roster), 'command', 'mine')
  // Hides the second row, so the flag is expected at index 1 while the keys keep their order.
  const view = hideRow(NO_PRIORITIES, list, rows[1]!.row)
  const arranged = arrangePreview(rows, view, list)
  expect(keysOf(arranged)).toEqual(keysOf(rows))
  expect(arranged.map(({ hidden }) => hidden).indexOf(true)).toBe(1)
})
