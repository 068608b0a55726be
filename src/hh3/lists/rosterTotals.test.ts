/*
 * Builds small forces from the test pack and compares the issues that `rosterTotals` reports for
 * them with full sentences, in order. Fills get their role from their slot key, and the helpers
 * put them into a force whose first two detachments are the primary and the warlord one. Most
 * forces are frozen before they are checked. Further tests cover the caps, the link from an issue
 * to its slot, and the caching of totals.
 */
import { expect, test } from 'vitest'
import type { HH3Data } from '../data/records'
import { testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { deepFreeze, group, model, unit, weapon } from '../testing/records'
import { addDetachment } from './detachments'
import { setHH3PointsLimit } from './force'
import type { HH3Detachment, HH3Fill, HH3Roster } from './records'
import { rosterTotals, slotsOfIssues } from './rosterTotals'

/**
 * The force is frozen all the way down, so a check that writes to it throws here instead of
 * quietly changing a record that other code shares.
 */
const issuesOf = (force: HH3Roster, data: HH3Data = TEST_PACK) => rosterTotals(data, deepFreeze(force)).issues

// The row for 2999 shows that caps are rounded up: a quarter is 749.75 and gives 750, half is
// 1499.5 and gives 1500. The other limits divide evenly and would pass with any rounding.
test.each([
  [2000, 500, 1000],
  [2500, 625, 1250],
  [2999, 750, 1500],
  [3500, 875, 1750],
])('at %i points, the caps for Lords of War and allies are %i and %i', (limit, low, allied) => {
  const totals = rosterTotals(TEST_PACK, testForce({ pointsLimit: limit }))
  // The whole object is compared, so this also proves that a force without units has no issues.
  // Its warlord detachment is empty, and these limits would otherwise be reported as too small for
  // one.
  expect(totals).toEqual({
    points: 0,
    warlordLowPool: 0,
    warlordLowCap: low,
    alliedPool: 0,
    alliedCap: allied,
    issues: [],
  })
})

test('a force may spend exactly its cap on Lords of War', () => {
  const lord = withUnits(addDetachment(TEST_PACK, testForce({ pointsLimit: 2000 }), 'lord-of-war'), {
    'lord-of-war-1/Lord of War#0': 'Great Tank',
  })
  // The tank costs 500, and 25% of 2000 is 500. Only a pool above its cap is an issue, so an equal
  // one passes.
  expect(rosterTotals(TEST_PACK, lord)).toMatchObject({ warlordLowPool: 500, warlordLowCap: 500, issues: [] })
  // 1996 is the highest limit at which the tank no longer fits: a quarter of it is exactly 499. At
  // 1997 the cap would be 499.25, rounded up to 500.
  expect(issuesOf(setHH3PointsLimit(lord, 1996))).toEqual([
    'Warlord and Lords of War total 500, over the 499 (25%) cap',
  ])
})

/**
 * The role is the part of the slot key before the first "#" or "+", and a "+" marks a prime slot:
 * "Troops+#0" gives the role "Troops" and `prime: true`. Fields in `more` come last and so replace
 * the derived ones.
 */
const fill = (slotKey: string, unitId: string, more: Partial<HH3Fill> = {}): HH3Fill => ({
  slotKey,
  role: slotKey.split(/[#+]/, 1)[0]!,
  prime: slotKey.includes('+'),
  factionId: 'legiones-astartes',
  unitId,
  ...more,
})
/**
 * This and the next constant are spread into a fill to replace its default faction, since units
 * are looked up by faction and id together.
 */
const wolf = { factionId: 'space-wolves' }
const reaver = { factionId: 'blackshields' }

/** A force with these units in its primary detachment, and with further fields and detachments. */
const holding = (
  fills: HH3Fill[],
  fields: Partial<HH3Roster> = {},
  more: HH3Detachment[] = [],
): HH3Roster => {
  const base = testForce(fields)
  // Relies on `testForce` putting the primary detachment first and the warlord one second. Any
  // further detachment of the base force would be dropped, so extra ones have to be passed in
  // `more`.
  const [primary, warlord] = base.detachments
  return { ...base, detachments: [{ ...primary!, fills }, warlord!, ...more] }
}
/**
 * The key ends in "-1", which is why a linked detachment can name "allied-1". A second detachment
 * of the same definition needs a key of its own, as in the cases with "lord-of-war-2" and
 * "armoured-fist-2".
 */
const added = (defId: string, more: Partial<HH3Detachment> = {}): HH3Detachment => ({
  key: `${defId}-1`,
  defId,
  fills: [],
  ...more,
})
/**
 * Changes only the warlord detachment. It can also replace the definition, which is how a court
 * that demands a certain leader gets into the force.
 */
const court = (force: HH3Roster, fields: Partial<HH3Detachment>): HH3Roster => ({
  ...force,
  detachments: force.detachments.map((entry) => (entry.key === 'warlord' ? { ...entry, ...fields } : entry)),
})
const desperate = { legion: 'blackshields', oaths: ['The Weapons of Desperation'] }
/**
 * One reclaimed weapon, stored by group key and then by option. In the first case the oath isn't
 * sworn, so this pick is reported as unavailable.
 */
const reclaimed = { 'Reaver#1': { 'Trench gun': 1 } }

// Each row holds a title, a force and all the issues expected for it. The numbers in the titles
// follow the order in which `rosterTotals` joins its checks. One force may break rules of several
// checks: in row 7, the slot issue of the Siege Marshal comes before the allegiance of Captain
// Varro, although the captain's fill is listed first.
test.each<[string, HH3Roster, string[]]>([
  [
    '1: units in their slots',
    holding(
      [
        fill('Command#0', 'nobody'),
        fill('Command#7', 'line-champion'),
        fill('Command#1', 'line-squad'),
        fill('Troops#0', 'reaver-band', { ...reaver, config: { choices: reclaimed } }),
        fill('Troops#1', 'line-squad', { advantage: 'Outriders', config: { upgrades: { Spoon: true } } }),
        fill('Troops+#0', 'line-squad', { advantage: 'Logistical Benefit' }),
        fill('Command+#0', 'line-champion', { advantage: 'Spoons' }),
      ],
      { legion: 'blackshields' },
    ),
    [
      'nobody no longer exists in the data',
      'Line Champion: fills a slot Primary Detachment no longer has',
      'Line Squad: its slot is now a Command slot and Line Squad is not a Command choice',
      'Reaver Band: Trench gun needs The Weapons of Desperation Oath of Moment sworn',
      'Line Squad: unknown upgrade Spoon',
      'Line Squad: Outriders needs a prime slot',
      'Line Squad: Logistical Benefit needs the role of the slot it adds chosen',
      'Line Champion: unknown prime advantage Spoons',
    ],
  ],
  ['2: its sub-faction', holding([], { subFaction: 'Spoons' }), ['Spoons is not a printed Company']],
  [
    '3: the sub-faction of a contingent',
    holding([], {}, [added('allied', { legion: 'mechanicum', subFaction: 'Spoons' })]),
    ["Allied Detachment: this contingent's list has no sub-faction to choose"],
  ],
  [
    '4: sworn oaths',
    holding([], {
      legion: 'blackshields',
      oaths: ['Spoons', 'Old Grudge', 'Panoply of Old', 'On Foot', 'On Foot'],
      oathChoices: { 'Only the Strong': 'x' },
    }),
    [
      'Spoons is not a printed Oath of Moment',
      'Old Grudge asks the detachment to choose Traitors or Xenos',
      'a choice is recorded for Only the Strong (Elites), which is not sworn',
      'an Oath of Moment may be sworn once',
      'at most 2 Oaths of Moment may be sworn',
      'Panoply of Old names a Legion; choose whose armoury the warband kept',
    ],
  ],
  [
    '4: oaths that exclude each other, and an armoury that none offers',
    holding([], {
      legion: 'blackshields',
      oaths: ['The Weapons of Desperation', 'Panoply of Old'],
      oathLegion: 'II – Nobody',
    }),
    [
      'Panoply of Old cannot be sworn with The Weapons of Desperation',
      'II – Nobody is not a Legion the pin lets Panoply of Old name',
    ],
  ],
  [
    '5: the oaths of contingents',
    holding([], {}, [
      added('allied', {
        legion: 'blackshields',
        oaths: ['On Foot', 'Old Grudge'],
        oathChoices: { 'Old Grudge': 'Xenos' },
      }),
      added('free-company', { oaths: ['On Foot'] }),
    ]),
    [
      'Allied Detachment: at most 1 Oath of Moment may be sworn',
      'Free Company: only an allied detachment swears its own Oaths of Moment',
    ],
  ],
  [
    '6: reclaimed arms',
    holding(
      [
        fill('Troops#0', 'reaver-band', reaver),
        fill('Troops#1', 'reaver-band', {
          ...reaver,
          config: { choices: { 'Reaver#1': { 'Trench gun': 4 }, 'Reaver#0': { Chainblade: 1 } } },
        }),
      ],
      desperate,
    ),
    [
      'Reaver Band: The Weapons of Desperation swaps its bolters and bolt pistols; pick the reclaimed arms',
      'Reaver Band: The Weapons of Desperation bars its bolters and bolt pistols from other exchange lists',
    ],
  ],
  [
    '7: the cause, and High Command in a Command slot',
    holding([fill('High Command#0', 'captain-varro'), fill('Command#0', 'siege-marshal')], {
      allegiance: 'traitor',
    }),
    [
      'Siege Marshal: its slot is now a Command slot and Siege Marshal is not a Command choice',
      'Captain Varro fights for the Loyalist cause only',
      'Siege Marshal is a High Command choice and may hold a Command Slot only through Special Assignment',
    ],
  ],
  [
    '8: the rite of war',
    holding([fill('Command#0', 'line-champion')], { ritePackage: 'hereticus' }, [added('dark-brotherhood')]),
    ['the Legiones Hereticus rite requires the Traitor allegiance'],
  ],
  [
    '8: a detachment of the other rite',
    holding([fill('Command#0', 'line-champion')], {}, [added('dark-brotherhood')]),
    ['Dark Brotherhood is only allowed under the Legiones Hereticus Rite of War'],
  ],
  [
    '9: the warlord’s court',
    court(holding([], { pointsLimit: 2500, ritePackage: 'hereticus', allegiance: 'traitor' }), {
      defId: 'wolf-court',
      fills: [fill('Warlord#0', 'wolf-regent', wolf)],
    }),
    [
      'the Wolf Court may only be selected in a 3,000 point or larger army',
      'the Wolf Court must be led by Wolf Lord',
    ],
  ],
  [
    '10: points and pools',
    holding([], { pointsLimit: 100 }, [
      added('allied', {
        legion: 'mechanicum',
        fills: [fill('Troops#0', 'thrall-band', { factionId: 'mechanicum' })],
      }),
      added('lord-of-war', { fills: [fill('Lord of War#0', 'great-tank')] }),
      { ...added('lord-of-war'), key: 'lord-of-war-2' },
    ]),
    [
      '600 points exceeds the 100 limit',
      'Warlord and Lords of War total 500, over the 25 (25%) cap',
      'Allied contingents total 100, over the 50 (50%) cap',
      'an army fields at most one Lord of War Detachment',
    ],
  ],
  [
    '11: lists drawn from',
    holding([fill('Troops#0', 'thrall-band', { factionId: 'mechanicum' })]),
    ['Thrall Band is from the mechanicum list, which Primary Detachment may not draw from'],
  ],
  [
    '12: rules that an army has once',
    holding([fill('Command#0', 'first-herald'), fill('Command#1', 'second-herald')]),
    ['an army may include only one model with Consul-Delegatus, and this one has 2'],
  ],
  [
    '13: credits',
    holding([], {}, [
      added('gun-line'),
      added('allied', { legion: 'mechanicum' }),
      added('armoured-fist', { legion: 'mechanicum', linkedTo: 'allied-1' }),
      { ...added('armoured-fist', { linkedTo: 'gone' }), key: 'armoured-fist-2' },
    ]),
    [
      'Armoured Fist is linked to an allied detachment that no longer exists',
      'more detachments than the force has earned',
      'an allied contingent holds more detachments than it has earned',
    ],
  ],
  [
    '13: a detachment that nothing unlocks any more',
    holding([], {}, [added('pioneers')]),
    ['Pioneer Company is no longer unlocked by anything in the force'],
  ],
  [
    '14: faction traits of an allied Mechanicum',
    holding([fill('Troops#0', 'thallax-cohort', { factionId: 'mechanicum' })], { legion: 'mechanicum' }, [
      added('allied', {
        legion: 'mechanicum',
        fills: [
          fill('Troops#0', 'thallax-cohort', { factionId: 'mechanicum' }),
          fill('Troops#1', 'thrall-band', { factionId: 'mechanicum' }),
        ],
      }),
    ]),
    [
      'Thallax Cohort: an allied Mechanicum contingent may not field the Reductor Faction Trait the Primary Detachment already fields',
    ],
  ],
])('a force reports its issues in order: %s', (_, force, issues) => {
  // Compares the complete list, so an issue that is missing, unexpected or in another place fails
  // the case.
  expect(issuesOf(force)).toEqual(issues)
})

test('a force that has to swear two oaths has an issue if it swears fewer, even as an ally', () => {
  const { forceSystem } = TEST_PACK
  // Raises the minimum of each oath system to 2. The systems, the force system and the pack are
  // all copied, because the other tests use the same `TEST_PACK`.
  const oaths = forceSystem!.oaths!.map((system) => ({ ...system, min: 2 }))
  const data = { ...TEST_PACK, forceSystem: { ...forceSystem!, oaths } }
  const legion = 'blackshields'
  // One oath is sworn where two are needed. The force's own oaths are reported without a prefix.
  expect(issuesOf(holding([], { legion, oaths: ['On Foot'] }), data)).toEqual([
    'Oaths of Moment: at least 2 required',
  ])
  // The ally has sworn none. Its issue starts with the name of its detachment, which tells it
  // apart from an issue of the force itself.
  expect(issuesOf(holding([], {}, [added('allied', { legion })]), data)).toEqual([
    'Allied Detachment: Oaths of Moment: at least 2 required',
  ])
})

test('each issue of a unit is linked to its slot', () => {
  // With a minimum of 1 and no default, the model has no weapon until the player picks one. That
  // gives the test an issue of the last check.
  const arms = group('Arms', [{ name: 'Axe', weapon: weapon('Axe') }], { min: 1, max: 1 })
  const bare = unit('Bare', 'Troops', { models: [model('Man', { weaponGroups: [arms] })] })
  // The unit is in a faction of its own, added to a copy of the pack. The primary detachment may
  // not draw from that faction, which gives an issue without a slot.
  const data = { ...TEST_PACK, factions: [...TEST_PACK.factions, { id: 'x', name: 'X', units: [bare] }] }
  // Two fills and a limit of 1 point give four issues: one from the first check, two of the force,
  // and one from the last check.
  const force = deepFreeze(
    holding([fill('Troops#0', 'bare', { factionId: 'x' }), fill('Troops#1', 'gone')], { pointsLimit: 1 }),
  )
  // The places are in the same order as the issues, so both can be joined by index below.
  const places = slotsOfIssues(data, force).map((place) => place?.slotKey)
  // The unknown unit is reported first although it is in the second slot, because checks of single
  // units in their slots lead the list. It adds no points: the 100 are those of Bare alone.
  expect(issuesOf(force, data).map((issue, at) => [places[at], issue])).toEqual([
    ['Troops#1', 'gone no longer exists in the data'],
    [undefined, '100 points exceeds the 1 limit'],
    [undefined, 'Bare is from the x list, which Primary Detachment may not draw from'],
    ['Troops#0', 'Bare: Arms: choose 1'],
  ])
})

test('the totals of an unchanged force are computed only once', () => {
  const force = testForce()
  // `toBe` compares identity, so equal totals that were computed twice would fail.
  expect(rosterTotals(TEST_PACK, force)).toBe(rosterTotals(TEST_PACK, force))
  // The same force with another pack must not get the cached totals. This pack has neither
  // factions nor a force system, and the totals must still be computed without an error.
  expect(rosterTotals({ id: 'hh3', factions: [] }, force).points).toBe(0)
})
