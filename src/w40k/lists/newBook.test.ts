/*
 * Takes lists as they were stored under earlier data and checks what the player gets from them
 * today: names, sizes, points and reported issues. Each stored list passes through readRoster
 * first, so the expectations see the units after reading, not as they were written in the test.
 * Validation and pricing then work on that result. The units come from the registry without stubs,
 * so the expected figures depend on its data and have to follow when it changes.
 */
import { expect, onTestFinished, test } from 'vitest'
import { getUnit } from '@/w40k/data/registry'
import { clampComp } from './loadout/clamp'
import { asItComes } from './loadout/initialLoadout'
import { unitPointsInRoster } from './loadout/points'
import { loadoutKey, saveDefaultLoadout } from './loadout/savedLoadouts'
import { compositionAndSizeOf } from './loadout/unitSizes'
import type { Roster, RosterUnit, UnitComp } from './records'
import { validateRoster } from './rules/validate'
import { readRoster } from './savedLists'
import { entry, list } from './testing'

// Lists that were saved before their armies got new books.

const saved = (factionId: string, units: RosterUnit[], more: Partial<Roster> = {}): Roster =>
  readRoster(list(units, { factionId, detachmentNames: ['War Horde'], ...more }))!

/**
 * Keyed by issue id, which for a unit ends in its uid: the entry "g" gives tier-resized-g. Message
 * and detail are joined so that one pattern can match either.
 */
const found = (roster: Roster) =>
  new Map(validateRoster(roster).map(({ id, message, detail }) => [id, `${message} | ${detail}`]))

const points = (roster: Roster) => roster.units.map((unit) => unitPointsInRoster(roster, unit))

test('units, detachments and loadouts that the new book lacks are reported, and nothing is replaced', () => {
  const roster = saved(
    'orks',
    [
      entry('w', { unitId: 'wurrboy', name: 'Wurrboy', points: 60 }),
      entry('b', {
        unitId: 'warboss',
        name: 'Warboss',
        points: 85,
        comp: { counts: { Warboss: 1 }, weapons: { Warboss: { 'Attack squig': 1, 'Power klaw': 1 } } },
      }),
    ],
    { detachmentNames: ['More Dakka!'] },
  )
  const issues = found(roster)
  expect(issues.get('detachment-retired')).toMatch(/^More Dakka! is no longer/)
  expect(issues.get('unit-gone-w')).toMatch(/^Wurrboy is no longer/)
  expect(issues.get('loadout-retired')).toContain('Warboss (Attack Squig)')
  // Without a datasheet there is no current price, so the stored 60 points still count.
  expect([roster.units[0]?.name, points(roster)[0]]).toEqual(['Wurrboy', 60])
})

test('a unit whose old size no longer exists takes the nearest one, and the list says so', () => {
  const guard = 'Custodian Guard (Sentinel Blade & Praesidium Shield)'
  const custodes = saved('adeptus-custodes', [
    entry('g', {
      unitId: 'custodian-guard',
      name: 'Custodian Guard',
      tierIndex: 1,
      points: 215,
      comp: { counts: { 'Custodian Guard (Guardian Spear)': 3, [guard]: 2 }, weapons: {} },
    }),
  ])
  // The five saved models (3 + 2) were the second size; the unit now lands on the first, with
  // three models. Its price is today's 240, not the stored 215.
  expect(custodes.units[0]).toMatchObject({ name: 'Custodian Guard Sodality', tierIndex: 0 })
  expect(points(custodes)).toEqual([240])
  const issues = found(custodes)
  expect(issues.get('tier-resized-g')).toMatch(/240 pts buys 3 models .* saved with 5 models/)
  expect(issues.get('loadout-retired')).toContain('(Sentinel Blade, Praesidium Shield)')

  // The second size used to be ten Gretchin and their Runtherd, and is twenty models now.
  const gretchin = entry('g', {
    unitId: 'gretchin',
    tierIndex: 1,
    comp: { counts: { Gretchin: 10, Runtherd: 1 }, weapons: {} },
  })
  // The eleven saved models decide the size here. Going by the stored index 1 would turn them into
  // twenty.
  expect(points(saved('orks', [gretchin]))).toEqual([45])
})

