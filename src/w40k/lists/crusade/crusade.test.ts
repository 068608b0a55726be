/*
 * Runs the Crusade rules on small forces built from one stub faction, from starting a Crusade
 * through mustering and battles to reading a damaged list. The transactions take a list and return
 * the changed one, so a test can compare before and after, and `toBe` shows that a refused or
 * needless change gives back the very same object. The faction has to be registered before a test
 * builds an army, because units are named by their datasheet. Tests share the id counter and the
 * kept settlement drafts, so a draft that is kept must also be forgotten.
 */
import { expect, test } from 'vitest'
import { group, model, unit, weapon } from '@/w40k/data/testing'
import type { Roster } from '../records'
import { army, sheet, stubFaction } from '../rules/testing'
import { readRoster } from '../savedLists'
import { crusadeCard, crusadeForce } from '../testing'
import { duplicateRosterTx } from '../transactions'
import {
  draftToSettlement,
  newSettleDraft,
  type SettleDraftUnit,
  setDraftUnit,
  unansweredUnitCount,
} from './battleSettlementDraft'
import { rollWeaponMods } from './cards'
import { forceSummary, logLine, logRp, unitRequisitionOffers } from './forceView'
import {
  forgetBattleSettlementDraft,
  keepBattleSettlementDraft,
  restoredSettleDraft,
} from './keptSettlementDrafts'
import {
  customMusterSize,
  musterArmy,
  musterProblem,
  musterTotal,
  separatedUnitsNote,
  startMuster,
} from './muster'
import type { CrusadeCard, CrusadeList, NewEntryTimeAndIds, UnitSettlement } from './records'
import { correctResultsTx, settleBattleTx } from './settle'
import { snapshotOf } from './snapshot'
import { buyRequisitionTx, patchCardTx, setRpTx, startCrusadeTx } from './transactions'
import { modifiableWeapons, unitCard, unitFacts } from './unitCard'

const priced = (points: number) => ({ pricing: [{ models: 1, points }] })
// The points are picked so that sums land on or near 1000, and several tests depend on the exact
// totals. A second "Titan" costs 700 instead of 600, "Mob" has two sizes and a choice of guns, and
// "Rider" has one axe with two profiles and an older name.
stubFaction('space-marines', {
  units: [
    sheet('Captain', ['Infantry', 'Character'], priced(85)),
    sheet('Titan', ['Vehicle', 'Walker', 'Titanic'], {
      ...priced(600),
      requisition: { from: 2, pricing: [{ models: 1, points: 700 }] },
    }),
    sheet('Engine', ['Vehicle', 'Walker', 'Titanic'], priced(255)),
    sheet('Squad', ['Infantry', 'Battleline'], priced(75)),
    sheet('Veterans', ['Infantry'], priced(105)),
    sheet('Truck', ['Vehicle', 'Dedicated Transport'], priced(55)),
    sheet('Hero', ['Infantry', 'Character', 'Epic Hero'], priced(100)),
    sheet('Heroes', ['Infantry'], {
      ...priced(95),
      modelKeywords: [{ keyword: 'Character', models: ['Ancient'] }],
    }),
    sheet('Own Hero', ['Character'], priced(85), 'This unit cannot be given Enhancements.'),
    sheet('Mob', [], {
      pricing: [5, 10].map((models) => ({ models, points: 10 * models })),
      composition: unit([model('Trooper', [group('Gun', ['Rifle', 'Flamer'])], { fill: true })]),
    }),
    sheet('Rider', ['Mounted'], {
      weapons: ['➤ Great axe - strike', '➤ Great axe - sweep', 'Horns'].map((name) => weapon(name, 'melee')),
      composition: unit([model('Rider', [], { fill: true })], {
        optionMigrations: [{ from: ['Axe'], to: 'Great axe' }],
      }),
    }),
  ],
  detachments: [{ name: 'Vanguard', enhancements: [{ name: 'Old Blade', points: 10 }] }],
})

/**
 * The counter runs on through the whole file, so no two new entries share an id, but the number in
 * an id depends on which tests ran before. Don't assert on it.
 */
