/*
 * Puts an open link sheet through `moved` and checks that it closes when the phones are connected
 * again or no longer linked.
 */
import { expect, test } from 'vitest'
import { type FlowScene, INITIAL_FLOW } from '../flow/flow'
import { lostLinkPart } from './lostLinkPart'

test.each([
  ['still gone', { linked: true, connected: false }, true],
  ['back', { linked: true, connected: true }, false],
  ['given up', { linked: false, connected: false }, false],
])('the options of a lost link stay open only while it is lost: %s', (_, engine, stay) => {
  // The part reads nothing but `engine`, so this scene needs no other fields.
  const now = { engine } as FlowScene
  const flow = lostLinkPart.moved?.({ ...INITIAL_FLOW, sheet: { kind: 'link' } }, now, now)
  expect(flow?.sheet !== null).toBe(stay)
})
