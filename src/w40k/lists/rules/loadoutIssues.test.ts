/*
 * Exercises the checks that compare a saved army with its current rules: banned units, content a
 * new book has dropped, changed unit sizes, wargear above the limits and the carriers of Combat
 * Patrol Enhancements. One stubbed faction, registered when the module loads, serves the tests up
 * to the last one, which walks through the 11e patrol boxes instead. Each test builds a small list
 * with `army`, passes it to a check and compares ids, messages or details. The texts are matched
 * literally, so rewording a message means changing it here too.
 */
import { expect, test } from 'vitest'
import { group, model, unit } from '@/w40k/data/testing'
import { patrolCarrierIssues } from '../formats/patrolIssues'
import { patrolRosterTx } from '../formats/patrolLists'
import { type CombatPatrol, patrolById, patrolsFor } from '../formats/patrols'
import type { RosterUnit } from '../records'
import { armyRuleBanIssues, detachmentBanIssues } from './banIssues'
import { bookChangedIssues } from './bookChangeIssues'
import { pickOverflowIssues, rangedCapIssues, tierMakeupIssues } from './loadoutIssues'
import { army, sheet, stubFaction } from './testing'

/**
 * Only rifle and melta are offered, so a saved weapon with another name counts as retired wargear.
 */
const gunners = unit([model('Gunner', [group('Gun', ['rifle', 'melta'])], { fill: true })])
// A pricing tier for three models. It also counts an "Initiate", which isn't on the datasheet and must be ignored.
const tier = (points: number, Rider: number, Driver: number) => ({
  models: 3,
  points,
  counts: { Rider, Driver, Initiate: 1 },
})

// Each sheet serves one check: Gunners has `codexOf` for the book changes, Bikes has two sizes of
// three models, Walker has a ranged cap and Tank a `crossMax`. Traitor is banned both by keyword
// and by name.
stubFaction('space-marines', {
  units: [
    sheet('Gunners', [], { codexOf: 'Book', composition: gunners }),
    sheet('Bikes', [], {
      pricing: [tier(100, 2, 1), tier(120, 3, 0)],
      composition: unit([model('Rider', [], { max: 3 }), model('Driver', [], { max: 3 })]),
    }),
    sheet('Walker', [], {
      pricing: [{ models: 2, points: 100 }],
      composition: unit([
        model('Pilot', [group('Arms', ['melta', 'rifle'], { kind: 'multi', max: 2, rangedMax: 1 })], {
          fill: true,
        }),
      ]),
    }),
    sheet('Tank', [], {
      pricing: [{ models: 1, points: 100 }],
      composition: unit(
        [model('Tank', [group('Hull', ['bolter'], { kind: 'multi', max: 3 })], { crossMax: { bolter: 1 } })],
        {
          singleModel: true,
        },
      ),
    }),
    sheet('Traitor', ['Psyker']),
  ],
  detachments: [{ name: 'Pure', bans: { units: ['Traitor'] } }],
  armyRules: [
    { name: 'Null', description: '', bans: { keywords: ['PSYKER'] } },
    { name: 'Void', description: '', bans: { units: ['Tank (Codex)'] } },
  ],
})

test('army rules and detachments ban units of the army, and each ban is reported once', () => {
  // Two Traitors are in the list, but each ban yields one issue. PSYKER matches the keyword Psyker
  // in spite of its case, and "Tank (Codex)" matches the sheet called Tank.
  const list = army(['Traitor', 'Tank', { uid: 'two', unitId: 'Traitor' }], { detachmentNames: ['Pure'] })
  expect(armyRuleBanIssues(list).map((issue) => issue.detail?.split(':')[0])).toEqual(['Null', 'Void'])
  expect(detachmentBanIssues(list).map((issue) => issue.message)).toEqual(["Pure can't include Traitor"])
  // The same bans leave an allied unit alone.
  const allied = army([{ uid: 'Traitor', alliedFactionId: 'space-marines' }], { detachmentNames: ['Pure'] })
  expect([...armyRuleBanIssues(allied), ...detachmentBanIssues(allied)]).toEqual([])
})

