/*
 * Checks the ally rules by running whole lists through the validator against small invented
 * factions. The factions are registered as the module loads, with points chosen to land just above
 * or below a cap, so their prices and the expected issues must be changed together. A table covers
 * one situation per row, and separate tests cover attached Characters, restricted Enhancements and
 * the 10th edition. The last test calls the lookup functions directly, without a list.
 */
import { expect, test } from 'vitest'
import { installEdition } from '@/w40k/data/registry'
import type { Roster, RosterUnit } from '../../records'
import { army, sheet, stubFaction } from '../testing'
import { validateRoster } from '../validate'
import { alliedUnitSources, allyCapAt, allyRuleAdmits, detachmentAllyRule } from './listAllies'

const priced = (name: string, points: number, keywords: string[] = [], more = {}) =>
  sheet(name, keywords, { pricing: [{ models: 5, points }], ...more })

// The two differ only in their keyword, which is what decides whether Knights may be taken in
// numbers.
stubFaction('imperial-knights', { units: [sheet('Knight', ['Titanic']), sheet('Squire', ['Armiger'])] })
stubFaction('imperial-agents', { units: [sheet('Inquisitor', ['Character'])] })
// Three Letters make 510 points, just over a cap of 500. One with two Hounds makes 340, so that
// row can fail only on the balance between the Khorne units.
stubFaction('chaos-daemons', {
  units: [
    priced('Letters', 170, ['Khorne', 'Battleline']),
    priced('Hounds', 85, ['Khorne']),
    priced('Prince', 85, ['Epic Hero']),
  ],
})
// The first two add up to 520, over the shared cap of 500 at 2000 points. Legionaries aren't among
// the borrowed units, so their 90 points don't count.
stubFaction('chaos-space-marines', {
  units: [priced('Rubric Marines', 260), priced('Plague Marines', 260), priced('Legionaries', 90)],
})
// One unit at 505 fits the cap of 1000, so alone it shows only the lacking detachment; two make
// 1010 and break the cap.
stubFaction('death-guard', { units: [priced('Nurglings', 505, ['Summoned'])] })
// Veterans at 480 stay within the cap of 500 until an attached Captain adds 80. The Rhino has no
// Deathwatch keyword, so the rule refuses it.
stubFaction('deathwatch', {
  units: [priced('Veterans', 480, ['Kill Team', 'Deathwatch']), priced('Rhino', 75)],
})
// Each detachment has its own Enhancement, so a test can tell which one an Enhancement was drawn
// from.
stubFaction('space-marines', {
  units: [priced('Captain', 80, ['Character'])],
  detachments: [
    { name: 'Deathwatch Support', enhancements: [{ name: 'Seal' }] },
    { name: 'Other', enhancements: [{ name: 'Crown' }] },
  ],
})
// Harlequins stands among the card's faction keywords, not the ordinary ones, so the Troupe is
// admitted only if both kinds are searched.
stubFaction('aeldari', {
  units: [
    priced('Troupe', 90, ['Character'], { cardFactionKeywords: ['Harlequins'] }),
    priced('Guardians', 90),
  ],
})

/**
 * The uid is the name plus its position, as in 'Veterans0', which other entries use to attach
 * themselves. Positions restart with each call, so the same name in two calls would give a
 * duplicate uid.
 */
const units = (factionId: string | undefined, names: string[], more: Partial<RosterUnit> = {}) =>
  names.map((unitId, at) => ({ uid: `${unitId}${at}`, unitId, alliedFactionId: factionId, ...more }))

/** Only the issues about allies: these lists have others as well. */
const findings = (factionId: string, entries: Partial<RosterUnit>[], more: Partial<Roster> = {}) =>
  validateRoster(army(entries, { factionId, factionName: factionId, ...more })).filter((issue) =>
    /^(ally|summoned|borrowed|det-ally)/.test(issue.id),
  )

