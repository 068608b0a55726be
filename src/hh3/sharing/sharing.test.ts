/*
 * Sends forces as text and as codes and checks what arrives. The test pack is extended with units
 * that make reading hard: the same item at different prices on two models, a group that rules out
 * another, and models that may be absent from a pool. One table of forces goes through both ways
 * of sending, and later tests feed in edited lists and damaged codes to see what is kept and what
 * is reported. The helpers at the top bind the shared force builders to the extended pack, so
 * writing and reading use the same data.
 */
import { deflateSync, strToU8 } from 'fflate'
import { describe, expect, test } from 'vitest'
import { toBase64 } from '@/basics/base64'
import type { HH3Data } from '../data/records'
import { setFillAdvantage, setFillAdvantageRole } from '../lists/advantages'
import { addDetachment } from '../lists/detachments'
import { setFillConfig, setFillNotes } from '../lists/force'
import { setDetSubFaction, setOathChoice, setOaths } from '../lists/muster'
import type { HH3Roster } from '../lists/records'
import { rosterTotals } from '../lists/rosterTotals'
import { readForce } from '../lists/savedForces'
import { detachmentIn, testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { group, model, unit } from '../testing/records'
import { hh3RosterToText } from './listText'
import { parseHH3List } from './readListText'
import { decodeHH3Share, encodeHH3Share, hh3ShareToImport } from './shareCode'

/** The test pack, with more units whose wargear is hard to assign from its text alone. */
const DATA: HH3Data = {
  ...TEST_PACK,
  factions: TEST_PACK.factions.map((faction) =>
    faction.id === 'legiones-astartes'
      ? {
          ...faction,
          units: [
            ...faction.units,
            {
              ...unit('Breachers', 'Troops', { rules: ['[Legiones Astartes]'] }),
              models: [
                model('Breacher Sergeant', {
                  weaponGroups: [
                    group('Sword for:', ['Power sword', { name: 'Power fist', points: 10 }]),
                    group('Extras', ['Melta bombs', 'Shield, large'], { open: true }),
                  ],
                }),
                model('Breacher', {
                  min: 4,
                  max: 9,
                  points: 10,
                  weaponGroups: [group('Gun for:', [{ name: 'Power fist', points: 15 }], { unitMax: 3 })],
                }),
              ],
            },
            {
              ...unit('Recruits', 'Troops', { rules: ['[Legiones Astartes]'] }),
              models: [
                model('Drill Sergeant', {
                  weaponGroups: [group('Fist', [{ name: 'Power fist', points: 10 }])],
                }),
                model('Recruit', {
                  weaponGroups: [
                    group('Fist', [{ name: 'Power fist', points: 15 }]),
                    group('Each takes one of:', [{ name: 'Rifle', perModel: true }], { min: 1 }),
                  ],
                }),
              ],
            },
            {
              ...unit('Lone Drone', 'Troops', { rules: ['[Legiones Astartes]'] }),
              models: [
                model('Drone', {
                  min: 0,
                  weaponGroups: [
                    group('Gun for:', ['Beam']),
                    group('May take:', ['Lamp'], { zeroedBy: ['Gun for:'] }),
                  ],
                }),
                model('Heavy Drone', { min: 0, points: 20, weaponGroups: [group('May take:', ['Lamp'])] }),
              ],
              modelPools: [{ models: ['Drone', 'Heavy Drone'], min: 1, max: 3 }],
            },
          ],
        }
      : faction,
  ),
}

/**
 * Builds on the test force with the extended pack. Without it, the added units such as the
 * Breachers would be unknown.
 */
const force = (fields: Partial<HH3Roster> = {}) => testForce(fields, DATA)
const fielding = (roster: HH3Roster, units: Record<string, string>) => withUnits(roster, units, DATA)
/**
 * Puts one unit into a slot of the primary detachment and configures it. Keys in `choices` join
 * the model's name and the index of its weapon group, counted from 0: `Breacher Sergeant#1` is the
 * sergeant's second group, `Extras`.
 */
const configured = (place: string, config: Parameters<typeof setFillConfig>[3], name: string) =>
  setFillConfig(fielding(force(), { [`primary/${place}`]: name }), 'primary', place, config)

/**
 * Each name completes the title of the test that runs it. The values are functions, so a force is
 * built inside its own test, and an error in building one fails that test alone.
 */
const FORCES: Record<string, () => HH3Roster> = {
  'a High Command unit under Special Assignment': () =>
    fielding(force(), { 'primary/High Command#0': 'Siege Marshal', 'primary/Command+#0': 'Siege Marshal' }),
  'an oath that swaps roles, and one with a choice': () => {
    // The oaths are sworn before the choice is set, since the choice belongs to one of them, and
    // before the unit is placed, since an oath here changes which roles slots take.
    const sworn = setOaths(force({ legion: 'blackshields' }), ['Only the Strong', 'Old Grudge'])
    return fielding(setOathChoice(sworn, 'Old Grudge', 'Xenos'), { 'primary/Troops#0': 'Old Guard' })
  },
  'a slot that a rule granted': () => {
    // Three plain Troops slots and one `Troops+` slot get the same unit. With the Magos they make
    // up the first round of filling, and the slot granted by a rule is filled in a second round,
    // on the force that results.
    const troops = ['Troops#0', 'Troops#1', 'Troops#2', 'Troops+#0'].map((slot) => [
      `primary/${slot}`,
      'Thrall Band',
    ])
    const led = { 'primary/Command#0': 'Thallax Magos', ...Object.fromEntries(troops) }
    return fielding(fielding(force({ legion: 'mechanicum' }), led), {
      'primary/Legiones Thallaxes:Command#0#0': 'Thallax Cohort',
    })
  },
  'an open group with two picks, beside the same item of another model': () =>
    configured(
      'Troops#0',
      {
        choices: {
          'Breacher Sergeant#1': { 'Melta bombs': 1, 'Shield, large': 1 },
          'Breacher#0': { 'Power fist': 1 },
        },
      },
      'Breachers',
    ),
  'a unit of which a weapon is still to be chosen': () =>
    configured('Troops#0', { choices: { 'Recruit#0': { 'Power fist': 1 } } }, 'Recruits'),
  'a weapon that an advantage trades': () =>
    setFillConfig(
      setFillAdvantage(
        fielding(force(), { 'primary/Command+#0': 'Wolf Captain' }),
        'primary',
        'Command+#0',
        'Pack Thegn',
      ),
      'primary',
      'Command+#0',
      { choices: { 'adv:Pack Thegn': { 'Frost claw': 1 } } },
    ),
  'a pool that is all of its second model': () =>
    configured('Troops#0', { modelCounts: { Drone: 0, 'Heavy Drone': 1 } }, 'Lone Drone'),
  'an advantage with a slot of its own': () => {
    // The steps build on each other: the squad takes the advantage, the advantage is given a role,
    // and the slot filled last has both in its key, `Logistical Benefit:Support#0`.
    const led = setFillAdvantage(
      fielding(force(), { 'primary/Troops+#0': 'Line Squad' }),
      'primary',
      'Troops+#0',
      'Logistical Benefit',
    )
    return fielding(setFillAdvantageRole(led, 'primary', 'Troops+#0', 'Support'), {
      'primary/Logistical Benefit:Support#0': 'Gun Team',
    })
  },
  'an ally with a linked detachment': () => {
    // The ally is added first, under the key `allied-1`. The next detachment refers to that key,
    // so this case covers a link between detachments as well as a second legion.
    const allied = fielding(addDetachment(DATA, force(), 'allied', { legion: 'mechanicum' }), {
      'allied-1/Command#0': 'Thallax Magos',
    })
    return addDetachment(DATA, allied, 'armoured-fist', { linkedTo: 'allied-1' })
  },
  'two sub-factions and a designation': () =>
    force({ subFaction: 'Great Company', secondSubFaction: 'Lost Company', designation: 'Wall Cohort' }),
  'an ally’s sub-faction': () => {
    // The sub-faction is set on the allied detachment rather than on the force, so it must come
    // back at that level and not move up.
    const allied = addDetachment(DATA, force({ legion: 'mechanicum' }), 'allied', { legion: 'space-wolves' })
    return setDetSubFaction(allied, 'allied-1', 'Great Company')
  },
}

/** The parts of a force that its text contains. */
const contentOf = ({ id: _, createdAt: __, updatedAt: ___, detachments, ...choices }: HH3Roster) => ({
  ...choices,
  detachments: detachments.map(({ key: _, linkedTo, fills, ...detachment }) => ({
    ...detachment,
    linked: linkedTo !== undefined,
    fills: fills.map(({ slotKey: _, config = {}, ...fill }) => ({ ...fill, choices: config.choices ?? {} })),
  })),
})

describe('sending a force', () => {
  test.each(Object.keys(FORCES))(
    'a force with %s is the same after it was sent as text or as a code',
    (name) => {
      const sent = FORCES[name]!()
      const text = hh3RosterToText(DATA, sent)
      const read = parseHH3List(DATA, text)!
      // A clean reading raises no issues. Without this check, a line that was reported and skipped
      // could go unnoticed if it didn't alter the compared content.
      expect(read.issues).toEqual([])
      expect(contentOf(read.roster)).toEqual(contentOf(sent))
      // Writing the parsed force again must give the very same text, which also covers what
      // `contentOf` leaves out, such as model counts.
      expect(hh3RosterToText(DATA, read.roster)).toBe(text)
      // Imitates a mail program: apostrophes become HTML entities and plain spaces become
      // non-breaking ones. The next step adds a greeting above and a quote mark before each line,
      // blank ones included.
      const mailed = text.replaceAll("'", '&#39;').replaceAll(' ', '\u00a0')
      const greeted = parseHH3List(DATA, `For Saturday:\n\n${mailed}`.replace(/^/gm, '> '))!
      expect(hh3RosterToText(DATA, greeted.roster)).toBe(text)

      // Adds a note and a lock, which belong to the sender's copy. The original stays unchanged,
      // so it can serve as the expected result below.
      const noted = {
        ...setFillNotes(sent, 'primary', sent.detachments[0]!.fills[0]?.slotKey ?? '', 'Mine'),
        locked: true as const,
      }
      const imported = hh3ShareToImport(DATA, decodeHH3Share(encodeHH3Share(noted))!)
      expect(imported.issues).toEqual([])
      const { id, createdAt, updatedAt, ...content } = imported.roster
      // The imported fields are laid over the sent force, which supplies the id and times taken
      // out before. The imported detachments replace the sent ones whole, so a note or a lock that
      // came along would show up as a difference. `toEqual` treats fields that are undefined as
      // absent.
      expect({ ...sent, ...content }).toEqual(sent)
      expect(id).not.toBe(sent.id)
    },
  )
})

test('the text of a force lists its points, detachments and units line by line', () => {
  // The squad is named before the captain, but the expected text lists the captain first, so the
  // order of lines doesn't follow the order in which units are given here.
  const roster = fielding(force({ name: 'Pack' }), {
    'primary/Troops+#0': 'Line Squad',
    'primary/Command#0': 'Wolf Captain',
  })
  const equipped = setFillConfig(
    setFillAdvantage(roster, 'primary', 'Troops+#0', 'Outriders'),
    'primary',
    'Troops+#0',
    {
      choices: { 'Line Trooper#0': { Flamer: 1 } },
      upgrades: { Vox: true },
    },
  )
  // Cuts the text before the line that starts with `Built` and compares the rest exactly. The
  // total is 100 for the captain and 75 for the squad, so the Flamer, the Vox and the advantage
  // add nothing.
  expect(hh3RosterToText(DATA, equipped).split('\nBuilt')[0]).toBe(
    [
      'Pack',
      '──────────────────────────────',
      'Game: The Horus Heresy · 3rd Edition',
      'Faction: Space Wolves · Loyalist',
      'Total: 175 / 3000 pts · ✓ Legal',
      'Warlord Pool: 0 / 750 pts',
      '',
      'PRIMARY DETACHMENT',
      'Wolf Captain — 100 pts',
      'Line Squad — 75 pts · Prime · Outriders',
      '\u00a0\u00a0\u00a0· 1× Line Sergeant, 4× Line Trooper',
      '\u00a0\u00a0\u00a0· Flamer, Vox',
      '',
      'WARLORD DETACHMENT',
      '\u00a0\u00a0\u00a0· Empty',
      '',
      '──────────────────────────────',
      '175 / 3000 pts · 2 units · Space Wolves',
    ].join('\n'),
  )
})

test('of two forces in one text, the first is imported and the player is told that the other is left out', () => {
  const [mine, theirs] = ['Mine', 'Theirs'].map((name) => hh3RosterToText(DATA, force({ name })))
  const { roster, issues } = parseHH3List(DATA, `${mine}\n\nand Tom’s:\n\n${theirs}`)!
  expect(roster.name).toBe('Mine')
  // The second force is reported once, by its name. Its headings and totals must not turn up as
  // further unrecognised lines.
  expect(issues).toEqual(['Not recognised and left out: Theirs'])
})

describe('lists that people have edited', () => {
  // The letter case differs from what the app writes, so each test that uses this head also checks
  // that case is ignored. Of the total line, 1750 is read as the points limit.
  const HEAD = 'game: THE HORUS HERESY\nFaction: Space Wolves · traitor\nTotal: 1 / 1750 pts'
  // Joins the lines with carriage returns and puts an empty line on top, so each list read here
  // also covers Windows line ends and a blank start.
  const read = (...lines: string[]) =>
    parseHH3List(DATA, ['', 'My List', HEAD, 'Primary detachment', ...lines].join('\r\n'))!

  test('an edited list is read in any letter case, and with other dashes and bullets', () => {
    const { roster, issues } = read(
      'breachers - 165 pts',
      '1x breacher sergeant, 5X Breacher',
      '• power fist, melta bombs',
    )
    expect(issues).toEqual([])
    expect(roster).toMatchObject({
      name: 'My List',
      legion: 'space-wolves',
      allegiance: 'traitor',
      pointsLimit: 1750,
    })
    // The price shows who took the fist: a Breacher for 15 points, not the sergeant for 10.
    expect(detachmentIn(roster, 'primary').fills[0]!.config).toEqual({
      modelCounts: { 'Breacher Sergeant': 1, Breacher: 5 },
      choices: { 'Breacher#0': { 'Power fist': 1 }, 'Breacher Sergeant#1': { 'Melta bombs': 1 } },
    })
  })

  test('two items that exclude each other are both given to the unit’s Drone, not to a Heavy Drone that the unit doesn’t have', () => {
    // The Lamp is in a group that `Gun for:` rules out, so after the Beam the Drone has no regular
    // room for it. The Heavy Drone could take a Lamp, but the model line names one Drone only, so
    // both items stay with that model.
    const { roster } = read('Lone Drone — 100 pts', '· 1× Drone', '· Beam, Lamp')
    expect(detachmentIn(roster, 'primary').fills[0]!.config).toMatchObject({
      choices: { 'Drone#0': { Beam: 1 }, 'Drone#1': { Lamp: 1 } },
    })
  })

  // Each case must raise exactly one issue, so a line that is reported twice fails too. For nine
  // power fists the limit is 4: the Breachers' group allows 3 in the unit, and the sergeant can
  // take one.
  test.each([
    [['What is this?'], 'unrecognized line: "What is this?"'],
    [['- Bolter'], 'detail with no unit above it: "Bolter"'],
    [
      ['Nobody — 5 pts'],
      '"Nobody": not found in Space Wolves, the shared Legiones Astartes list, or any vendored faction',
    ],
    [['Old Guard — 5 pts'], 'Old Guard: no open Primary Detachment slot takes a Prime Elites choice'],
    [
      ['Breachers — 145 pts', '· 9× Power fist'],
      'Breachers: only 4 of "9× Power fist" fit the unit\'s groups',
    ],
    [['Breachers — 145 pts', '· Teapot'], 'Breachers: unrecognized kit "Teapot"'],
    [
      ['Gun Line'],
      'Gun Line: added despite the engine (detachment "Gun Line" is not available to this force)',
    ],
  ])('lines that can’t be placed are reported: %j', (lines, issue) => {
    expect(read(...lines).issues).toEqual([issue])
  })

  test('a legion’s name is recognised with a phone’s typographic apostrophe', () => {
    // The legion gets a name with a straight apostrophe, and the same changed data is used to
    // write and to read. Only the text gets the curly one, so the two spellings have to be matched
    // in reading.
    const factions = DATA.factions.map((faction) =>
      faction.id === 'space-wolves' ? { ...faction, name: "Russ's Wolves" } : faction,
    )
    const text = hh3RosterToText({ ...DATA, factions }, force()).replaceAll("'", '’')
    expect(parseHH3List({ ...DATA, factions }, text)!.roster.legion).toBe('space-wolves')
  })

  test('another game’s list isn’t read', () => {
    // Null tells the caller that this is no list for this game, unlike a list that is read with
    // issues.
    expect(parseHH3List(DATA, 'Faction: Orks\nBoyz (80 pts)')).toBeNull()
  })
})

describe('codes', () => {
  // A fixed code, not made by the encoder during the test. If the format changes so that it can't
  // be read, the tests fail even when encoder and decoder still agree with each other.
  const CODE = 'QVH1q1bKU7JSCkktLlHSUUpUslIC0QVKVkamBgY6SilKVtGxtQA='
  // Packs a record the way the encoder does but without its types, so malformed records can reach
  // the decoder. The compression level isn't set, which makes no difference to unpacking.
  const codeOf = (record: unknown) => `QVH1${toBase64(deflateSync(strToU8(JSON.stringify(record))))}`
  const importCode = (code: string) => hh3ShareToImport(DATA, decodeHH3Share(code)!)

  test('a code is read even if it was broken into lines', () => {
    const { roster, issues } = importCode(`  ${CODE.slice(0, 20)}\n ${CODE.slice(20)} `)
    expect(roster).toMatchObject({ name: 'Test', allegiance: 'traitor', pointsLimit: 2500 })
    expect(roster.detachments.map(({ key }) => key)).toEqual(['primary', 'warlord'])
    expect(issues).toEqual([])
    expect(importCode(CODE).roster.id).not.toBe(roster.id)
  })

  // The cases fail at different points: lower case at the prefix, the cut code while it is
  // unpacked or parsed, the null detachment at the check of its form, and the missing code before
  // any of these. The 600,000 letters exceed the limit of 524,288 bytes although they compress to
  // very little.
  test.each([
    ['in lower case', CODE.toLowerCase()],
    ['cut off', CODE.slice(0, 30)],
    ['with an invalid detachment', codeOf({ n: 'x', d: [null] })],
    ['that unpacks to a huge text', codeOf({ n: 'x', d: [], more: 'x'.repeat(600_000) })],
    ['that is missing', null],
  ])('a code %s is rejected', (_, code) => {
    expect(decodeHH3Share(code)).toBeUndefined()
  })

  test('damaged parts of a code are left out, and the rest is imported', () => {
    const squad = { s: 'Troops#0', r: 'Troops', f: 'legiones-astartes', u: 'breachers' }
    // Holds damage at three depths: `modelCounts` is no map, one group of choices is a word, and
    // one count within a sound group is negative.
    const config = {
      choices: { 'Breacher#0': 'many', 'Breacher Sergeant#1': { 'Melta bombs': 1, Bolter: -2 } },
      modelCounts: 7,
    }
    const { roster, issues } = importCode(
      codeOf({
        n: '',
        p: 'x',
        d: [
          { k: 'primary', i: 'primary', f: [null, { ...squad, c: config }, { ...squad, u: 'gone' }] },
          { k: 'x', i: 'unknown', f: [squad, squad] },
        ],
      }),
    )
    expect(roster).toMatchObject({ name: 'Imported force', pointsLimit: 3000 })
    // One fill is left of three: null is dropped without a message, and `gone` is reported below.
    // The sound group keeps its Melta bombs, while the negative Bolter count disappears.
    expect(detachmentIn(roster, 'primary').fills.map((fill) => fill.config)).toEqual([
      { modelCounts: {}, choices: { 'Breacher Sergeant#1': { 'Melta bombs': 1 } } },
    ])
    // Detachments are reported before units. The two squads in the unknown detachment get no
    // message, though their unit exists in the data.
    expect(issues).toEqual([
      'A detachment this version of the datasheets does not have (unknown) was left out.',
      'gone is not in this version of the datasheets and was left out.',
    ])
    // `toBe` asks for the same object, so reading the imported force once more must find nothing
    // to repair.
    expect(readForce(roster)).toBe(roster)
    expect(rosterTotals(DATA, roster).issues).toEqual([])
  })
})