let ids = 0
const clock: NewEntryTimeAndIds = { now: '2026-03-01T10:00:00.000Z', newId: () => `id${++ids}` }

/**
 * A unit can be a bare datasheet name, which then also serves as its uid, or an object with
 * further fields.
 */
type Units = Parameters<typeof army>[0]
/**
 * Numbers the uids from 0, as in "Titan0" and "Titan1", so that copies of one datasheet can be
 * told apart.
 */
const copies = (unitId: string, count: number) =>
  Array.from({ length: count }, (_, at) => ({ uid: `${unitId}${at}`, unitId, name: unitId }))

/**
 * The limit of 1000 is set here because the tests of supply and mustering count from it.
 */
const force = (units: Units, fields: Parameters<typeof crusadeForce>[0] = {}): CrusadeList => ({
  ...army(units, { pointsLimit: 1000 }),
  crusade: crusadeForce(fields),
})
/**
 * Joins the text of each entry with its RP change. The filter drops a missing RP part, so such an
 * entry has no space at its end.
 */
const logOf = ({ crusade }: Roster) =>
  crusade!.log.map((entry) => [logLine(entry), logRp(entry)].filter(Boolean).join(' '))

test('a tournament list can start a Crusade over the Supply Limit, and raise the limit while it can pay for that', () => {
  const list = army(['Titan', 'Engine', ...copies('Squad', 6), ...copies('Veterans', 2)], {
    tournament: true,
  })
  // 600 + 255 + 6 × 75 + 2 × 105 = 1515, which is 515 over the starting limit of 1000. The excess
  // is reported but doesn't stop the Crusade from starting.
  const begun = startCrusadeTx(list, clock) as CrusadeList
  expect(forceSummary(begun)).toMatchObject({ supplyUsed: 1515, supplyLimit: 1000, overSupply: 515 })
  // The `tournament` key has to be gone altogether, not just false, and each unit must have
  // received a card.
  expect([begun.crusade.rp, 'tournament' in begun, begun.units.every(({ crusade }) => crusade)]).toEqual([
    5,
    false,
    true,
  ])
  // With 1 RP the force can pay for exactly one raise, from 1000 to 1200. Setting the RP by hand
  // leaves no line in the log.
  const poor = setRpTx(force([]), 1)
  const bought = buyRequisitionTx(poor, 'supply', clock)
  expect([bought.crusade?.rp, bought.pointsLimit]).toEqual([0, 1200])
  expect(logOf(bought)).toEqual(['The Crusade begins.', 'Increase Supply Limit -1 RP'])
  // At 0 RP the purchase is refused, and the list comes back as the same object.
  expect(buyRequisitionTx(bought, 'supply', clock)).toBe(bought)
})

test('a muster starts with the units of the last army that are left, or else with whatever fits', () => {
  const list = force(['Captain', 'Titan', 'Engine', 'Squad', 'Truck'])
  const first = startMuster(list)
  // The units are tried in list order: 85 + 600 + 255 = 940, "Squad" would make it 1015 and is
  // skipped, and "Truck" still fits at 995. The filling doesn't stop at the first unit that is too
  // large.
  expect([first.uids, musterTotal(list, first.uids)]).toEqual([['Captain', 'Titan', 'Engine', 'Truck'], 995])
  // The order is that of the last army, not of the list. "gone" is dropped, and "Squad" isn't
  // added although there is room for it.
  const again = force(['Captain', 'Squad', 'Truck'], { mustered: ['Truck', 'gone', 'Captain'] })
  expect(startMuster(again).uids).toEqual(['Truck', 'Captain'])
  // When no unit of the last army is left, the muster falls back to filling up from the list.
  const renewed = force(['Captain', 'Squad'], { mustered: ['gone'] })
  expect(startMuster(renewed).uids).toEqual(['Captain', 'Squad'])
  expect([1502, 0, 30000].map((points) => customMusterSize(list, points).points)).toEqual([1500, 1000, 20000])
})

