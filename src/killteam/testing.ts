/*
 * Builds complete records for tests from plain defaults. Each builder spreads `more` last, so a
 * test states just the fields it cares about. The merge is shallow: a `us` given to `testBattle`
 * replaces that whole object. `testBattle(3)` makes operatives op0 to op2 through `testOp` and
 * sets `enemyStart` to 3.
 */
import type { KTOperative, KTTeam } from './data/records'
import type { KTBattle, KTBattleOp, KTGameRecord, KTRoster } from './lists/records'

/**
 * A fixed time keeps records equal from run to run.
 */
const LONG_AGO = '2026-01-01T00:00:00.000Z'

export const testRoster = (id: string, more: Partial<KTRoster> = {}): KTRoster => ({
  id,
  name: id,
  teamId: 'none',
  ops: [],
  equipment: [],
  createdAt: LONG_AGO,
  updatedAt: LONG_AGO,
  ...more,
})

export const testGame = (id: string, more: Partial<KTGameRecord> = {}): KTGameRecord => ({
  id,
  at: LONG_AGO,
  opponent: 'Ann',
  us: 0,
  them: 0,
  result: 'draw',
  ...more,
})

/** A datacard with the minimum that rosters need. */
export const testCard = (id: string, more: Partial<KTOperative> = {}): KTOperative => ({
  id,
  name: id,
  keywords: [],
  apl: 2,
  move: '6"',
  save: '4+',
  wounds: 8,
  weapons: [],
  cats: [],
  ...more,
})

export const testTeam = (more: Partial<KTTeam>): KTTeam => ({
  id: 'none',
  name: 'None',
  alliance: 'chaos',
  rules: [],
  equipment: [],
  operatives: [],
  limits: [],
  ...more,
})

/**
 * `maxWounds` and `wounds` are independent fields: overriding one leaves the other at 8.
 */
const testOp = (uid: string, more: Partial<KTBattleOp> = {}): KTBattleOp => ({
  uid,
  opId: uid,
  name: uid,
  maxWounds: 8,
  wounds: 8,
  order: 'conceal',
  expended: false,
  counteracted: false,
  out: false,
  ...more,
})

/** A battle with `count` operatives on each side. */
export const testBattle = (count: number, more: Partial<KTBattle> = {}): KTBattle => ({
  id: 'battle-1',
  rosterId: 'a',
  teamId: 'none',
  opponent: 'Ann',
  equipment: [],
  step: 'initiative',
  tp: 1,
  phase: 'strategy',
  initiative: null,
  us: { cp: 2, crit: 0, tac: 0 },
  them: { cp: 2, crit: 0, tac: 0 },
  enemyStart: count,
  enemyDown: 0,
  ops: Array.from({ length: count }, (_, at) => testOp(`op${at}`)),
  log: [],
  startedAt: LONG_AGO,
  ...more,
})
