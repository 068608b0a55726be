import type { NecroFighter } from '../../lists/records'

/** Changes the fighter as it is stored now, so that two quick presses both count. */
export type EditFighter = (next: (fighter: NecroFighter) => NecroFighter) => void
