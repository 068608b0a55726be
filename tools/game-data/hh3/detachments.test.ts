import { expect, test } from 'vitest'
import { allowance } from '@/hh3/lists/credits'
import { addDetachment, availableDetachments } from '@/hh3/lists/detachments'
import { setDetSubFaction } from '@/hh3/lists/muster'
import type { HH3Roster } from '@/hh3/lists/records'
import { rosterTotals } from '@/hh3/lists/rosterTotals'
import { alliedLists, slotCandidates } from '@/hh3/lists/slotFilling'
import { slotRestrictionAllows } from '@/hh3/lists/slots'
import { testForce, withUnits } from '@/hh3/testing/forces'
import {
  data,
  emptyForceOf,
  forceWith,
  ultramarinesWithAllies,
  unit,
  units,
  withChangedSlotFill,
} from './testing/served.ts'

// Detachments: what unlocks them, how many a force can have, and which units they take.

test('a slot restricted to Myrmidax units takes both kinds of Myrmidons, and no other unit', () => {
  const host = data.forceSystem?.detachments.find(({ id }) => id === 'the-host-of-destruction')
  const [slot] = host?.slots ?? []
  const elites = units.filter(({ roles }) => roles.includes('Elites'))
  const taken = elites.filter((each) => slotRestrictionAllows(each, slot?.restriction))
  expect(taken.map(({ name }) => name)).toEqual(['Myrmidon Secutor Host', 'Myrmidon Destructor Host'])
})

/** How many detachments with this name can be added one after another, to a force or to its allied contingent. */
function addable(force: HH3Roster, name: string, forAlly?: string): number {
  const def = availableDetachments(data, force, { forAlly }).find((each) => each.name === name)
  return def ? 1 + addable(addDetachment(data, force, def.id, { linkedTo: forAlly }), name, forAlly) : 0
}

test('an Archmagos only unlocks the detachment of his own trait', () => {
  const bare = testForce({ legion: 'mechanicum' }, data)
  const led = withUnits(bare, { 'primary/High Command#0': 'Archmagos' }, data)
  expect(addable(led, 'Crux of Judgement')).toBe(0)
  const malagra = withChangedSlotFill(led, 'primary', 'High Command#0', {
    config: { choices: { 'Archmagos#0': { Malagra: 1 } } },
  })
  expect(['Crux of Judgement', 'The Heart of Power'].map((name) => addable(malagra, name))).toEqual([1, 0])
  const crux = withUnits(
    addDetachment(data, malagra, 'crux-of-judgement'),
    { 'crux-of-judgement-1/Command - Arcuitor Magisterium Only#0': 'Arcuitor Magisterium' },
    data,
  )
  expect(allowance(data, crux).rawAux).toBe(0)
})

test('under a doctrine, a Command Section unlocks two Tercios for the price of one', () => {
  const force = (subFaction: string) =>
    withUnits(
      testForce({ legion: 'solar-auxilia', subFaction }, data),
      { 'primary/Command#0': 'Veletaris Command Section' },
      data,
    )
  expect(addable(force('Siege Pattern Cohort'), 'Veletaris Tercio')).toBe(1)
  const solar = force('Solar Pattern Cohort')
  expect(addable(solar, 'Veletaris Tercio')).toBe(2)
  const both = ['', ''].reduce((each) => addDetachment(data, each, 'veletaris-tercio'), solar)
  expect(allowance(data, both).rawAux).toBe(0)
  expect(addable(force('Iron Pattern Cohort'), 'Iron Tercio')).toBe(1)
})

test('the detachments of a Legion are for its own army, not for one that it is allied to', () => {
  const offered = (force: HH3Roster, forAlly?: string) =>
    availableDetachments(data, force, { forAlly }).map(({ name }) => name)
  const own = withUnits(emptyForceOf('dark-angels'), { 'primary/Command#0': 'Centurion' }, data)
  expect(offered(own)).toEqual(expect.arrayContaining(['Armoured Fist', 'Ravenwing Lance']))
  const theirs = offered(ultramarinesWithAllies('dark-angels', 'Centurion'), 'allied-1')
  expect(theirs).toContain('Armoured Fist')
  expect(theirs).not.toContain('Ravenwing Lance')
})

test('the doctrine of an allied cohort also unlocks its Tercios', () => {
  const allies = ultramarinesWithAllies('solar-auxilia', 'Line Command Section')
  const tercios = (doctrine: string, name: string) =>
    addable(setDetSubFaction(allies, 'allied-1', doctrine), name, 'allied-1')
  expect(tercios('Iron Pattern Cohort', 'Iron Tercio')).toBe(1)
  expect(tercios('Ultima Pattern Cohort', 'Iron Tercio')).toBe(0)
  expect(tercios('Ultima Pattern Cohort', 'Infantry Tercio')).toBe(2)
})

