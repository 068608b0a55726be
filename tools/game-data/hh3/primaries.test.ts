/*
 * Tries out detachments on the served game data, from choosing one to the slots, candidates,
 * advantages, rules and issues that follow from it. Most tests start from an empty force, swap its
 * primary detachment with `under`, fill slots by unit name with `withUnits`, and then question the
 * result. Each step gives a new force, and the earlier ones stay usable for comparison. A key such
 * as "primary/Command#0" names the detachment, the role and the number of the slot.
 */
import { expect, test } from 'vitest'
import { primeAdvantageChoices } from '@/hh3/lists/advantages'
import {
  addDetachment,
  detachmentChoices,
  primaryDetachmentDefs,
  swapPrimaryDetachment,
} from '@/hh3/lists/detachments'
import type { HH3Roster } from '@/hh3/lists/records'
import { rosterTotals } from '@/hh3/lists/rosterTotals'
import { effectiveRules } from '@/hh3/lists/rulesInEffect'
import { clearSlot, duplicateFill, slotCandidates } from '@/hh3/lists/slotFilling'
import { detSlots } from '@/hh3/lists/slots'
import { detachmentIn, slotFillOf, withUnits } from '@/hh3/testing/forces'
import { LEGION_PRIMARY_DETACHMENTS } from './primaries.ts'
import { data, emptyForceOf, groupKeyOffering, unit, withChangedSlotFill } from './testing/served.ts'

// Primary detachments that a Legion may choose in place of the usual one.

const under = (defId: string, legion = 'ultramarines') =>
  swapPrimaryDetachment(data, emptyForceOf(legion), defId)

/**
 * Slots depend on the units in the force as well as on the detachment, so tests call this before
 * and after they add units.
 */
const slotsOf = (force: HH3Roster, role: string) =>
  detSlots(data, force, detachmentIn(force, 'primary')).filter((slot) => slot.role === role)

/**
 * Takes the slot key without "primary/", unlike `withUnits`, which wants the detachment in front.
 */
const namesFor = (force: HH3Roster, slotKey: string) =>
  slotCandidates(data, force, 'primary', slotKey).map(({ unit: { name } }) => name)

/**
 * Collects what `primeAdvantageChoices` and `effectiveRules` need to know about one unit. The slot
 * must be filled already. Its fill holds only the unit's id, so the unit itself is looked up in
 * all factions.
 */
const seatOf = (force: HH3Roster, slotKey: string) => {
  const fill = slotFillOf(force, 'primary', slotKey)
  const found = data.factions.flatMap(({ units }) => units).find(({ id }) => id === fill.unitId)!
  return { data, force, detachment: detachmentIn(force, 'primary'), fill, unit: found }
}

test('only Legions, warbands and survivors can choose their primary detachment', () => {
  const choices = (legion: string) => primaryDetachmentDefs(data, emptyForceOf(legion)).length
  expect(['world-eaters', 'blackshields', 'shattered-legions'].map(choices)).toEqual([6, 6, 6])
  // A count of 1 means that there is nothing to swap to.
  expect(['mechanicum', 'solar-auxilia', 'questoris-familia', 'knights-errant'].map(choices)).toEqual([
    1, 1, 1, 1,
  ])
})

test('all units that a primary detachment bans exist in the army lists', () => {
  // Bans are plain names, so a misspelt one matches no unit. Such names stay in the filtered list
  // and appear in the failure message.
  const closed = LEGION_PRIMARY_DETACHMENTS.flatMap(({ terms }) => terms?.never ?? [])
  expect(closed.filter((name) => !unit(name))).toEqual([])
})