test('a unit and the player’s default loadout keep their models when new points change the sizes', () => {
  const immortals = getUnit('11e', 'necrons', 'immortals')!
  const { pricing } = immortals
  // The test overwrites the pricing of a datasheet that the registry shares with the other tests,
  // so it has to be put back even if an expectation fails.
  onTestFinished(() => void Object.assign(immortals, { pricing }))
  const ten = entry('i', {
    unitId: 'immortals',
    tierIndex: 1,
    comp: { counts: { Immortal: 10 }, weapons: {} },
  })
  const at = { edition: '11e', factionId: 'necrons' } as const
  saveDefaultLoadout(loadoutKey({ ...at, unitId: 'immortals', allied: false }), 1, ten.comp)
  // Sets the sizes on offer, then reads the unit's size in two ways: from the stored list and from
  // the saved default loadout.
  const sizesIn = (sizes: number[]) => {
    immortals.pricing = sizes.map((models) => ({ models, points: models * 13 }))
    return [
      compositionAndSizeOf(immortals, saved('necrons', [ten]).units[0]!).size,
      asItComes(immortals, false, at).size,
    ]
  }
  // Ten models are at index 2, 0 and 1 in the first three price lists, so the stored index 1 alone
  // would give a wrong size in two of them. The last list has no ten, and five is all that is
  // left.
  expect([[3, 5, 10], [10], [5, 10, 20], [5]].map(sizesIn)).toEqual([
    [10, 10],
    [10, 10],
    [10, 10],
    [5, 5],
  ])
})

test('models above a type’s new maximum are replaced by models of other types, and the list warns about it', () => {
  const fortis = (counts: Record<string, number>) =>
    found(
      saved('deathwatch', [
        entry('k', {
          unitId: 'fortis-kill-team',
          name: 'Fortis Kill Team',
          comp: { counts: { 'Kill Team Sergeant': 1, ...counts }, weapons: {} },
        }),
      ]),
    ).get('tier-resized-k')
  // Nine models of one type and the Sergeant make ten, but the type is now limited to two.
  expect(fortis({ 'Kill Team Intercessor': 9 })).toMatch(
    /210 pts buys 2× Kill Team Intercessor with Deathwatch Bolt Rifle.* saved with 9× /,
  )
  const asToday = ['', ' w/ heavy bolt pistol', ' w/ pyreblaster', ' w/ bolt pistol and incinerator']
  const counts = asToday.map((weapon) => [`Kill Team Intercessor${weapon}`, 2])
  const launcher = 'Kill Team Intercessor w/ superfrag missile launcher'
  // Four types with two models each, one launcher and the Sergeant also make ten, this time within
  // the limits, so nothing is reported.
  expect(fortis({ ...Object.fromEntries(counts), [launcher]: 1 })).toBeUndefined()

  // The second Nob, which the new book gives to 20 Boyz, causes no warning.
  const boyz = entry('b', {
    unitId: 'boyz',
    name: 'Boyz',
    tierIndex: 1,
    comp: { counts: { 'Boss Nob': 1, 'Boy w/ Slugga and choppa': 19 }, weapons: {} },
  })
  expect(found(saved('orks', [boyz])).get('tier-resized-b')).toBeUndefined()
})

test('later copies of a unit and some of its weapons cost extra', () => {
  const copies = (unitId: string, count: number, tierIndex: number, comp?: UnitComp) =>
    points(
      saved(
        'orks',
        Array.from({ length: count }, (_, at) => entry(`${at}`, { unitId, tierIndex, comp })),
      ),
    )
  // The fourth unit of Boyz costs 10 more than the first three.
  expect(copies('boyz', 4, 0)).toEqual([85, 85, 85, 95])
  const saws = { counts: { Meganob: 3 }, weapons: { Meganob: { 'Kustom shoota and killsaw': 2 } } }
  // The third unit of Meganobz costs 40 more. In a single unit, the two killsaw weapons add 10 to
  // its 105 points.
  expect([copies('meganobz', 3, 1), copies('meganobz', 1, 1, saws)]).toEqual([[105, 105, 145], [115]])
})

test('ten Boyz can have only one special weapon of each kind', () => {
  const unit = entry('b', { unitId: 'boyz' })
  const { composition, size } = compositionAndSizeOf(getUnit('11e', 'orks', 'boyz'), unit)
  const wanted = { 'Rokkit launcha': 2, Burna: 1, 'Big shoota': 3 }
  // Six special weapons would fit on nine Boyz, so what cuts them down is the limit for each kind,
  // not the number of models.
  const { weapons } = clampComp(composition!, size, { counts: { Nob: 1, Boy: 9 }, weapons: { Boy: wanted } })
  expect(weapons.Boy).toMatchObject({ 'Rokkit launcha': 1, Burna: 1, 'Big shoota': 1 })
})
