import type { TrackerAutomation } from '../flow/flow'

/**
 * If two linked phones lose their connection, the player can open a sheet with options. This automation closes the
 * sheet once the phones are connected again or the link has ended.
 */
export const lostLinkAutomation: TrackerAutomation = {
  moved: (flow, { engine }) =>
    flow.sheet?.kind === 'link' && (engine.connected || !engine.linked) ? { ...flow, sheet: null } : flow,
}
