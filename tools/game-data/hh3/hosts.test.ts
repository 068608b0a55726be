/*
 * Checks which extra detachments an army may add, what those detachments accept, and what a patron
 * brings to units and reactions. Most tests build a force with `forceWith` or `cohort`, change it
 * with `addDetachment` or `setSubFaction`, and read the result from `offered`, `rosterTotals` or
 * the battle functions. The order matters where one detachment opens another: it has to be in the
 * force before the next is offered.
 */
import { expect, test } from 'vitest'
import { abilitySourcesOf } from '@/hh3/battle/abilitySources'
import { powersInSlot, printedPowers } from '@/hh3/battle/powers'
import { powersFor } from '@/hh3/battle/psychic'
import { armyReactionCards } from '@/hh3/battle/reactions'
import { battleUnits, extraReactionPoints } from '@/hh3/battle/units'
import { addDetachment, availableDetachments } from '@/hh3/lists/detachments'
import { designationsFor, setSubFaction } from '@/hh3/lists/muster'
import type { HH3Roster } from '@/hh3/lists/records'
import { rosterTotals } from '@/hh3/lists/rosterTotals'
import { effectiveRules } from '@/hh3/lists/rulesInEffect'
import { slotCandidates } from '@/hh3/lists/slotFilling'
import { fieldedIn } from '@/hh3/lists/slotRescue'
import { detachmentIn, slotFillOf, withUnits } from '@/hh3/testing/forces'
import { data, emptyForceOf, forceWith, unit } from './testing/served.ts'

// Daemons with a patron of their own, and the armies that call upon them.

const offered = (force: HH3Roster) => availableDetachments(data, force).map(({ name }) => name)

// The leader and the allegiance both count. The same Esoterist opens two hosts for traitors and
// none for loyalists, and a traitor Centurion opens none.
test.each([
  ['Esoterist', 'traitor', ['Rapturous Host', 'Ætheric Incursion']],
  ['Esoterist', 'loyalist', []],
  ['Centurion', 'traitor', []],
  ['Prosperine Sorcerer', 'traitor', ['Ætheric Incursion']],
] as const)('with a %s the Thousand Sons, %s, can call upon %j', (leader, allegiance, hosts) => {
  const led = forceWith({ legion: 'thousand-sons', allegiance }, [], { 'primary/Command#0': leader })
  // Other detachments are on offer too, so only names that end in "Host" or contain "Incursion"
  // are compared.
  const called = offered(led).filter((name) => /Host$|Incursion/.test(name))
  // Both sides are sorted because the order of the offers doesn't matter here. `hosts` is
  // read-only through `as const`, so it is copied before sorting.
  expect(called.sort()).toEqual([...hosts].sort())
})

test('a Rapturous Host only accepts daemons of Slaanesh', () => {
  const led = forceWith({ legion: 'emperors-children', allegiance: 'traitor' }, [], {
    'primary/Command#0': 'Esoterist',
  })
  // The detachment is added by the id of its definition, but the force then knows it as
  // `rapturous-host-1`. The slot keys below need that second id.
  const host = addDetachment(data, led, 'rapturous-host')
  const names = detachmentIn(host, 'rapturous-host-1')
  expect(names.fills).toEqual([])
  const fill = {
    'Command - Herald of Slaanesh Only#0': 'Herald of Slaanesh',
    'Troops - Daemonettes Only#0': 'Daemonettes',
    'Troops - Daemonettes Only#1': 'Daemonettes',
    'Heavy Assault - Slaaneshi Fiends Only#0': 'Slaaneshi Fiends',
    'Fast Attack - Slaaneshi Seekers Only#0': 'Slaaneshi Seekers',
  }
  for (const [slotKey, name] of Object.entries(fill)) {
    // The list of candidates must hold exactly one unit, so a daemon of another patron in any of
    // these slots would fail the test.
    const candidates = slotCandidates(data, host, 'rapturous-host-1', slotKey)
    expect(candidates.map((each) => each.unit.name)).toEqual([name])
  }
  const full = Object.entries(fill).map(([slotKey, name]) => [`rapturous-host-1/${slotKey}`, name])
  // With its slots filled as above, the host must leave the whole force without issues, the
  // primary detachment and its Esoterist included.
  expect(rosterTotals(data, withUnits(host, Object.fromEntries(full), data)).issues).toEqual([])
})

test.each([
  ['word-bearers', ['Ætheric Incursion']],
  ['solar-auxilia', ['Ætheric Incursion Detachment']],
  ['daemons-of-the-ruinstorm', []],
])(
  'in an army of the %s, a daemon’s datasheet lists that army’s hosts and the detachments of its own list',
  (legion, hosts) => {
    const list = 'daemons-of-the-ruinstorm'
    // The army and the unit's own list are passed separately, as they differ for the first two
    // rows. The default stands in for an empty result, so that the expectations fail with a
    // readable difference instead of the destructuring throwing.
    const [{ detachments } = { detachments: [] }] = fieldedIn(data, unit('Horrors of Tzeentch'), legion, list)
    // The same kind of host has a different name in each army, so the names are compared in full.
    // "Orbital" is in the filter although no row expects it: a detachment with that word in its
    // name would fail the test.
    expect(detachments.filter((name) => /Incursion|Orbital/.test(name))).toEqual(hosts)
    expect(detachments).toContain('Crusade Primary Detachment')
  },
)

