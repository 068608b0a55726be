import type { Roster, RosterUnit } from './records'

/** Short forms of lists for tests. */

export const entry = (uid: string, more: Partial<RosterUnit> = {}): RosterUnit => ({
  uid,
  unitId: uid,
  name: uid,
  tierIndex: 0,
  points: 0,
  ...more,
})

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