test('a household can have an Armiger Talon for its paradigm, and another for each Scion Aspirant', () => {
  const knights = withUnits(
    { ...emptyForceOf('questoris-familia'), subFaction: 'Questoris Mendicant' },
    { 'primary/Lord of War+#0': 'Knight Questoris' },
    data,
  )
  expect(addable(knights, 'Armiger Talon')).toBe(1)
  const scion = withChangedSlotFill(knights, 'primary', 'Lord of War+#0', { advantage: 'Scion Aspirant' })
  expect(addable(scion, 'Armiger Talon')).toBe(2)
  const lords = withUnits(
    addDetachment(data, knights, 'knight-lord-of-war'),
    { 'knight-lord-of-war-1/Lord of War#0': 'Knight Questoris' },
    data,
  )
  const ranked = withChangedSlotFill(lords, 'knight-lord-of-war-1', 'Lord of War#0', {
    advantage: 'Preceptor',
  })
  const twice = withChangedSlotFill(ranked, 'primary', 'Lord of War+#0', { advantage: 'Preceptor' })
  const ofRanks = (force: HH3Roster) =>
    rosterTotals(data, force).issues.filter((issue) => issue.includes('Preceptor'))
  expect(ofRanks(ranked)).toEqual([])
  expect(new Set(ofRanks(twice))).toEqual(
    new Set(['Knight Questoris: Preceptor is already taken in this army']),
  )
})

test.each([
  ['word-bearers', 'Daemonic Manifestation', 'Erebus', 'Herald', 2],
  ['imperialis-militia', 'Militia Daemonic Manifestation', 'Force Commander', 'Rogue Psyker', 2],
  ['imperialis-militia', 'Militia Daemonic Manifestation', 'Force Commander', 'Discipline Master Cadre', 0],
])(
  'an army of the %s can add %s with %s and %s this many times: %i',
  (legion, name, leader, officer, times) => {
    const led = { 'primary/High Command#0': leader, 'primary/Command#0': officer }
    expect(addable(forceWith({ legion, allegiance: 'traitor' }, [], led), name)).toBe(times)
  },
)

test.each([
  ['The Hammer of Olympia', 'iron-warriors', 'Warsmith', 'High Command#0'],
  ['Planetfall Speartip', 'dark-angels', 'Master of Descent', 'Command#0'],
])('%s is unlocked by the %s’ %s in the primary detachment, not in an Officer Cadre', (...row) => {
  const [name, legion, opener, slotKey] = row
  const { id } = data.forceSystem!.detachments.find((def) => def.name === name)!
  const issuesWith = (place: string) =>
    rosterTotals(data, forceWith({ legion }, ['officer-cadre', id], { [place]: opener })).issues
  const locked = `${name} is no longer unlocked by anything in the force`
  expect(issuesWith(`primary/${slotKey}`)).not.toContain(locked)
  expect(issuesWith('officer-cadre/Command+#0')).toContain(locked)
})

test('an Artillery Division can’t have a Medicae, and a saved force with one is reported', () => {
  const stored = forceWith({ legion: 'imperialis-militia' }, ['artillery-division'], {
    'primary/High Command#0': 'Force Commander',
    'artillery-division/Support#0': 'Rapier Troop',
  })
  const medicae = withChangedSlotFill(stored, 'artillery-division', 'Support#0', {
    unitId: unit('Militia Medicae').id,
  })
  expect(rosterTotals(data, stored).issues).toEqual([])
  expect(rosterTotals(data, medicae).issues).toEqual([
    expect.stringMatching('Militia Medicae does not satisfy Fire Support Troop or'),
  ])
})

test('a unit for which only one detachment has a slot is offered there and nowhere else', () => {
  const force = forceWith({ legion: 'solar-auxilia' }, ['iron-tercio'], {})
  const offered = (detKey: string, slotKey: string) =>
    slotCandidates(data, force, detKey, slotKey).map((each) => each.unit.name)
  expect(offered('primary', 'Troops#0')).toEqual(['Lasrifle Section'])
  expect(offered('iron-tercio', 'Troops - Tech-Priest unit only#0')).toContain('Tech-Priest')
})

test('an army list can only provide allies if one of its units fits into the allied detachment', () => {
  const allied = data.forceSystem!.detachments.find(({ kind }) => kind === 'allied')!
  const lists = alliedLists(data, emptyForceOf('ultramarines'), allied).map(({ id }) => id)
  expect(lists).toContain('solar-auxilia')
  expect(lists).not.toContain('divisio-assassinorum')
})

test("Skitarii who serve the Mechanicum don't count towards the points of allies", () => {
  const served = (legion: string) =>
    withUnits(
      addDetachment(data, emptyForceOf(legion), 'allied', { legion: 'skitarii-conclaves' }),
      { 'allied-1/Command#0': 'Skitarii Battle-Pilgrym Marshal' },
      data,
    )
  expect(
    ['mechanicum', 'ultramarines'].map((legion) => rosterTotals(data, served(legion)).alliedPool),
  ).toEqual([0, 100])
})
