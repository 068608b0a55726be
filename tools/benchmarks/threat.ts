// A led unit of ten against another, from two lists of 25 units, as the player taps switches.

import { getFactionData } from '@/w40k/data/registry'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { CUSTOM_FX } from '@/w40k/threat/customFx'
import { runThreat } from '@/w40k/threat/run'
import { resolveSide } from '@/w40k/threat/sides'
import { blankSide } from '@/w40k/threat/state'
import { time, timeEach } from './time'

declare const print: (text: string) => void

/** Two units that the names tell, the first attached to the second, and 23 others. */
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

const rosters = [
  listOf('space-marines', 'Captain', 'Sternguard Veteran Squad'),
  listOf('orks', 'Warboss', 'Boyz'),
]
const setup = (rosterId: string) => ({
  ...blankSide(),
  source: 'roster' as const,
  rosterId,
  unitUid: 'squad',
})

function tap(customFx: string[], skipToggleProbe = false) {
  const attacker = resolveSide({ ...setup('space-marines'), customFx }, rosters, '11e')!
  const defender = resolveSide(setup('orks'), rosters, '11e')!
  return runThreat(attacker.side, defender.side, 'shooting', { halfRange: true }, { skipToggleProbe })
}

const first = time('The first run', () => tap([]))
const marked = [...first.attackerCustom, ...first.defenderCustom].filter(({ noEffect }) => noEffect).length
print(`${first.math.length} weapons, ${CUSTOM_FX.length} switches, ${marked} without effect`)
const keys = CUSTOM_FX.filter(({ side }) => side === 'attack').map(({ key }) => key)
timeEach('A later one without marks', 40, (turn) => tap([keys[turn % keys.length]!], true))
timeEach('A later one with all marks', 40, (turn) => tap([keys[turn % keys.length]!]))
