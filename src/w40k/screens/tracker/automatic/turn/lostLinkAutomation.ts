import type { TrackerAutomation } from '../flow/flow'

/** Closes the options of a lost link once it is back or has been given up. */
export const lostLinkAutomation: TrackerAutomation = {
  moved: (flow, { engine }) =>
    flow.sheet?.kind === 'link' && (engine.connected || !engine.linked) ? { ...flow, sheet: null } : flow,
}
