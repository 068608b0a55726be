/** Runs something once the browser has painted what there is to show now. */
export const afterFrame = (run: () => void): void => void requestAnimationFrame(() => setTimeout(run))
