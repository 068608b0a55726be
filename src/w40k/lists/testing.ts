/*
 * Builds units, lists and Crusade records for tests from a few fields. Defaults come first and the
 * given fields are spread over them, so a test states only what matters to it.
 */
import {
  type BattleHonour,
  type BattleScar,
  type CrusadeCard,
  type CrusadeForce,
  newCard,
  newEntryTimeAndIds,
} from './crusade/records'
import { startCrusadeTx } from './crusade/transactions'
import type { Roster, RosterUnit } from './records'

// Shorthand for building lists in tests.

export const entry = (uid: string, more: Partial<RosterUnit> = {}): RosterUnit => ({
  uid,
  unitId: uid,
  name: uid,
  tierIndex: 0,
  points: 0,
  ...more,
})

/**
 * The times are fixed, so a test that compares times must set its own or move its clock past them.
 */
export const list = (units: RosterUnit[] = [], more: Partial<Roster> = {}): Roster => ({
  id: 'l',
  name: 'L',
  edition: '11e',
  factionId: 'orks',
  factionName: 'Orks',
  detachmentNames: [],
  dpLimit: 3,
  pointsLimit: 2000,
  units,
  createdAt: '2026-01-01T00:00:00.000Z',
  updatedAt: '2026-01-01T00:00:00.000Z',
  ...more,
})

/** A Crusade that has just begun, with the given fields changed. */
export const crusadeForce = (more: Partial<CrusadeForce> = {}): CrusadeForce => ({
  ...startCrusadeTx(list(), newEntryTimeAndIds()).crusade!,
  ...more,
})

/**
 * Honours may leave out fields, and scars are just names; `crusadeCard` fills in the rest.
 */
interface CardInShort extends Partial<Omit<CrusadeCard, 'honours' | 'scars'>> {
  honours?: Partial<BattleHonour>[]
  /** Names of the scars. */
  scars?: string[]
}

/**
 * Ids come from the position, such as “honour-0”, unless an honour brings its own.
 */
export const crusadeCard = ({ honours = [], scars = [], ...more }: CardInShort = {}): CrusadeCard => ({
  ...newCard(''),
  ...more,
  honours: honours.map((honour, at) => ({
    id: `honour-${at}`,
    at: '',
    kind: 'trait',
    name: 'Trait',
    points: 1,
    ...honour,
  })),
  scars: scars.map((name, at): BattleScar => ({ id: `scar-${at}`, at: '', name })),
})