test('detachments and wargear that a new book has removed are reported', () => {
  // The weapons are five entries but four names, because "a#2" counts as another "a". That gives
  // A, B, C and "+1 more".
  const old = (uid: string): Partial<RosterUnit> => ({
    uid,
    unitId: 'Gunners',
    name: 'Gunners',
    comp: { counts: { Gunner: 5 }, weapons: { Gunner: { a: 1, 'a#2': 1, b: 1, c: 1, d: 1 } } },
  })
  // "Pure" still exists, while "pure" and "Gone" don't, so detachment names are compared with
  // their case. Seven units are one more than the detail spells out.
  const list = army(['1', '2', '3', '4', '5', '6', '7'].map(old), {
    detachmentNames: ['Pure', 'pure', 'Gone'],
  })
  const [detachment, loadout] = bookChangedIssues(list)
  expect(detachment?.message).toBe("2 detachments are no longer in this army's book")
  expect(loadout?.message).toBe('7 units were built with wargear their datasheets no longer offer')
  expect(loadout?.detail).toMatch(/^Gunners \(A, B, C, \+1 more\); .*; and 1 more\. These/)
  // Without `codexOf` on its datasheets the faction counts as not having a new book, so nothing is
  // reported.
  const unchanged = {
    ...stageless,
    units: stageless.units.map((entry) => ({ ...entry, codexOf: undefined })),
  }
  expect(bookChangedIssues(list, unchanged)).toEqual([])
  // An allied unit is judged by its own faction's book, so its wargear is reported although the
  // army's book is unchanged and "Gone" stays silent.
  const allies = army([{ ...old('1'), alliedFactionId: 'space-marines' }], { detachmentNames: ['Gone'] })
  expect(bookChangedIssues(allies, unchanged).map(({ id }) => id)).toEqual(['loadout-retired'])
})
/**
 * Declared after the test that uses it, which works because test callbacks run once the whole
 * module has been evaluated.
 */
const stageless = {
  id: 'x',
  name: 'X',
  edition: '11e' as const,
  hasDatasheets: true,
  units: [sheet('A')],
  detachments: [],
}

test('a unit is reported if its size now consists of other models than it was saved with', () => {
  // The models add up to three, so only the makeup can differ from the tier and not the size.
  const saved = (Rider: number) =>
    army([{ uid: 'Bikes', comp: { counts: { Rider, Driver: 3 - Rider }, weapons: {} } }])
  // Two Riders and one Driver match the 100 pts tier, and three Riders match the 120 pts tier,
  // which the detail then names.
  expect(tierMakeupIssues(saved(2))).toEqual([])
  expect(tierMakeupIssues(saved(3))).toMatchObject([
    {
      message: 'Bikes: 100 pts buys 2× Rider, 1× Driver, 1× Initiate',
      detail: expect.stringContaining('3× Rider, which is the 120 pts'),
    },
  ])
  // One Rider and two Drivers match neither tier, so the detail names no size.
  expect(tierMakeupIssues(saved(1))[0]?.detail).toBe(
    'This list was saved with 1× Rider, 2× Driver. Pick a size on the unit to clear this.',
  )
})

test('saved picks above the datasheet’s limits are reported', () => {
  // Two Pilots with four ranged picks exceed a `rangedMax` of 1, although neither weapon exceeds
  // the group's `max` of 2.
  const walker = army([
    { uid: 'Walker', comp: { counts: { Pilot: 2 }, weapons: { Pilot: { melta: 2, rifle: 2 } } } },
  ])
  expect(rangedCapIssues(walker)).toMatchObject([
    { id: 'ranged-cap-Walker', message: 'Walker: no more than 1 ranged weapons per model' },
  ])
  // The group would allow three bolters, but `crossMax` allows one, so two are left off.
  const tank = army([{ uid: 'Tank', comp: { counts: { Tank: 1 }, weapons: { Tank: { bolter: 3 } } } }])
  expect(pickOverflowIssues(tank)[0]?.detail).toMatch(/^Left off: 2× Bolter\. /)
})

test('each Enhancement of a Combat Patrol box can be taken by at least one unit, and only by units that its card names', () => {
  // Shared by all calls, so that units get different uids across the boxes too.
  let n = 0
  const carriers = (box: CombatPatrol, enhancementName: string) => {
    const list = patrolRosterTx(army(), box, () => `u${++n}`)
    // A copy of the list in which just this unit takes the Enhancement.
    const on = ({ uid }: RosterUnit) => ({
      ...list,
      units: list.units.map((entry) => (entry.uid === uid ? { ...entry, enhancementName } : entry)),
    })
    return list.units.filter((unit) => !patrolCarrierIssues(on(unit)).length).map((unit) => unit.name)
  }
  const coven = patrolById('11e', 'coven-of-agonies')!
  expect(carriers(coven, 'Toxin-laced Blades')).toEqual(['Xatrophos Nuul'])
  expect(carriers(coven, 'Superior Soulcraft')).toEqual(['Coven of Agonies Cronos'])
  // Collects the Enhancements that no unit can take. Comparing their names with an empty list
  // makes a failure show which ones they are.
  const lost = patrolsFor('11e').flatMap((box) =>
    (box.detachment.enhancements ?? []).filter(({ name }) => !carriers(box, name).length),
  )
  expect(lost.map(({ name }) => name)).toEqual([])
})