/**
 * Seats three command sections before the doctrine is set, so the tests that use it differ only in
 * doctrine and allegiance.
 */
const cohort = (doctrine: string, allegiance: 'loyalist' | 'traitor') =>
  setSubFaction(
    forceWith({ legion: 'solar-auxilia', allegiance }, [], {
      'primary/High Command#0': 'Legatine Command Section',
      'primary/Command#0': 'Line Command Section',
      'primary/Command#1': 'Veletaris Command Section',
    }),
    doctrine,
  )

test.each([
  ['Fateweaver Cohort', 'traitor', 'infantry-tercio', 'Ætheric Incursion Detachment'],
  ['Sublime Cohort', 'traitor', 'infantry-tercio', 'Antemasque Detachment'],
  ['Oblitum Pattern Cohort', 'loyalist', 'veletaris-tercio', 'Helot Tercio'],
] as const)('a %s, %s, has one host for each %s: %s', (doctrine, allegiance, tercio, host) => {
  // Follows one host through its stages: not offered to the bare cohort, offered once the Tercio
  // is there, and no longer offered when that Tercio has its host.
  const bare = cohort(doctrine, allegiance)
  expect(offered(bare)).not.toContain(host)
  const one = addDetachment(data, bare, tercio)
  expect(offered(one)).toContain(host)
  // The table gives the name that players see, while `addDetachment` takes an id. A name missing
  // from the data throws here.
  const { id } = data.forceSystem!.detachments.find(({ name }) => name === host)!
  const both = addDetachment(data, one, id)
  expect(offered(both)).not.toContain(host)
  // Remove the Tercio that allowed the host, a detachment of daemons or serfs. The force then reports the host as an
  // issue.
  const alone = { ...both, detachments: both.detachments.filter(({ defId }) => defId !== tercio) }
  const issues = (force: HH3Roster) => rosterTotals(data, force).issues.filter((each) => each.includes(host))
  expect([issues(both).length, issues(alone).length]).toEqual([0, 1])
})

test('officers of a cohort under a patron are Psykers with that patron’s powers', () => {
  const force = cohort('Fateweaver Cohort', 'traitor')
  const fill = slotFillOf(force, 'primary', 'High Command#0')
  const section = unit('Legatine Command Section')
  // The rules depend on where the unit stands, so the seat carries the force, the detachment and
  // the fill along with the unit.
  const seat = { data, force, detachment: detachmentIn(force, 'primary'), fill, unit: section }
  const names = effectiveRules(seat).map(({ name }) => name)
  expect(names).toEqual(expect.arrayContaining(['Tzeentch', 'Psyker', 'Fateweaving', 'Convocators']))
  const powers = powersFor(data.battle, abilitySourcesOf(seat, force.legion), force.allegiance)
  expect(powers.map(({ name }) => name)).toEqual(['Metamorphise', 'Phasewarp'])
  // The gambit appears only for the section in its slot. The datasheet of the same section has
  // none, so it comes from the cohort, and the datasheet of the Lord of Change has none either.
  const gambits = [
    powersInSlot(seat),
    printedPowers(data, section),
    printedPowers(data, unit('Lord of Change')),
  ]
  expect(gambits.map((each) => each.gambits.map(({ name }) => name))).toEqual([['Master of Fates'], [], []])
  const cards = armyReactionCards(data, force).map(({ reaction }) => reaction.name)
  expect(cards).toContain('Warpshield')
})

test('an Oblitum cohort has no designation, not even one from a saved force', () => {
  // The designation is written straight into the force, as a saved one would hold it, and the
  // doctrine changes afterwards.
  const designated = { ...cohort('Ultima Pattern Cohort', 'loyalist'), designation: 'Sparatoi Vindicta' }
  const oblitum = setSubFaction(designated, 'Oblitum Pattern Cohort')
  // The Diversion reaction serves as the sign that a designation is in effect, so the test covers
  // what the player gets and not how the field is stored.
  const deals = (force: HH3Roster) =>
    armyReactionCards(data, force).some(({ reaction }) => reaction.name === 'Diversion')
  expect([designated, oblitum].map(deals)).toEqual([true, false])
  expect(designationsFor(data, oblitum)).toEqual([])
})

test('a Lord of Change brings up to 2 more reaction points, since the player rolls a D3 instead of getting the usual 1', () => {
  const daemons = { legion: 'daemons-of-the-ruinstorm', allegiance: 'traitor', pointsLimit: 3000 } as const
  const led = forceWith(daemons, [], { 'warlord/Warlord#0': 'Lord of Change' })
  // A D3 gives at most 3, and 3 less the usual 1 is 2.
  expect(extraReactionPoints(battleUnits(data, led, 0))).toBe(2)
})

test('an army of daemons can be led by a Keeper of Secrets', () => {
  const force = withUnits(
    { ...emptyForceOf('daemons-of-the-ruinstorm'), allegiance: 'traitor', pointsLimit: 3000 },
    {
      'primary/High Command#0': 'Ascendant Lord of Slaanesh',
      'primary/Command#0': 'Herald of Slaanesh',
      'primary/Troops#0': 'Daemonettes',
    },
    data,
  )
  const totals = rosterTotals(data, force)
  // The sum has one term for each of the costs that make up the force, 575 points in all, well
  // within the limit of 3000. The empty list shows that daemons need no other army to be valid.
  expect([totals.points, totals.issues]).toEqual([300 + 135 + 20 + 10 * 12, []])
})