test('Pride of the Legion: its units add slots for heavy transports, and few other detachments are allowed', () => {
  // Starts with two units under the usual detachment, so that the swap has one fill to keep and
  // one to drop.
  const mustered = withUnits(
    emptyForceOf('ultramarines'),
    {
      'primary/Command#0': 'Centurion',
      'primary/Troops#0': 'Tactical Squad',
    },
    data,
  )
  const proud = swapPrimaryDetachment(data, mustered, 'pride-of-the-legion')
  // The Tactical Squad no longer has a slot.
  expect(detachmentIn(proud, 'primary').fills.map(({ slotKey }) => slotKey)).toEqual(['Command#0'])
  // The Centurion doesn't meet this condition. The issue is gone once the Praetor and the veterans
  // have joined.
  expect(rosterTotals(data, proud).issues).toEqual([
    'Pride of the Legion needs Master of the Legion in the army',
  ])
  const led = withUnits(
    proud,
    { 'primary/High Command#0': 'Praetor', 'primary/Elites+#0': 'Veteran Assault Squad' },
    data,
  )
  expect(rosterTotals(data, led).issues).toEqual([])
  expect([proud, led].map((force) => slotsOf(force, 'Heavy Transport').length)).toEqual([0, 1])

  expect(detachmentChoices(data, led).map(({ def }) => def.name)).toEqual([
    'Heavy Support',
    'Shock Assault',
    'Officer Cadre',
    'Lord of War Detachment',
  ])
  // Added by hand, because the choices above don't offer it. A force that contains it anyway must
  // be reported.
  const detachments = [...led.detachments, { key: 'fist', defId: 'armoured-fist', fills: [] }]
  expect(rosterTotals(data, { ...led, detachments }).issues).toEqual([
    'Armoured Fist is barred by Pride of the Legion',
  ])

  const squad = seatOf(led, 'Elites+#0')
  // `blocked` is undefined for an advantage that can be taken, and otherwise holds the reason as
  // text.
  const advantages = Object.fromEntries(
    primeAdvantageChoices(squad).map(({ advantage, blocked }) => [advantage.name, blocked]),
  )
  expect(advantages).toMatchObject({
    'Combat Veterans': undefined,
    'Logistical Benefit': 'never under Pride of the Legion',
  })
  const rules = effectiveRules(squad).map(({ name }) => name)
  expect(rules).toEqual(expect.arrayContaining(['Pride of the Legion', 'Vanguard or Line (1)']))
})

test('Pride of the Legion only allows Lords of War that can carry troops, including the Ordinatus Aktaeus', () => {
  // The new detachment's key is its id with a number, hence "lord-of-war-1" below.
  const force = addDetachment(data, under('pride-of-the-legion'), 'lord-of-war')
  const lords = slotCandidates(data, force, 'lord-of-war-1', 'Lord of War#0').map(
    ({ unit: { name } }) => name,
  )
  expect(lords).toEqual(expect.arrayContaining(['Thunderhawk Transporter', 'Mechanicum Ordinatus Aktaeus']))
  // One Ordinatus is allowed and another isn't, so the ban doesn't cover them all.
  expect(lords).not.toContain('Mechanicum Ordinatus Ulator')
})

test('Fury of the Ancients: only smiths can be officers, and Dreadnoughts can be Ancients of War', () => {
  const fury = under('fury-of-the-ancients')
  expect(namesFor(fury, 'Command#0')).toContain('Forge Lord')
  expect(namesFor(fury, 'Command#0')).not.toContain('Centurion')
  const engines = withUnits(fury, { 'primary/War-engine+#0': 'Contemptor Dreadnought' }, data)
  // Blocked advantages are listed too, so they have to be removed before the names are compared.
  const open = primeAdvantageChoices(seatOf(engines, 'War-engine+#0')).filter(({ blocked }) => !blocked)
  expect(open.map(({ advantage }) => advantage.name)).toEqual(
    expect.arrayContaining(['Ancient of War', 'Logistical Benefit']),
  )
})

test('Sky-Hunter Phalanx: White Scars field their Golden Keshig as Retinue', () => {
  // Slot and detachment are the same in both calls, so only the Legion can make the difference.
  const retinue = (legion: string) => namesFor(under('sky-hunter-phalanx', legion), 'Retinue#0')
  expect(retinue('white-scars')).toContain('Golden Keshig')
  expect(retinue('ultramarines')).not.toContain('Golden Keshig')
})

test('Armoured Spearhead: a tank in a Command slot must take a Decurion', () => {
  const spearhead = under('armoured-spearhead')
  expect(namesFor(spearhead, 'Command#0')).toEqual(expect.arrayContaining(['Forge Lord', 'Predator']))
  expect(namesFor(spearhead, 'Command#0')).not.toContain('Centurion')
  // Compares the whole list: nothing but a Techmarine fits here.
  expect(namesFor(spearhead, 'Support#0')).toEqual(['Techmarine'])
  const led = withUnits(spearhead, { 'primary/Command#0': 'Sicaran' }, data)
  const issue =
    'Sicaran: the unit must take Decurion Locus or Decurion Defensor or Decurion Sagittar or Decurion Lanius'
  expect(rosterTotals(data, led).issues).toContain(issue)
  // Finds the group by an option that it offers, so the test doesn't depend on how group keys are
  // formed.
  const key = groupKeyOffering(unit('Sicaran'), 'Sicaran', 'Decurion Locus')
  const config = { choices: { [key]: { 'Decurion Locus': 1 } } }
  const { issues } = rosterTotals(data, withChangedSlotFill(led, 'primary', 'Command#0', { config }))
  expect(issues).not.toContain(issue)
  // `led` is the force without the Decurion, so the rule doesn't depend on that choice.
  expect(effectiveRules(seatOf(led, 'Command#0')).map(({ name }) => name)).toContain('Squadron Tactics')
  // A copied tank only goes into Armour slots. These can be in another detachment.
  const tank = withUnits(spearhead, { 'primary/Armour#0': 'Sicaran' }, data)
  expect(duplicateFill(data, tank, 'primary', 'Armour#0')).toMatchObject({ slotKey: 'Armour#1' })
  // Ten tanks, in Armour#0 to Armour#9, leave no room for a copy until the second detachment is
  // added below.
  const column = Array.from({ length: 10 }, (_, n) => [`primary/Armour#${n}`, 'Sicaran'])
  const full = withUnits(spearhead, Object.fromEntries(column), data)
  expect(duplicateFill(data, full, 'primary', 'Armour#0').error).toMatch(/^No free Armour slot/)
  const detachments = [...full.detachments, { key: 'tanks', defId: 'armoured-support', fills: [] }]
  expect(duplicateFill(data, { ...full, detachments }, 'primary', 'Armour#0')).toMatchObject({
    detKey: 'tanks',
  })
})

