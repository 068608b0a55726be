/*
 * Opens the ledger of a battle: 2CP for the player's own side if the blessing was chosen,
 * otherwise empty.
 */
import type { BattleCrusade, CpLogEntry } from '../records'
import { pushCp } from './ledger'

/**
 * Also appears as the reason in the ledger.
 */
export const HIGH_STRATEGY_BLESSING = 'High Strategy'

/** The ledger with which a battle opens. */
export const startingCpLog = (choice: BattleCrusade | undefined): CpLogEntry[] =>
  choice?.blessings.includes(HIGH_STRATEGY_BLESSING)
    ? pushCp([], { side: 'me', delta: 2, reason: HIGH_STRATEGY_BLESSING, kind: 'manual', round: 1 })
    : []
