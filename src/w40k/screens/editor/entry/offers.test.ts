/*
 * Checks which cards a unit is offered and which texts explain a refusal. The table cases run on a
 * small stub faction, which has to be registered before the table, because the offers in it are
 * computed while the module loads. Each case builds a roster around the same Captain and Squad,
 * reads the offers of one unit and compares them with the expected value. The last test uses a
 * faction that isn't stubbed here.
 */
import { expect, test } from 'vitest'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { enhancementOffersOf } from './offers'

const character = ['Character', 'Infantry']

// The two detachments differ on purpose: Relic is identical in both, Banner costs 20 in one and 25
// in the other, so it counts as two cards. Gift is granted and stays on offer at the limit. Helm
// is restricted to Terminators, so the Captain never sees it.
stubFaction('space-marines', {
  units: [
    sheet('Captain', character, { attachTo: ['Squad'] }),
    sheet('Squad', ['Infantry']),
    sheet('Hero', ['Character', 'Epic Hero']),
    sheet('Terminator', ['Character', 'Terminator']),
  ],
  detachments: [
    {
      name: 'First',
      enhancements: [
        { name: 'Relic', points: 10, text: 'Strong.', restrictedTo: [] },
        { name: 'Banner', points: 20, restrictedTo: [] },
        { name: 'Gift', points: 0, restrictedTo: [], granted: true },
      ],
      upgrades: [{ name: 'Drill', points: 5, restrictedTo: ['infantry'] }],
    },
    {
      name: 'Second',
      enhancements: [
        { name: 'Relic', points: 10, text: 'Strong.', restrictedTo: [] },
        { name: 'Banner', points: 25, restrictedTo: [] },
        { name: 'Helm', points: 5, restrictedTo: ['terminator'] },
      ],
    },
  ],
})

const unit = (unitId: string, uid: string, more: Partial<RosterUnit> = {}) => ({
  unitId,
  uid,
  name: unitId,
  ...more,
})
/**
 * Captain `c` and Squad `s` are in each list, and `more` comes last so that a case can replace the
 * detachments. At this points limit the cap is 2, as the refusal text below shows.
 */
const list = (units: Partial<RosterUnit>[], more: Partial<Roster> = {}) =>
  army([unit('Captain', 'c'), unit('Squad', 's'), ...units], {
    detachmentNames: ['First'],
    pointsLimit: 1000,
    ...more,
  })
const holding = (uid: string, enhancementName: string) => unit('Captain', uid, { enhancementName })
const drilled = (uid: string) => unit('Squad', uid, { upgradeName: 'Drill' })
/**
 * Two different Enhancements fill the cap of 2 and also use up both cards, which leaves only Gift.
 */
const full = [holding('a', 'Relic'), holding('b', 'Banner')]

/**
 * `uid` has to belong to a unit of the roster, since the cast hides a failed search. `offered` is
 * emptied when the unit isn't eligible or is at the cap, whatever cards the model lists.
 */
const offer = (roster: Roster, uid = 'c') => {
  const model = enhancementOffersOf(roster, roster.units.find((entry) => entry.uid === uid) as RosterUnit)
  // A card that the list no longer offers may have an empty `from`, which is why the lost Upgrade
  // reads "Lost " with a space at the end.
  const names = (cards: { name: string; from: string }[]) => cards.map(({ name, from }) => `${name} ${from}`)
  return {
    ...model,
    offered: model.eligibleForEnh && !model.atEnhCap ? names(model.enhancements) : [],
    upgrades: names(model.availableUpgrades),
  }
}

// Two cases are easy to misread. In the swap, `x` holds Relic and only Banner counts against it,
// so 1 of 2 slots is used and Relic stays on offer. With Relic on one unit and Drill on another,
// both slots are used, yet the Squad may take Drill because a further copy of an Upgrade needs no
// new slot.
test.each<[string, unknown, unknown]>([
  [
    'a card of two detachments is listed once, or twice if they word it differently',
    offer(list([], { detachmentNames: ['First', 'Second'] })).offered,
    ['Banner First', 'Banner Second', 'Gift First', 'Relic First'],
  ],
  [
    'an Enhancement that another unit has isn’t offered',
    offer(list([holding('a', 'Relic')])).offered,
    ['Banner First', 'Gift First'],
  ],
  ['at the limit, only free cards are offered', offer(list(full)).offered, ['Gift First']],
  [
    'at the limit, a unit can still swap its own Enhancement',
    offer(list([...full.slice(1), holding('x', 'Relic')]), 'x').offered,
    ['Gift First', 'Relic First'],
  ],
  [
    'Open Play has no limit',
    offer(list(full, { openPlay: true, detachmentNames: ['First', 'Second'] })).offered,
    ['Banner Second', 'Gift First'],
  ],
  [
    'a card that the unit may no longer have can still be removed',
    offer(list([unit('Squad', 'x', { enhancementName: 'Relic', upgradeName: 'Lost' })]), 'x'),
    expect.objectContaining({ offered: ['Relic First'], upgrades: ['Lost '] }),
  ],
  ['an Epic Hero is offered nothing', offer(list([unit('Hero', 'h')]), 'h').offered, []],
  ['a squad takes Upgrades, a Character only by its card', offer(list([]), 's').upgrades, ['Drill First']],
  [
    'an Upgrade that the army already has doesn’t count again towards the limit',
    offer(list([holding('a', 'Relic'), drilled('d')]), 's').upgrades,
    ['Drill First'],
  ],
  [
    'at the limit, an Upgrade that the army doesn’t have yet is refused',
    offer(list(full), 's').upgradeBlocked,
    'Army already has the maximum 2 Enhancements for this battle size, and an Upgrade counts as one.',
  ],
  [
    'an Upgrade can be on three units at most',
    offer(list(['d', 'e', 'f'].map(drilled)), 's').upgradeBlocked,
    'Drill is already on 3 units, the most one Upgrade may be.',
  ],
  [
    'an attached unit can have only one Enhancement',
    offer(list([unit('Captain', 'a', { attachedToUid: 's', enhancementName: 'Relic' })]), 's')
      .attachedEnhBlock,
    'Captain already has the Enhancement Relic, and an attached unit may have only one.',
  ],
])(
  'a unit is offered only Enhancements and Upgrades that it may take or remove: %s',
  (_, given, expected) => {
    // Cases that pass the whole model use `objectContaining`, so its other fields aren't compared.
    expect(given).toEqual(expected)
  },
)

test('an Enhancement for allied Tyranids isn’t offered to a Genestealer Cults Character', () => {
  const patriarch = unit('patriarch', 'p')
  const roster = army([patriarch], { factionId: 'genestealer-cults', detachmentNames: ['Final Day'] })
  // The whole array is compared, so one extra card, such as one for allied Tyranids, fails the
  // test. Cards come sorted by name.
  expect(offer(roster, 'p').offered).toEqual([
    'Enraptured Damnation Final Day',
    'Inhuman Integration Final Day',
  ])
})
