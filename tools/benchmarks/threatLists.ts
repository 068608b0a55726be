import { getFactionData } from '../../src/w40k/data/registry'
import type { Roster, RosterUnit } from '../../src/w40k/lists/records'

/** A list with the two named units, the first attached to the second, and 23 others. */
function listOf(factionId: string, leader: string, squad: string): Roster {
  const faction = getFactionData('11e', factionId)!
  const entry = (name: string, uid: string, more: Partial<RosterUnit> = {}): RosterUnit => {
    const sheet = faction.units.find((unit) => unit.name === name)!
    const tier = sheet.pricing.findIndex(({ models }) => models === 10)
    return { uid, unitId: sheet.id, name, tierIndex: Math.max(0, tier), points: 100, ...more }
  }
  const others = faction.units.slice(0, 23).map(({ name }, at) => entry(name, `other-${at}`))
  const units = [entry(squad, 'squad'), entry(leader, 'leader', { attachedToUid: 'squad' }), ...others]
  return {
    id: factionId,
    name: factionId,
    edition: '11e',
    factionId,
    factionName: faction.name,
    detachmentNames: [faction.detachments![0]!.name],
    dpLimit: 3,
    pointsLimit: 2000,
    units,
    createdAt: '',
    updatedAt: '',
  }
}

/** Each list has a squad of ten with the uid "squad", led by a character. */
export const THREAT_LISTS = [
  listOf('space-marines', 'Captain', 'Sternguard Veteran Squad'),
  listOf('orks', 'Warboss', 'Boyz'),
]
