import type { NecroFighter } from '../../lists/records'

/** Changes the fighter as it is stored now, so that quick presses all count; the very same record saves nothing. */
export type EditFighter = (next: (fighter: NecroFighter) => NecroFighter) => void
