/*
 * Applies list edits to small armies of a stubbed faction and checks the lists that come back.
 * Unit names double as uids, so expectations can be read as plain names. Many checks concern side
 * effects rather than the edit itself: who becomes the Warlord, which attachments break and which
 * Enhancements survive. Checks with `toBe` demand the very same object, so they show that an edit
 * without effect returns its input instead of a copy.
 */
import { expect, test } from 'vitest'
import type { Detachment } from '@/w40k/data/records'
import { group, model, unit } from '@/w40k/data/testing'
import type { Roster } from './records'
import { army, sheet, stubFaction } from './rules/testing'
import { crusadeForce } from './testing'
import {
  addUnitTx,
  compForTierChange,
  duplicateRosterTx,
  duplicateUnitTx,
  removeUnitTx,
  setCharacterUpgradeTx,
  setKeywordChoiceTx,
  setLockedTx,
  setPointsLimitTx,
  setUnitAttachmentTx,
  setUnitEnhancementTx,
  setUnitUpgradeTx,
  setWarlordTx,
  toggleDetachmentTx,
  toggleUnitWargearTx,
  updateUnitTx,
} from './transactions'

/**
 * Rule text that obliges a unit to be the Warlord. Two sheets carry it, so that the tests can show
 * which one wins.
 */
const MUST = 'This model must be your Warlord.'
const leads = { attachTo: ['Squad'] }
/**
 * Crown differs between A and B by outer spaces in its text, so it counts as the same card, while
 * Sword costs 20 in A and 25 in B and doesn't. B has no Upgrades, so moving from A to B also costs
 * a unit its Flamers.
 */
const detachments: Detachment[] = [
  {
    name: 'A',
    enhancements: [
      { name: 'Crown', points: 20, text: 'Shines.' },
      { name: 'Sword', points: 20 },
    ],
    upgrades: [{ name: 'Flamers' }, { name: 'Escort', attachExtends: { units: ['Captain'] } }],
  },
  {
    name: 'B',
    enhancements: [
      { name: 'Crown', points: 20, text: ' Shines. ' },
      { name: 'Sword', points: 25 },
    ],
  },
]
// Servitors may join a Squad only while a Techmarine leads it, which makes their attachment depend
// on a third unit.
stubFaction('space-marines', {
  detachments,
  units: [
    sheet('Squad', ['Infantry']),
    sheet('Captain', ['Character'], leads),
    sheet('Techmarine', ['Character'], leads),
    sheet('Lord', [], {}, MUST),
    sheet('King', [], {}, MUST),
    sheet('Servitors', [], { attachJoin: { targets: ['Squad'], ledBy: 'Techmarine' } }),
  ],
})

const warlords = (list: Roster) => list.units.filter((entry) => entry.warlord).map((entry) => entry.uid)
const attached = (list: Roster) => list.units.filter((entry) => entry.attachedToUid).map((entry) => entry.uid)
const _named = (names: string[]) => detachments.filter((detachment) => names.includes(detachment.name))

test('a unit that must be the Warlord becomes the Warlord when it joins the list', () => {
  // The name serves as unit id and uid too, so `warlords` returns names.
  const added = (list: Roster, name: string, alliedFactionId?: string) =>
    addUnitTx(list, { unitId: name, name, tierIndex: 0, points: 0, alliedFactionId }, name)
  const own = army([{ uid: 'Captain', warlord: true }])
  // An allied unit isn't bound by its Warlord rule, so the Captain keeps the role.
  expect(warlords(added(own, 'Lord', 'space-marines'))).toEqual(['Captain'])
  const list = added(own, 'Lord')
  expect(warlords(list)).toEqual(['Lord'])
  const both = added(list, 'King')
  // The King has the same rule, but the Lord already satisfies it and came first.
  expect(warlords(both)).toEqual(['Lord'])
  const one = removeUnitTx(both, 'Lord')
  expect(warlords(one)).toEqual(['King'])
  // The Captain isn't obliged to be Warlord, so the role isn't handed back to it and the list has
  // none.
  expect(warlords(removeUnitTx(one, 'King'))).toEqual([])
})

test('choosing a unit as Warlord replaces the old one, and choosing it again leaves none', () => {
  const before = army(['Squad', 'Captain'])
  const list = setWarlordTx(before, 'Captain')
  expect(warlords(list)).toEqual(['Captain'])
  // The Squad wasn't the Warlord before or after, so its object must be reused.
  expect(list.units[0]).toBe(before.units[0])
  expect(warlords(setWarlordTx(list, 'Captain'))).toEqual([])
})

