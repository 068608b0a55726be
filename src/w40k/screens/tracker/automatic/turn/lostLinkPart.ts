import type { FlowPart } from '../flow/flow'

/** Closes the options of a lost link once it is back or has been given up. */
export const lostLinkPart: FlowPart = {
  moved: (flow, { engine }) =>
    flow.sheet?.kind === 'link' && (engine.connected || !engine.linked) ? { ...flow, sheet: null } : flow,
}