// Each row gives a title, the army's faction, its entries, changes to the roster and the issue ids
// expected. An empty last column means that the list must raise no ally issue.
test.each<[string, string, Partial<RosterUnit>[], Partial<Roster>, string[]]>([
  ['three small Knights', 'space-marines', units('imperial-knights', ['Squire', 'Squire', 'Squire']), {}, []],
  [
    'a Titanic Knight with a small one',
    'space-marines',
    units('imperial-knights', ['Knight', 'Squire']),
    {},
    ['ally-knights-imperial-knights'],
  ],
  [
    'two Agent Characters at 1000 points',
    'space-marines',
    units('imperial-agents', ['Inquisitor', 'Inquisitor']),
    { pointsLimit: 1000 },
    ['ally-agents-char'],
  ],
  [
    'daemons with Space Marines',
    'space-marines',
    units('chaos-daemons', ['Letters']),
    {},
    ['ally-daemons-army'],
  ],
  [
    '510 points of daemons',
    'chaos-space-marines',
    units('chaos-daemons', ['Letters', 'Letters', 'Letters']),
    {},
    ['ally-daemons'],
  ],
  [
    'more hounds than letters',
    'chaos-space-marines',
    units('chaos-daemons', ['Letters', 'Hounds', 'Hounds']),
    {},
    ['ally-daemons-khorne'],
  ],
  [
    '520 points of borrowed units',
    'chaos-space-marines',
    units(undefined, ['Rubric Marines', 'Plague Marines', 'Legionaries']),
    {},
    ['borrowed-units-cap'],
  ],
  [
    'the army’s own daemons without their detachment',
    'death-guard',
    units(undefined, ['Nurglings']),
    {},
    ['summoned-detachment'],
  ],
  [
    'too many of the army’s own daemons with their detachment',
    'death-guard',
    units(undefined, ['Nurglings', 'Nurglings']),
    { detachmentNames: ['Tallyband Summoners'] },
    ['summoned-cap'],
  ],
  [
    'an army rule’s allies: a unit of another kind, a Warlord, an Enhancement',
    'drukhari',
    [
      ...units('aeldari', ['Guardians']),
      ...units('aeldari', ['Troupe'], { warlord: true, enhancementName: 'Crown' }),
    ],
    {},
    ['det-ally-not-listed', 'det-ally-warlord', 'det-ally-enhancement'],
  ],
  [
    'allies whose detachment was changed for another',
    'space-marines',
    units('deathwatch', ['Veterans']),
    { detachmentNames: ['Other'] },
    ['ally-uninvited-deathwatch'],
  ],
  [
    'a datasheet that every Chapter has, as an ally',
    'space-marines',
    units('deathwatch', ['Rhino']),
    { detachmentNames: ['Deathwatch Support'] },
    ['det-ally-not-listed'],
  ],
  [
    'the army’s own unit, banned by a detachment that brings allies',
    'chaos-daemons',
    units(undefined, ['Prince']),
    { detachmentNames: ['Shadow Legion'] },
    ['det-ally-banned'],
  ],
])(
  'a list’s allies and borrowed units are checked against the rules: %s',
  (_, factionId, entries, more, ids) => {
    // The comparison covers order as well as content, so a row with several ids also fixes the
    // sequence in which the validator reports them.
    expect(findings(factionId, entries, more).map((issue) => issue.id)).toEqual(ids)
  },
)

// The Captain belongs to the army itself and has no allied faction; only the attachment to
// 'Veterans0' brings his points under the cap: 480 + 80 = 560, over 500.
test('a Captain who leads allies counts towards their points cap, and may only have Enhancements of their detachment', () => {
  const entries = [
    ...units('deathwatch', ['Veterans']),
    { uid: 'Captain', attachedToUid: 'Veterans0', enhancementName: 'Crown' },
  ]
  // The suffix "(Codex)" checks that a detachment is still recognised when its name carries an
  // addition. 'Other' is there because it is the source of Crown.
  const more = { detachmentNames: ['Deathwatch Support (Codex)', 'Other'] }
  // Taken by position: the cap issue has to come before the one about the Enhancement.
  const [over, source] = findings('space-marines', entries, more)
  expect(over?.detail).toBe(
    'Deathwatch Allies: Strike Force allows 500 pts of these units. Captain counts towards it, being attached to one of them.',
  )
  expect(source?.id).toBe('det-ally-enhancement-source')
})