test('a unit attached under a condition is detached when the condition no longer holds', () => {
  const list = army([
    { uid: 'Servitors', attachedToUid: 'Squad' },
    'Squad',
    { uid: 'Techmarine', attachedToUid: 'Squad' },
    { uid: 'Captain', attachedToUid: 'Squad' },
  ])
  // Without the Techmarine the Servitors lose their condition, while the Captain's own attachment
  // to the Squad still holds.
  expect(attached(removeUnitTx(list, 'Techmarine'))).toEqual(['Captain'])
  // Detaching the leader has the same effect as removing it, although it stays in the list.
  expect(attached(setUnitAttachmentTx(list, 'Techmarine', undefined))).toEqual(['Captain'])
  expect(attached(removeUnitTx(list, 'Squad'))).toEqual([])
  // The Captain isn't the leader that the Servitors need, so the other two attachments remain.
  expect(attached(removeUnitTx(list, 'Captain'))).toEqual(['Servitors', 'Techmarine'])
})

test('a second Enhancement in an attached unit detaches its bearer', () => {
  const list = army([
    { uid: 'Squad', upgradeName: 'Flamers' },
    { uid: 'Captain', attachedToUid: 'Squad' },
  ])
  // The Squad's Upgrade counts as the first Enhancement of the combined unit, so the Captain can't
  // stay once it takes Crown.
  expect(attached(setUnitEnhancementTx(list, 'Captain', { name: 'Crown', points: 20, from: 'A' }))).toEqual(
    [],
  )
  expect(attached(setUnitEnhancementTx(list, 'Captain'))).toEqual(['Captain'])
})

test('a unit that joined another through its Upgrade is detached when it loses the Upgrade', () => {
  const list = army([{ uid: 'Squad', upgradeName: 'Escort', attachedToUid: 'Captain' }, 'Captain'])
  // Choosing Escort again with a price keeps the attachment, because the Upgrade that permits it
  // is still there.
  expect(attached(setUnitUpgradeTx(list, 'Squad', { name: 'Escort', points: 10 }))).toEqual(['Squad'])
  expect(attached(setUnitUpgradeTx(list, 'Squad', { name: 'Flamers' }))).toEqual([])
  expect(attached(setUnitUpgradeTx(list, 'Squad'))).toEqual([])
})

test('a new detachment keeps an Enhancement that it has at the same price, and drops one that costs more there', () => {
  // This game type allows a single detachment, so choosing B replaces A.
  const list = army(
    [
      { uid: 'Captain', enhancementName: 'Crown', enhancementPoints: 20, enhancementDetachment: 'A' },
      { uid: 'Techmarine', enhancementName: 'Sword', enhancementPoints: 20, enhancementDetachment: 'A' },
      { uid: 'Squad', upgradeName: 'Flamers', upgradePoints: 5 },
    ],
    { detachmentNames: ['A'], gameType: 'kotc' },
  )
  const next = toggleDetachmentTx(list, 'B', detachments)
  expect(next.detachmentNames).toEqual(['B'])
  // Crown stays at 20 points, but its source must now name B.
  expect(next.units[0]).toEqual({ ...list.units[0], enhancementDetachment: 'B' })
  // Sword would cost 25 in B, so the Techmarine ends up as a plain unit, and so does the Squad,
  // whose Flamers B doesn't offer.
  expect(next.units.slice(1)).toEqual(army(['Techmarine', 'Squad']).units)
  // Without the game type B is added next to A. Nothing is deselected, so the units stay as they
  // were.
  const more = toggleDetachmentTx({ ...list, gameType: undefined }, 'B', detachments)
  expect([more.detachmentNames, more.units]).toEqual([['A', 'B'], list.units])
  // A Crusade list keeps its cards even with no detachment left.
  const crusade = toggleDetachmentTx({ ...list, crusade: crusadeForce() }, 'A', detachments)
  expect([crusade.detachmentNames, crusade.units]).toEqual([[], list.units])
})

test('an invalid points limit is ignored, and a format sets its own', () => {
  const list = army()
  // The list already has a limit of 2000, so that value is returned unchanged like the invalid
  // ones.
  for (const points of [0, -5, Number.NaN, 2000]) expect(setPointsLimitTx(list, points)).toBe(list)
  // The format's 600 points override the 2000 passed in.
  const kotc = setPointsLimitTx(list, 2000, 'kotc')
  expect(kotc).toMatchObject({ pointsLimit: 600, dpLimit: 2, gameType: 'kotc' })
  // Leaving out the game type ends the format, and the given limit applies again.
  expect(setPointsLimitTx(kotc, 1000)).toEqual({ ...list, pointsLimit: 1000, dpLimit: 2 })
})

test('a unit that is no longer a Character stops being the Warlord and loses its Enhancement', () => {
  const list = army([{ uid: 'Squad', warlord: true, characterUpgrade: true, enhancementName: 'Crown' }])
  expect(setCharacterUpgradeTx(list, 'Squad', false).units[0]).toEqual({
    ...army(['Squad']).units[0],
    warlord: false,
    characterUpgrade: false,
  })
})

test('choosing another keyword removes the unit’s Enhancement, choosing the same one again keeps it', () => {
  const list = army([{ uid: 'Squad', keywordChoice: 'Khorne', enhancementName: 'Crown' }])
  expect(setKeywordChoiceTx(list, 'Squad', 'Khorne')).toBe(list)
  expect(setKeywordChoiceTx(list, 'Squad', 'Nurgle').units[0]?.enhancementName).toBeUndefined()
})

