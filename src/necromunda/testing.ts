/*
 * Builds fighters, gangs, battles and outcomes for tests, filled with defaults, so that a test
 * names only the fields it is about. `more` is spread last and replaces whole fields, without
 * merging nested ones.
 */
import { startBattle } from './battle/startBattle'
import { BLANK_PROFILE } from './data/profile'
import type { NecroBattle, NecroFighter, NecroGang, NecroOutcome } from './lists/records'

/**
 * A fixed time, so that results don't depend on when a test runs.
 */
export const LONG_AGO = '2026-01-01T00:00:00.000Z'

/**
 * The id doubles as the name. The blank profile is copied, so a test that sets a stat on one
 * fighter doesn't change the others.
 */
export const testFighter = (id: string, more: Partial<NecroFighter> = {}): NecroFighter => ({
  id,
  name: id,
  type: 'Ganger',
  role: 'ganger',
  cost: 50,
  profile: { ...BLANK_PROFILE },
  weapons: [],
  wargear: [],
  skills: [],
  xp: 13,
  startXp: 13,
  advances: [],
  injuries: [],
  state: 'ready',
  createdAt: LONG_AGO,
  ...more,
})

export const testGang = (id: string, more: Partial<NecroGang> = {}): NecroGang => ({
  id,
  name: id,
  factionId: 'escher',
  credits: 100,
  reputation: 0,
  cycle: 1,
  stash: [],
  territories: [],
  fighters: [],
  log: [],
  createdAt: LONG_AGO,
  updatedAt: LONG_AGO,
  ...more,
})

/** A battle of the whole gang, in its action phase. */
export const testBattle = (gang: NecroGang, more: Partial<NecroBattle> = {}): NecroBattle => ({
  ...startBattle(gang, {
    id: 'battle-1',
    startedAt: LONG_AGO,
    crew: gang.fighters.map(({ id }) => id),
    opponent: 'Ann',
  }),
  step: 'action',
  ...more,
})

export const testBattleOutcome = (more: Partial<NecroOutcome> = {}): NecroOutcome => ({
  result: 'win',
  credits: 0,
  reputation: 0,
  xp: {},
  injuries: {},
  ...more,
})