// Some rows break more than one rule, which pins the order of the checks: four "Veterans" also
// lack a character but get the character error, and the army over its size has no character
// either. The largest legal army is exactly 100 + 255 + 3 × 105 + 6 × 55 = 1000 points, and its
// six trucks show that Dedicated Transports may exceed three copies.
test.each<[string, Units, string | undefined]>([
  ['without a character', copies('Veterans', 4), 'A Crusade army needs at least one CHARACTER.'],
  ['with four squads', ['Captain', ...copies('Veterans', 4)], 'Veterans: at most 3 in one army.'],
  ['as large as it may be', ['Hero', 'Engine', ...copies('Veterans', 3), ...copies('Truck', 6)], undefined],
  ['with four Battleline squads', ['Captain', ...copies('Squad', 4)], undefined],
  ['with a Character among its models', ['Heroes', 'Squad'], undefined],
  ['under a vehicle that its detachment lets lead', [{ uid: 'Truck', warlord: true }], undefined],
  ['with a hero twice', copies('Hero', 2), 'Hero is an EPIC HERO: once per army.'],
  ['over its size', ['Titan', 'Engine', ...copies('Squad', 2)], 'Over the battle size by 5 points.'],
  ['with nobody', [], 'Pick the units for this battle.'],
])('mustering an army %s gives the right error, or none if the army is legal', (_, units, problem) => {
  // The detachment matters for the row with the "Truck" as Warlord, which has no character. The
  // other rows give the same result under it.
  const list = { ...force(units), detachmentNames: ['Headhunter Task Force'] }
  const uids = list.units.map(({ uid }) => uid)
  expect(musterProblem(list, { size: { name: '', points: 1000 }, uids })).toBe(problem)
})

test('a mustered army is priced without the rest of the force, and a character is detached from a bodyguard that stays behind', () => {
  const titans = force(copies('Titan', 2))
  // "Titan1" alone costs 600, although it is the second one in the force. Only when both are
  // mustered does the higher price apply: 600 + 700 = 1300.
  expect([musterTotal(titans, ['Titan1']), musterTotal(titans, ['Titan0', 'Titan1'])]).toEqual([600, 1300])

  // The bodyguard stays behind, so the Captain would keep a link to a unit that isn't in the army.
  const list = force(['Squad', { uid: 'Captain', attachedToUid: 'Squad', crusade: crusadeCard({ xp: 7 }) }])
  const size = { name: 'Incursion', points: 1000 }
  const mustered = musterArmy(list, { size, uids: ['Captain'] }, { id: 'army', now: clock.now })
  expect(mustered).toMatchObject({ crusadeArmyOf: 'list', locked: true, name: 'List · Incursion' })
  // The army points back to its force by id and carries the cards of its units, but has no Crusade
  // record of its own.
  expect(mustered.crusade).toBeUndefined()
  expect(mustered.units).toEqual([
    expect.objectContaining({ uid: 'Captain', crusade: crusadeCard({ xp: 7 }) }),
  ])
  // `objectContaining` above would accept a leftover link, so this checks that the key itself is
  // gone.
  expect(mustered.units[0]).not.toHaveProperty('attachedToUid')
})

test('a unit with the Mark of Shame is separated from its squad or leader when it is mustered', () => {
  const shamed = { name: 'Shamed', crusade: crusadeCard({ scars: ['Mark of Shame'] }) }
  const list = force([
    { uid: 'Squad', ...shamed },
    { uid: 'Captain', attachedToUid: 'Squad' },
    'Veterans',
    { uid: 'Hero', attachedToUid: 'Veterans' },
  ])
  const draft = startMuster(list)
  // The separation is only a note and doesn't make the army illegal. The pair of "Hero" and
  // "Veterans" isn't mentioned.
  expect([musterProblem(list, draft), separatedUnitsNote(list, draft)]).toEqual([
    undefined,
    'Captain cannot join Shamed: Mark of Shame',
  ])
  const { units } = musterArmy(list, draft, { id: 'army', now: clock.now })
  // In list order, the shamed squad and its Captain end up unattached, while the fourth unit,
  // "Hero", keeps its link.
  expect(units.map(({ attachedToUid }) => attachedToUid)).toEqual([
    undefined,
    undefined,
    undefined,
    'Veterans',
  ])
})

// ---- Battles ----