test('wargear is added and removed by name', () => {
  const taken = toggleUnitWargearTx(army(['Squad']), 'Squad', { name: 'Icon', points: 5 })
  expect(taken.units[0]?.wargear).toEqual([{ name: 'Icon', points: 5 }])
  // The match is by name, so a different price still removes the Icon.
  expect(toggleUnitWargearTx(taken, 'Squad', { name: 'Icon', points: 10 }).units[0]?.wargear).toEqual([])
})

test('setting a field of a unit to undefined removes the field from the unit', () => {
  const list = army([{ uid: 'Squad', nickname: 'Old' }])
  // The keys are checked because `toEqual` treats a missing field and an undefined one alike.
  expect(Object.keys(updateUnitTx(list, 'Squad', { nickname: undefined }).units[0]!)).not.toContain(
    'nickname',
  )
  expect(updateUnitTx(list, 'gone', { nickname: 'x' })).toBe(list)
})

test('a copied unit is listed right after the original, but is neither the Warlord nor attached to another unit', () => {
  const list = army([
    {
      uid: 'Captain',
      warlord: true,
      characterUpgrade: true,
      attachedToUid: 'Squad',
      nickname: 'Rex',
      split: true,
    },
    'Squad',
  ])
  const copied = duplicateUnitTx(list, 'Captain', 'new')
  expect(copied.units.map((entry) => entry.uid)).toEqual(['Captain', 'new', 'Squad'])
  // The nickname is carried over, but the role, the attachment and the split mark aren't.
  expect(copied.units[1]).toEqual({ ...army(['Captain']).units[0], uid: 'new', nickname: 'Rex' })
})

test('attachments in a copied list refer to the copied units, and the copy is unlocked', () => {
  const comp = { counts: { Marine: 5 }, weapons: {} }
  // Both the Squad's attachment and the unit order mention a uid that isn't in the list, to check
  // that such references are dropped.
  const list = army(
    [
      { uid: 'Captain', attachedToUid: 'Squad' },
      { uid: 'Squad', comp, attachedToUid: 'gone' },
    ],
    {
      locked: true,
      lockedBySubmission: true,
      submittedTo: [{ eventId: 'e', event: 'Open' }],
      editedAt: '2026',
      unitOrder: ['Squad', 'gone'],
      folder: 'Mine',
    },
  )
  // Counts up, so the copied units get n1 and n2 in list order.
  let n = 0
  const copy = duplicateRosterTx(list, { id: 'id2', name: 'Copy' }, () => `n${++n}`)
  expect(copy.units.map((entry) => [entry.uid, entry.attachedToUid])).toEqual([
    ['n1', 'n2'],
    ['n2', undefined],
  ])
  expect([copy.unitOrder, copy.folder, copy.id]).toEqual([['n2'], 'Mine', 'id2'])
  expect(Object.keys(copy).filter((key) => /lock|submit|edited/i.test(key))).toEqual([])
  expect(copy.units[1]?.comp).toEqual(comp)
  // The loadout must be a copy of its own, or editing one list would change the other.
  expect(copy.units[1]?.comp).not.toBe(comp)
})

test('locking a list doesn’t count as an edit', () => {
  const list = army()
  const locked = setLockedTx(list, true, 'T2')
  // The former change time moves to `editedAt`, which keeps the moment of the last real edit.
  expect(locked).toEqual({ ...list, locked: true, updatedAt: 'T2', editedAt: list.updatedAt })
  // The second change must not overwrite `editedAt` with T2.
  expect(setLockedTx(locked, false, 'T3')).toEqual({ ...list, updatedAt: 'T3', editedAt: list.updatedAt })
})

test('a loadout is adapted when the unit changes size', () => {
  const gunners = sheet('Gunners', [], {
    pricing: [
      { models: 5, points: 100 },
      { models: 10, points: 200 },
    ],
    wargear: [{ name: 'melta', points: 10 }],
    composition: unit([model('Gunner', [group('Gun', ['rifle', 'melta'])], { fill: true })]),
  })
  const comp = { counts: { Gunner: 10 }, weapons: { Gunner: { rifle: 1, melta: 9 } } }
  const entry = army([{ uid: 'Gunners', tierIndex: 1, comp }]).units[0]!
  const smaller = compForTierChange(gunners, entry, 0)
  expect(smaller?.comp.counts).toEqual({ Gunner: 5 })
  // The cost is compared with the meltas that remain, at 10 points each, so the test doesn't fix
  // how the weapons are redistributed.
  expect(smaller?.wargearPoints).toBe((smaller?.comp.weapons.Gunner?.melta ?? 0) * 10)
  // A sheet without composition has no loadout to adapt.
  expect(compForTierChange(sheet('Plain'), entry, 0)).toBeUndefined()
})