test('the army’s own Characters can’t have an Enhancement that is for allies only', () => {
  stubFaction('drukhari', {
    units: [priced('Archon', 80, ['Character'])],
    detachments: [{ name: "Reaper's Wager", enhancements: [{ name: 'Cowl', restrictedTo: ['harlequins'] }] }],
  })
  const entries = [{ uid: 'Archon', warlord: true, enhancementName: 'Cowl' }]
  const list = army(entries, { factionId: 'drukhari', detachmentNames: ["Reaper's Wager"] })
  // Reads every issue, not just those about allies, so the list has to be valid in all other
  // respects. That is why the Archon is made Warlord.
  expect(validateRoster(list).map((issue) => issue.id)).toEqual(['enh-keyword'])
})

test('in the 10th edition, allied daemons are checked by the rule of the detachment that admits them', () => {
  const faction = { edition: '10e' as const, hasDatasheets: true }
  // The edition must be installed before validation, and its id has to match the one on the
  // factions and on the roster.
  installEdition({
    id: '10e',
    label: '',
    source: '',
    factions: [
      { ...faction, id: 'world-eaters', name: 'World Eaters', units: [] },
      {
        ...faction,
        id: 'chaos-daemons',
        name: 'Daemons',
        units: [priced('Bloodletters', 100), priced('Horrors', 100)],
      },
    ],
  })
  const entries = units('chaos-daemons', ['Bloodletters', 'Horrors'])
  const more = { edition: '10e' as const, detachmentNames: ['Khorne Daemonkin'] }
  // Bloodletters are on the detachment's list and Horrors aren't, hence one issue. World Eaters
  // are outside the daemonic pact, yet no 'ally-daemons-army' appears, because the detachment's
  // rule takes over.
  expect(findings('world-eaters', entries, more).map((issue) => issue.id)).toEqual(['det-ally-not-listed'])
})

test('the army’s faction and its detachments decide which factions can be allies', () => {
  const sources = (factionId: string, names: string[] = []) =>
    alliedUnitSources(factionId, names, '11e').map((source) => source.factionId)
  expect(sources('tyranids')).toEqual([])
  expect(sources('death-guard')).toEqual(['chaos-knights'])
  expect(sources('chaos-space-marines')).toEqual(['chaos-knights', 'chaos-daemons'])
  // Family allies come first, in the order of their table, and the detachment's faction follows.
  expect(sources('space-marines', ['Deathwatch Support'])).toEqual([
    'imperial-agents',
    'imperial-knights',
    'deathwatch',
  ])
  // First the detachment's own rule, which isn't marked as coming from the army rule; then an
  // unknown detachment, which falls back to the army rule.
  expect(detachmentAllyRule('drukhari', ["Reaper's Wager"], '11e')?.fromArmyRule).toBeUndefined()
  expect(detachmentAllyRule('drukhari', ['x'], '11e')?.detachment).toBe('Corsairs and Travelling Players')
  // Both detachments bring allies, and the results below fit the Brood Brothers rule: Ogryns fail
  // by keyword, the Commissar by name, and the plain Squad passes because the whole faction is
  // admitted.
  const brothers = detachmentAllyRule('genestealer-cults', ['Brood Brothers Auxilia', 'Final Day'], '11e')!
  const admitted = [sheet('Ogryns', ['Ogryn']), sheet('Commissar'), sheet('Squad')].map((unit) =>
    allyRuleAdmits(brothers, unit),
  )
  expect(admitted).toEqual([false, false, true])
  // Each cap equals its position, so the result shows directly which battle size was picked: 500
  // points gives the first and 3000 the fourth.
  const caps = [500, 1000, 2000, 3000].map((points) => allyCapAt([1, 2, 3, 4], points, '11e'))
  const tenth = [1000, 2000, 3000].map((points) => allyCapAt([1, 2, 3, 4], points, '10e'))
  expect([caps, tenth]).toEqual([
    [1, 2, 3, 4],
    [2, 3, 4],
  ])
})