const outcome = (uid: string, more: Partial<UnitSettlement> = {}): UnitSettlement => ({
  uid,
  destroyed: false,
  kills: 0,
  marked: false,
  bonusXp: 0,
  ...more,
})

/**
 * Every battle settled here is a win, and the default id is the same each time. A test that
 * settles two battles on one force has to pass different ids, or the second one is ignored.
 */
const settle = (list: Roster, units: UnitSettlement[], battleId = 'b', bonusRp = 0) =>
  settleBattleTx(list, { battleId, result: 'win', units, bonusRp }, unitFacts(list), clock)

// A battle gives 1 XP and the mark 3. In the first row the tally goes from 1 to 3, which completes
// one set of three kills: 4 + 1 + 1 = 6 XP, enough for a new rank and its honour. In the next two
// rows 28 + 1 + 3 + 4 = 36, which the squad's limit cuts to 30, short of the next rank, while the
// Captain reaches it. For the Epic Hero even the tally of kills stays at 0.
test.each<[string, string, Partial<CrusadeCard>, Partial<UnitSettlement>, Partial<CrusadeCard>]>([
  [
    'the third kill counts',
    'Squad',
    { xp: 4, destroyed: 1 },
    { kills: 2 },
    { xp: 6, destroyed: 3, honoursDue: 1 },
  ],
  ['a squad stops at 30 XP', 'Squad', { xp: 28 }, { marked: true, bonusXp: 4 }, { xp: 30, honoursDue: 0 }],
  [
    'a character can go beyond 30 XP',
    'Captain',
    { xp: 28 },
    { marked: true, bonusXp: 4 },
    { xp: 36, honoursDue: 1 },
  ],
  ['an Epic Hero gains no XP', 'Hero', {}, { kills: 3, marked: true }, { xp: 0, destroyed: 0, battles: 1 }],
])('a battle changes the cards of its units: %s', (_, uid, card, result, after) => {
  const list = force([{ uid, crusade: { ...crusadeCard(), ...card } }])
  expect(settle(list, [outcome(uid, result)]).units[0]?.crusade).toMatchObject(after)
})

test('a failed test costs a unit with three scars an honour, and removes the unit if it has none', () => {
  const scars = ['Deep Scars', 'Fatigued', 'Crippling Damage']
  // The answer asks for a scar, but a unit that already has three can't take a fourth, so the cost
  // becomes an honour whatever was chosen.
  const failed = {
    destroyed: true,
    outOfAction: { roll: 1, choice: 'scar', scar: { name: 'Disgraced' } },
  } as const
  const list = force([
    { uid: 'Squad', crusade: crusadeCard({ scars, honours: [{ name: 'Last' }] }) },
    { uid: 'Veterans', crusade: crusadeCard({ scars }) },
  ])
  // The third result names a unit that isn't in the force. It has to be passed over without an
  // error or a line in the log.
  const after = settle(list, [outcome('Squad', failed), outcome('Veterans', failed), outcome('gone', failed)])
  expect(after.units.map(({ uid, crusade }) => [uid, crusade?.honours, crusade?.scars.length])).toEqual([
    ['Squad', [], 3],
  ])
  // `slice(1)` skips the entry for the start of the Crusade. The departure is logged before the
  // battle.
  expect(logOf(after).slice(1)).toEqual(['Veterans left the force for good', 'Battle won. +1 RP'])
})

test('a battle is settled only once, and never takes a force above 10 RP', () => {
  const list = force(['Squad'], { rp: 9 })
  // 9 + 1 for the battle + 3 as a bonus would be 13, so the total is cut to 10. The log shows the
  // 1 RP really gained.
  const once = settle(list, [outcome('Squad')], 'b', 3)
  expect([once.crusade, once.units[0]?.crusade]).toMatchObject([{ rp: 10, wins: 1 }, { xp: 1 }])
  expect(logOf(once).at(-1)).toBe('Battle won. +1 RP')
  // The battle has the same id as before, so nothing is added a second time.
  expect(settle(once, [outcome('Squad')])).toBe(once)
})

