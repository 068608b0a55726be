import type { NecroFighter } from '../../lists/records'

/**
 * Changes the fighter as it is stored now, so that quick presses all count. Returning the same object saves nothing.
 */
export type EditFighter = (next: (fighter: NecroFighter) => NecroFighter) => void
