import type { FlowPart } from '../flow/flow'

/** The options of a lost link go once it is back, or given up. */
export const linkPart: FlowPart = {
  moved: (flow, { engine }) =>
    flow.sheet?.kind === 'link' && (engine.connected || !engine.linked) ? { ...flow, sheet: null } : flow,
}