test('units that fought in a copy of a mustered army gain experience in the force', () => {
  const list = force(['Captain'])
  const draft = { size: { name: '', points: 1000 }, uids: ['Captain'] }
  const army = musterArmy(list, draft, { id: 'army', now: clock.now })
  // The copy is given a source of new ids, yet its units have to keep the uids of the force,
  // because settling finds units by uid. With new ones the Captain would stay at 0 XP.
  const copy = duplicateRosterTx(army, { id: 'copy', name: 'Copy' }, clock.newId)
  const settled = settle(
    list,
    copy.units.map(({ uid }) => outcome(uid)),
  )
  expect(settled.units[0]?.crusade?.xp).toBe(1)
})

test('a destroyed unit counts as unanswered until its roll is entered and, if it failed, the cost is chosen', () => {
  const list = force([
    { uid: 'Squad', crusade: crusadeCard({ scars: ['Battle-weary'] }) },
    'Captain',
    { uid: 'Hero' },
  ])
  const fielded = ['Squad', 'Captain', 'Hero', 'gone'].map((uid) => ({
    uid,
    name: uid,
    destroyed: uid !== 'Captain',
  }))
  // The names must match the constants of the draft to the letter, since blessings are looked up
  // by exact comparison.
  const blessings = ["What Doesn't Kill You...", 'Mass Devouring']
  let draft = newSettleDraft(
    { force: list, fielded },
    { id: 'b', result: 'loss', crusadeGame: { blessings } },
  )
  // Replaces the shared draft and returns the new count, so the calls build on each other and
  // their order matters.
  const change = (uid: string, fields: Partial<SettleDraftUnit>) => {
    draft = setDraftUnit(draft, list, uid, fields)
    return unansweredUnitCount(draft)
  }
  // Only "Squad" needs an Out of Action roll: "Hero" is an Epic Hero, and "gone" has left the force since the battle.
  expect([unansweredUnitCount(draft), change('Squad', { roll: 2 })]).toEqual([1, 1])
  // Battle-weary takes 1 off the roll, and 2 - 1 = 1 is below the 2 needed. The test has failed,
  // so the unit stays unanswered until a cost is chosen.
  expect(draft.units[0]).toMatchObject({ failed: true, honours: [] })
  // Choosing a scar isn't enough until it has a name, and the name must be one that the unit
  // doesn't hold yet.
  expect([change('Squad', { choice: 'scar' }), change('Squad', { scar: 'Fatigued' })]).toEqual([1, 0])
  change('Squad', { marked: true })
  change('Captain', { marked: true })
  // Only one unit can be marked, so marking the Captain has unmarked the Squad.
  expect(draft.units.map(({ marked }) => marked)).toEqual([false, true, false, false])
  const { units, bonusRp } = draftToSettlement({ ...draft, devouring: 'all' })
  // Destroying the whole enemy gives 3 RP. The blessing for survivors gives 1 XP to the Captain
  // alone, because the other three were destroyed.
  expect([bonusRp, units.map(({ bonusXp }) => bonusXp)]).toEqual([3, [0, 1, 0, 0]])
  expect(units[0]?.outOfAction).toMatchObject({ roll: 2, choice: 'scar', scar: { name: 'Fatigued' } })
  // A unit that survived needs no roll, so correcting `destroyed` also clears the roll, the
  // failure and the chosen cost.
  expect(change('Squad', { destroyed: false })).toBe(0)
  expect(draft.units[0]).toMatchObject({ failed: false, roll: undefined, scar: undefined })
})

