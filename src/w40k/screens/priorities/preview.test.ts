import { expect, test } from 'vitest'
import { table } from '@/w40k/battle/engine/testing'
import {
  hideRow,
  moveRow,
  NO_PRIORITIES,
  prioritize,
  type RowPriorities,
} from '@/w40k/battle/rules/rowPriorities'
import { myList } from '@/w40k/battle/testing'
import { arrangePreview, PREVIEW_PHASES, previewForce, previewList, previewRows } from './preview'

const roster = {
  ...myList('orks', [{ name: 'Boyz' }, { name: 'Warboss' }]),
  detachmentNames: ['War Horde'],
}
const list = previewList(roster)
const keysOf = (rows: readonly { key: string }[]) => rows.map(({ key }) => key)

test('each phase stands in the preview as the battle then shows it', () => {
  const game = table({ rosterId: roster.id, myFactionId: 'orks', round: 2 }, roster)
  for (const phase of PREVIEW_PHASES) {
    const rows = previewRows(previewForce(roster), phase, 'mine')
    expect(new Set(keysOf(rows)).size).toBe(rows.length)
    const order = arrangePreview(rows, NO_PRIORITIES, list)
    const moved: RowPriorities = {
      ...moveRow(
        NO_PRIORITIES,
        list,
        order.map(({ row }) => row),
        order.length - 1,
        0,
      ),
      on: true,
    }
    const arranged = arrangePreview(rows, moved, list)
    expect(arranged[0]!.key).toBe(order.at(-1)!.key)

    // The battle's own rows, ranked by the same priorities.
    const { shown } = prioritize(game.view('triggers'), moved, list)
    const inBattle = shown.map(({ id }) => id)
    expect(keysOf(arranged).filter((key) => inBattle.includes(key))).toEqual(inBattle)
    game.play('advancePhase')
  }
})

test('a hidden row keeps its place', () => {
  const rows = previewRows(previewForce(roster), 'command', 'mine')
  const view = hideRow(NO_PRIORITIES, list, rows[1]!.row)
  const arranged = arrangePreview(rows, view, list)
  expect(keysOf(arranged)).toEqual(keysOf(rows))
  expect(arranged.map(({ hidden }) => hidden).indexOf(true)).toBe(1)
})