test('Orbital Drop Assault: each unit on foot adds a transport slot, and First Strike can be taken once', () => {
  const drop = withUnits(
    under('orbital-drop-assault'),
    { 'primary/Command#0': 'Centurion', 'primary/Troops#0': 'Tactical Squad' },
    data,
  )
  expect(slotsOf(drop, 'Transport')).toHaveLength(2)
  expect(namesFor(drop, 'Transport#1')).toEqual(expect.arrayContaining(['Drop Pod', 'Dreadclaw Drop Pod']))
  expect(namesFor(drop, 'Transport#1')).not.toContain('Rhino')
  // The pod goes into the second transport slot and leaves Transport#0 empty, so that a change of
  // numbers would show.
  const full = withUnits(drop, { 'primary/Transport#1': 'Drop Pod', 'primary/Command+#0': 'Centurion' }, data)
  // The pod keeps its slot even if the units that added it are removed.
  const fewer = clearSlot(clearSlot(full, 'primary', 'Command#0'), 'primary', 'Command+#0')
  // The Tactical Squad is still there and accounts for one slot. That is the pod's, under its old
  // key, and not a new Transport#0.
  expect(slotsOf(fewer, 'Transport').map(({ slotKey }) => slotKey)).toEqual(['Transport#1'])
  const struck = addDetachment(data, full, 'first-strike')
  // A detachment that can't be taken again stays in the list with its reason.
  expect(detachmentChoices(data, struck).find(({ def }) => def.id === 'first-strike')?.blocked).toBe(
    'already taken',
  )
  expect(rosterTotals(data, struck).issues).toEqual([])
})

test('the automata of a Cohorts Vagus detachment must all have the same prime advantage, one of those that the detachment allows', () => {
  const force = addDetachment(data, emptyForceOf('solar-auxilia'), 'cohorts-vagus')
  expect(detachmentChoices(data, force).find(({ def }) => def.id === 'cohorts-vagus')?.blocked).toBe(
    'already taken',
  )
  const places = detSlots(data, force, detachmentIn(force, 'cohorts-vagus-1')).map(
    ({ slotKey }) => `cohorts-vagus-1/${slotKey}`,
  )
  // These slot keys contain the name of the automata, so the test can find them without knowing
  // their numbers.
  const thanatar = places.find((place) => place.includes('Thanatar'))!
  const vorax = places.find((place) => place.includes('Vorax'))!
  const strays = withUnits(
    force,
    { [thanatar]: 'Thanatar Siege Maniple', [vorax]: 'Vorax Attack Maniple' },
    data,
  )
  // Hands out advantages by position: the first name goes to the Thanatar, the second to the
  // Vorax. Undefined leaves a unit without one.
  const named = (names: (string | undefined)[]) =>
    strays.detachments.map((detachment) => ({
      ...detachment,
      fills: detachment.fills.map((fill, at) => ({ ...fill, advantage: names[at] })),
    }))
  const issuesWith = (...names: (string | undefined)[]) =>
    rosterTotals(data, { ...strays, detachments: named(names) }).issues
  expect(issuesWith('Malign Influence', 'Malign Influence')).toEqual([])
  expect(issuesWith(undefined, 'Malign Influence')).toEqual([
    'Thanatar Siege Maniple: Cohorts Vagus Detachment asks for Prime Advantage',
  ])
  // Only the first issue is compared, since the Vorax has the same forbidden advantage.
  expect(issuesWith('Combat Veterans', 'Combat Veterans')[0]).toBe(
    'Thanatar Siege Maniple: Combat Veterans is never under Cohorts Vagus Detachment',
  )
  expect(issuesWith('Battlefield Orphans', 'Malign Influence')).toHaveLength(2)
})