test('half-entered results of a Crusade battle are restored, except a scar that the unit has since taken or an honour that it has since lost', () => {
  const before = force([{ uid: 'Squad', crusade: crusadeCard() }, 'Captain'])
  const fielded = before.units.map(({ uid, name }) => ({ uid, name, destroyed: uid === 'Squad' }))
  const fought = { id: 'b', result: 'win' } as const
  // Starts a fresh draft from the list and the battle's record, then lays the kept entries over
  // it. Each call reads whatever was kept last.
  const draftFor = (list: CrusadeList) =>
    restoredSettleDraft(newSettleDraft({ force: list, fielded }, fought), list)
  const entered = setDraftUnit(draftFor(before), before, 'Captain', { kills: 2, marked: true })
  // There is no `failed` here: `setDraftUnit` works it out from the roll, and 1 is below 2.
  const failed = { roll: 1, choice: 'scar', scar: 'Fatigued' } as const
  keepBattleSettlementDraft(setDraftUnit(entered, before, 'Squad', failed))
  const again = draftFor(before)
  expect([again.units, unansweredUnitCount(again)]).toMatchObject([
    [
      { failed: true, ...failed },
      { kills: 2, marked: true },
    ],
    0,
  ])

  // The player resumed the battle, and it ended with the Captain destroyed instead of the Squad.
  const others = fielded.map((unit) => ({ ...unit, destroyed: !unit.destroyed }))
  // The record now decides who was destroyed: the Squad loses its roll, while the 2 kills entered
  // for the Captain remain.
  const corrected = restoredSettleDraft(newSettleDraft({ force: before, fielded: others }, fought), before)
  expect(corrected.units).toMatchObject([
    { destroyed: false, roll: undefined },
    { destroyed: true, kills: 2 },
  ])

  const scarred = force([{ uid: 'Squad', crusade: crusadeCard({ scars: ['Fatigued'] }) }, 'Captain'])
  // The kept answer takes "Fatigued", which the unit has by now, so the question is open again.
  expect(unansweredUnitCount(draftFor(scarred))).toBe(1)
  // The player had chosen to give up an honour that the unit has since lost, and has to choose again.
  keepBattleSettlementDraft(
    setDraftUnit(entered, before, 'Squad', { roll: 1, choice: 'blow', honourId: 'gone' }),
  )
  expect(unansweredUnitCount(draftFor(before))).toBe(1)
  // Removes the kept draft of this battle. The next draft starts empty, and nothing is left over
  // for other tests that use the id "b".
  forgetBattleSettlementDraft('b')
  expect(draftFor(before).units[1]).toMatchObject({ kills: 0, marked: false })
})

// ---- Cards ----

test('the honours, relics and requisitions open to a unit depend on its datasheet and its card', () => {
  const relic = { kind: 'relic', tier: 'artificer', name: 'Artificer Weapon' } as const
  // The positions count: `offers` below picks units by their index in this list.
  const list = force([
    { uid: 'Engine' },
    { uid: 'Captain', crusade: crusadeCard({ xp: 31, honours: [relic] }) },
    { uid: 'Squad', crusade: crusadeCard({ xp: 30 }) },
    { uid: 'Own Hero', crusade: crusadeCard({ honoursDue: 1 }) },
    { uid: 'Rider' },
    { uid: 'Mob' },
  ])
  const [engine, captain, squad] = list.units.map((unit) => unitCard(list, unit))
  // No trait table fits "Engine": being a walker rules out the vehicle table, and it has none of
  // the other keywords. Its honours count 2 points because it is Titanic.
  expect([engine?.tables.some(({ fits }) => fits), engine?.honourPoints]).toEqual([false, 2])
  // At 31 XP the first two tiers are open to the Captain, and the third needs a higher rank.
  expect(captain?.relicTiers.map(({ barred }) => barred)).toEqual([
    undefined,
    undefined,
    'Needs the Legendary rank.',
  ])
  // The next rank begins above the 30 XP at which a squad stops, so there is no number of XP that
  // would reach it.
  expect([squad?.rank, squad?.xpToNext]).toEqual(['battle-hardened', undefined])
  // The reasons come in a fixed order of requisitions: 0 is the Enhancement, 1 lifts the limit of
  // 30 XP, 2 is new wargear and 4 is more models. An undefined reason means that the unit can take
  // it. A new requisition put in between would shift these indexes.
  const offers = (at: number) => unitRequisitionOffers(list, list.units[at]!).map(({ blocked }) => blocked)
  expect(offers(2).slice(0, 2)).toEqual(['Only a CHARACTER can take an Enhancement.', undefined])
  expect(offers(1).slice(0, 2)).toEqual([undefined, 'A CHARACTER already climbs past Battle-hardened.'])
  // "Own Hero" is a CHARACTER, but a sentence on its datasheet forbids Enhancements.
  expect(offers(3)[0]).toBe('This unit cannot take an Enhancement.')
  // What keeps each unit from buying new wargear or more models. The wargear options of "Engine" are unknown.
  expect([offers(0), offers(4), offers(5)].map((reasons) => [reasons[2], reasons[4]])).toEqual([
    [undefined, 'The unit is at its largest size.'],
    ['The unit has no other wargear.', 'The unit is at its largest size.'],
    [undefined, undefined],
  ])
})

