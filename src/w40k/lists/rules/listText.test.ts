/*
 * Checks the text form of a list, and the merging of weapon modes, against a small stub faction.
 * The faction is registered once when the module loads, and the first two tests share one list
 * built from it. Those tests compare exact lines, so a change of layout, points or order shows up
 * here.
 */
import { afterEach, expect, test } from 'vitest'
import { installCatalog } from '@/i18n/tr'
import { patrolRosterTx } from '../formats/patrolLists'
import { patrolById } from '../formats/patrols'
import { rosterToText } from './listText'
import { collapseModes } from './loadoutText'
import { army, sheet, stubFaction } from './testing'

// The installed language outlasts a test, so French would otherwise carry over into the tests that
// follow.
afterEach(() => installCatalog('en', new Map()))

const leads = { attachTo: ['Intercessor Squad'], pricing: [{ models: 1, points: 80 }] }
stubFaction('space-marines', {
  units: [
    sheet('Intercessor Squad', ['Infantry'], { role: 'Battleline', pricing: [{ models: 5, points: 80 }] }),
    sheet('Captain', ['Character'], { ...leads, role: 'Character' }),
    sheet('Medic', ['Character'], { ...leads, support: true }),
    sheet('Drone', [], { pricing: [{ models: 1, points: 10 }], attachJoin: { targets: ['Captain'] } }),
    sheet('Tank', [], { role: 'Vehicle', pricing: [{ models: 1, points: 150 }] }),
  ],
  detachments: [{ name: 'Gladius', dp: 2, enhancements: [{ name: 'Crown', points: 25 }] }],
})

/**
 * The attachments form a chain: the Drone joins the Captain, who joins the squad. The Tank comes
 * first here but last in the text, which shows that sections are sorted. The total is 10 + 80 + 25
 * + 80 + 150 = 345: the Crown costs the 25 points of its detachment, not the 10 stored with the
 * unit.
 */
const list = army(
  [
    'Tank',
    {
      uid: 'Captain',
      warlord: true,
      attachedToUid: 'squad',
      enhancementName: 'Crown',
      enhancementPoints: 10,
    },
    {
      uid: 'squad',
      unitId: 'Intercessor Squad',
      name: 'Intercessor Squad',
      wargear: [{ name: 'icon', points: 0 }],
    },
    { uid: 'Drone', attachedToUid: 'Captain' },
  ],
  { name: 'Strike', detachmentNames: ['Gladius'], disposition: 'disruption', battleReady: true },
)
const SPACE = '\u00a0'
const STEP = SPACE.repeat(3)
const RULE = '─'.repeat(30)

test('in a list as text, each leader is above its squad', () => {
  // The Drone gets its own "Leads" line because it leads the Captain, not the squad at the bottom
  // of the group. The last line is matched only by its start, as a web address may follow.
  expect(rosterToText(list, { player: 'Ada' }).split('\n')).toEqual([
    'Strike',
    'Ada',
    RULE,
    'Faction: Space Marines',
    'Detachment: Gladius',
    'Battle Size: Strike Force (2000 pts)',
    'Total: 345 / 2000 pts · 2/3 DP · ✓ Legal',
    'Disposition: Disruption',
    'Battle Ready',
    '',
    'BATTLELINE',
    'Drone (10 pts)',
    `${STEP}· Leads: Captain`,
    'Captain (105 pts) · Warlord',
    `${STEP}· Enhancement: Crown (+25 pts)`,
    `${STEP}└ Leads: Intercessor Squad ×5 (80 pts)`,
    `${STEP}${STEP}· Icon`,
    '',
    'VEHICLE',
    'Tank (150 pts)',
    '',
    RULE,
    '345 / 2000 pts · 4 units · Strike Force',
    expect.stringMatching(/^Built with Quorvel/),
  ])
})

test('French text has a no-break space before each colon', () => {
  // The catalog is empty, so the French words expected below don't depend on its entries.
  installCatalog('fr', new Map())
  const lines = rosterToText(list, { localized: true }).split('\n')
  expect(lines).toContain(`Faction${SPACE}: Space Marines`)
  expect(lines).toContain(`${STEP}└ Mène${SPACE}: Intercessor Squad ×5 (80 pts)`)
  // Without `localized` the text stays English even while French is installed.
  expect(rosterToText(list)).toContain('Faction: Space Marines')
})

test('a list shared as text names supporting units, units added in battle, and Open Play or the Combat Patrol box', () => {
  const medics = army(['Intercessor Squad', { uid: 'Medic', attachedToUid: 'Intercessor Squad' }], {
    openPlay: true,
  })
  // One source of each kind checks that units and detachments are named in the same list,
  // separated by a comma.
  const text = rosterToText(medics, {
    addedInBattle: [
      {
        data: { name: 'Spawn' },
        sources: [
          { kind: 'unit', name: 'Medic' },
          { kind: 'detachment', detachment: 'Gladius' },
        ],
      },
    ],
  })
  expect(text).toContain('Medic (80 pts) · Support')
  expect(text).toContain('└ Supports: Intercessor Squad')
  expect(text).toContain('(2000 pts) · Open Play')
  expect(text).toContain('ADDED IN BATTLE\nSpawn · From Medic, Gladius')
  expect(text).toContain('⚠ 2 issues')
  let n = 0
  // The counter gives each unit a different, predictable uid.
  const boxed = patrolRosterTx(army(), patrolById('11e', 'amonhotekhs-guard')!, () => `u${++n}`)
  const lines = rosterToText(boxed).split('\n')
  expect(lines).toContain("Battle Size: Combat Patrol: Amonhotekh's Guard")
  // A Combat Patrol box shows the number of units where other lists show points.
  expect(lines).toContain('Total: 5 units · ✓ Legal')
  expect(lines).toContain("Amonhotekh's Guard Necron Warriors ×10")
})

test('the modes of a weapon are combined into one entry', () => {
  // The parts cover both separators, a dash and a hyphen between spaces. Counts of modes aren't
  // added up, since they are the same guns: 2× and 2× stay 2×.
  const parts = [
    '2× Plasma Gun – Standard',
    '2× Plasma Gun – Supercharge',
    'Bolt Rifle - Strike',
    '3× Bolt Rifle - Sweep',
  ]
  expect(collapseModes(parts)).toEqual(['2× Plasma Gun', '3× Bolt Rifle'])
  // A hyphen inside a word doesn't separate a mode.
  expect(collapseModes(['Twin-linked gun'])).toEqual(['Twin-linked gun'])
})
