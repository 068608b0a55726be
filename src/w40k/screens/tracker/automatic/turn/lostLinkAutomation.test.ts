/*
 * Opens the link sheet in a flow, runs `moved` on it and checks whether the sheet is still there
 * for three states of the link.
 */
import { expect, test } from 'vitest'
import { INITIAL_TRACKER_FLOW, type TrackerFlowInputs } from '../flow/flow'
import { lostLinkAutomation } from './lostLinkAutomation'

test.each([
  ['still gone', { linked: true, connected: false }, true],
  ['back', { linked: true, connected: true }, false],
  ['given up', { linked: false, connected: false }, false],
])('the options of a lost link stay open only while it is lost: %s', (_, engine, stay) => {
  // `moved` takes just `engine` from its inputs here, so the cast can leave out the rest.
  const now = { engine } as TrackerFlowInputs
  const flow = lostLinkAutomation.moved?.({ ...INITIAL_TRACKER_FLOW, sheet: { kind: 'link' } }, now, now)
  expect(flow?.sheet !== null).toBe(stay)
})