test('correcting the result of a settled battle corrects the tally', () => {
  // The force starts with one loss, so the correction has to move one battle from wins to losses:
  // 1 win and 1 loss become 0 and 2, with the number of battles unchanged.
  const won = settle(force([{ uid: 'Squad' }], { losses: 1 }), [outcome('Squad')])
  const lost = correctResultsTx(won, () => 'loss')
  expect(lost.crusade).toMatchObject({
    battles: 1,
    wins: 0,
    losses: 2,
    log: [{ kind: 'start' }, { result: 'loss' }],
  })
  // The logged result is already a loss, so nothing is moved twice.
  expect(correctResultsTx(lost, () => 'loss')).toBe(lost)
  // The battle was deleted from the log.
  expect(correctResultsTx(lost, () => undefined)).toBe(lost)
})

test('numbers entered on a Crusade card become whole and never negative, and a weapon never gets the same modification twice', () => {
  const numbers = { xp: 12.7, battles: -4, survived: Number.NaN }
  const patched = patchCardTx(
    force([{ uid: 'Squad', crusade: crusadeCard({ survived: 2 }) }]),
    'Squad',
    numbers,
    '',
  )
  // 12.7 is cut to 12 and -4 is raised to 0, while a value that isn't a number leaves the old 2 in
  // place.
  expect(patched.units[0]?.crusade).toMatchObject({ xp: 12, battles: 0, survived: 2 })
  // This source of chance rolls a 6 every time. After 20 re-rolls the next number is taken
  // instead, and 6 wraps round to 1: (6 % 6) + 1.
  expect(rollWeaponMods(() => 0.99)).toEqual([6, 1])
})

test('a damaged Crusade is repaired when its list is read, and an undamaged one stays as it is', () => {
  const sound = settle(force([{ uid: 'Squad', crusade: crusadeCard({ honours: [{}] }) }]), [outcome('Squad')])
  // `toBe` asks for the same object, so a sound Crusade isn't even copied when it is read.
  expect(readRoster(sound)?.crusade).toBe(sound.crusade)
  expect(readRoster(sound)?.units[0]?.crusade).toBe(sound.units[0]?.crusade)
  // The honours aren't a list and become empty. The scar has one bad field, and it is kept with
  // its id and name.
  const unit = { ...sound.units[0], crusade: { honours: 'x', scars: [{ id: 's', name: 'Own', effect: 7 }] } }
  const mended = readRoster({ ...sound, crusade: { log: 5 }, units: [unit] }) as CrusadeList
  // Settling shows that the restored record can be used. Its RP start from 0, not from the usual
  // 5, so the win makes 1, and the log holds only this battle because the unreadable one was
  // dropped.
  const after = settle(mended, [outcome('Squad')])
  expect(after.crusade).toMatchObject({ rp: 1, battles: 1, log: [{ kind: 'battle' }] })
  expect(after.units[0]?.crusade).toMatchObject({ xp: 1, honours: [], scars: [{ id: 's', name: 'Own' }] })
  // The snapshot is of the list before this last battle, and it can be taken although the card had
  // been damaged.
  expect(snapshotOf(mended)?.units).toMatchObject([{ rank: 'battle-ready', honours: 0, scars: 1 }])
})

test('a modified weapon isn’t offered again, not even under another profile or a new name', () => {
  // The honour names the weapon "Axe", which the datasheet now calls "Great axe" and lists as two
  // profiles. Both have to count as modified, so only "Horns" is left.
  const honours = [{ kind: 'weapon-mod' as const, weapon: 'Axe', mods: ['Brutal'] }]
  const list = force([{ unitId: 'Rider', crusade: crusadeCard({ honours }) }])
  const offered = modifiableWeapons(list, list.units[0]!).filter(({ modified }) => !modified)
  expect(offered.map(({ name }) => name)).toEqual(['Horns'])
})
