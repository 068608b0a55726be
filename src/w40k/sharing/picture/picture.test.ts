/*
 * Checks the layout of a list's picture and the storage of the last finished one. The layout tests
 * draw no pixels: they lay out small made-up lists and inspect the shapes that come back. Text
 * boxes are worked out with the same `textW` that the layout uses, so they test the placing and
 * not the real fonts. The storage test works on state of the module, which it empties at its end.
 */
import { expect, test } from 'vitest'
import type { Roster } from '@/w40k/lists/records'
import { entry, list } from '@/w40k/lists/testing'
import { textW } from './measure'
import { layoutPrettyImage } from './prettyImage'
import type { ScenePrim, TextPrimitive } from './scene'
import { cachedSheet, dropSheet, holdSheet, prettyKey } from './sheetFile'

const COLOURS = { accent: '#6FAE2F', accentBright: '#97D653' }
const LONG = 'The Very Long and Winding Name of an Army That Nobody Could Ever Hope to Remember in Full'
const WORD = 'WAAAGH'.repeat(20)

const drawn = (roster: Roster, player?: string) => layoutPrettyImage(roster, { ...COLOURS, player })
const isText = (prim: ScenePrim): prim is TextPrimitive => prim.k === 'text'

test('the picture is higher if the list has more units', () => {
  // 140 for the heading, 17 for one row of chips, 14 of space, 4 and the footer's 92, and 16 below
  // make 283.
  expect(drawn(list()).height).toBe(283)
  // A unit without details adds 65: 20 for the role's line, a card of 30, and gaps of 7 and 8.
  expect(drawn(list([entry('a')])).height).toBe(348)
})

test('the QR code of a long list is large enough to be scanned', () => {
  const units = Array.from({ length: 30 }, (_, at) => entry(`unit-${at * at}`, { nickname: `No. ${at}` }))
  const code = drawn(list(units)).prims.find((prim) => prim.k === 'qr')!
  // Units of the layout for each module of the code, not pixels.
  expect(code.size / code.symbol.size).toBeGreaterThanOrEqual(1.25)
})

test.each([
  ['long names', LONG],
  ['a single endless word', WORD],
  ['emoji', '💀'.repeat(60)],
])('no text leaves the picture or overlaps another one: %s', (_, name) => {
  // The first two units form one attached group and the third stands alone, so both kinds of cards
  // are laid out.
  const units = [
    entry('leader', { attachedToUid: 'squad', warlord: true, enhancementName: name }),
    entry('squad', { name, nickname: name }),
    entry('walker', { alliedFactionId: 'tyranids' }),
  ]
  const roster = list(units, { name, factionName: name, detachmentNames: [name], disposition: name })
  const texts = drawn(roster, name).prims.filter(isText)
  const boxes = texts.map((text) => {
    const width = textW(text.t, text)
    const left = text.anchor === 'end' ? text.x - width : text.x
    // Capitals are taken to reach 0.7 of the font size above the baseline; descenders are left
    // out.
    return { t: text.t, left, right: left + width, top: text.y - text.s * 0.7, bottom: text.y }
  })
  expect(boxes.filter(({ left, right }) => left < 0 || right > 540)).toEqual([])
  // Compares each pair once. Boxes that merely touch don't count as overlapping.
  const meeting = boxes.flatMap((one, at) =>
    boxes
      .slice(at + 1)
      .filter((other) => one.left < other.right && other.left < one.right)
      .filter((other) => one.top < other.bottom && other.top < one.bottom)
      .map((other) => `${one.t} / ${other.t}`),
  )
  expect(meeting).toEqual([])
  // No text may end in half an emoji, which can't be written into a file: `encodeURIComponent` throws for it.
  expect(() => encodeURIComponent(texts.map(({ t }) => t).join())).not.toThrow()
})

test('a stored picture is only used for the list exactly as it was drawn', () => {
  // The detachment offers two dispositions, but a list for a tournament only shows its own.
  const roster = list([entry('a')], { detachmentNames: ['War Horde'], disposition: 'Take and Hold' })
  holdSheet(prettyKey(roster, 'Ann'), 'file')
  expect(cachedSheet(prettyKey({ ...roster, tournament: true }, 'Ann'))).toBeUndefined()
  // A copy with the same content has the same key, because keys are compared as text and not by
  // object.
  expect(cachedSheet(prettyKey({ ...roster }, 'Ann'))).toBe('file')
  expect(cachedSheet(prettyKey(roster, 'Bo'))).toBeUndefined()
  expect(cachedSheet(prettyKey(list([entry('a', { nickname: 'Rex' })]), 'Ann'))).toBeUndefined()
  dropSheet()
  expect(cachedSheet(prettyKey(roster, 'Ann'))).toBeUndefined()
})
