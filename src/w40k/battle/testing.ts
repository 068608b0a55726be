import type { SharedArmy, SharedArmyUnit } from '@/w40k/lists/armyRecord'
import type { RosterUnit } from '@/w40k/lists/records'
import { entry, list } from '@/w40k/lists/testing'
import { NEW_BATTLE_FIELDS } from './engine/battle'
import type { BattleSession, CpLogEntry } from './records'

// Short ways to write battles and armies in tests.

export const army = (faction: string, units: (Partial<SharedArmyUnit> & { name: string })[]): SharedArmy => ({
  app: 'quorvel',
  v: 1,
  name: faction,
  listId: `${faction}-list`,
  faction,
  factionName: faction,
  edition: '11e',
  points: 0,
  limit: 2000,
  detachments: [],
  units: units.map((unit) => ({ points: 0, ...unit })),
})

/** A battle as the setup starts it. */
export const battle = (fields: Partial<BattleSession> = {}): BattleSession => ({
  ...NEW_BATTLE_FIELDS,
  startedAt: '2026-03-01T10:00:00.000Z',
  activeTurn: fields.firstTurn ?? 'me',
  firstTurn: 'me',
  pointsLimit: 2000,
  ...fields,
})

export const myList = (factionId: string, units: (Partial<RosterUnit> & { name: string })[]) =>
  list(
    units.map((unit, at) => entry(`u${at + 1}`, unit)),
    { id: 'mine', factionId },
  )

/** The ledger as text, such as "me +1, opponent -2". */
export const ledgerSummary = (ledger: readonly CpLogEntry[]): string =>
  ledger.map(({ side, delta }) => `${side} ${delta < 0 ? '' : '+'}${delta}`).join(', ')
