/*
 * Runs small test forces through adding, swapping and removing detachments and checks the credits,
 * slots, army lists and error messages that result. A test usually builds a force with testForce,
 * seats units with withUnits, passes the roster through addDetachment, clearSlot or a swap
 * function, and then queries the roster it gets back. Those functions return a roster instead of
 * changing the one passed in, so a test can branch several scenarios from one force. Detachment
 * and unit names, prices and slot keys come from TEST_PACK, so changing that pack can change the
 * expected values here.
 */
import { expect, test } from 'vitest'
import { detachmentIn, slotFillOf, testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { allowance } from './credits'
import {
  addDetachment,
  availableDetachments,
  detachmentChoices,
  detachmentDraw,
  swapWarlordDef,
} from './detachments'
import { removeDetachment } from './force'
import { setOaths } from './muster'
import { rosterTotals } from './rosterTotals'
import { effectiveRules } from './rulesInEffect'
import { clearSlot, fillSlot, slotCandidates } from './slotFilling'
import { detSlots, slotRestrictionAllows } from './slots'

/**
 * Without a contingent, allowance falls back to the main one. An ally's credits are counted
 * separately, under the key of its allied detachment.
 */
const credits = (force: ReturnType<typeof testForce>, contingent?: string) => {
  const { auxAvailable, apexAvailable, rawAux } = allowance(TEST_PACK, force, contingent)
  return { auxAvailable, apexAvailable, rawAux }
}

test('Command slots earn credits, detachments spend them', () => {
  const officers = withUnits(testForce(), {
    'primary/Command#0': 'Centurion',
    'primary/Command#1': 'Line Champion',
  })
  // Two Command slots yield three credits because a unit's rule can raise its slot above the
  // minimum of one. Apex stays at 0, since ordinary Command credits don't count towards it.
  expect(credits(officers)).toEqual({ auxAvailable: 3, apexAvailable: 0, rawAux: 3 })
  const spent = addDetachment(TEST_PACK, officers, 'armoured-fist')
  expect(credits(spent)).toEqual({ auxAvailable: 2, apexAvailable: 0, rawAux: 2 })
  const led = withUnits(spent, { 'primary/High Command#0': 'Siege Marshal' })
  // A High Command credit counts in both pools: auxiliary is 2 + 1 = 3, and apex is the smaller of
  // 1 and 3. Buying an apex detachment would lower both.
  expect(credits(led)).toEqual({ auxAvailable: 3, apexAvailable: 1, rawAux: 3 })
  // The First Herald's credit can also buy an apex detachment. A unit on Special Assignment earns none.
  const herald = withUnits(testForce(), { 'primary/Command#0': 'First Herald' })
  expect(credits(herald)).toMatchObject({ auxAvailable: 1, apexAvailable: 1 })
  const assigned = withUnits(testForce(), { 'primary/Command+#0': 'Siege Marshal' })
  expect(credits(assigned)).toMatchObject({ rawAux: 0, apexAvailable: 0 })

  const lone = addDetachment(
    TEST_PACK,
    withUnits(testForce(), { 'primary/Command#1': 'Line Champion' }),
    'armoured-fist',
  )
  // Emptying the slot removes the credit but leaves the detachment it paid for. The available
  // figure stops at 0, while rawAux drops to 0 - 1 = -1 and so still shows the overspending.
  const leaderless = clearSlot(lone, 'primary', 'Command#1')
  expect(credits(leaderless)).toEqual({ auxAvailable: 0, apexAvailable: 0, rawAux: -1 })
  expect(leaderless.detachments).toHaveLength(3)
})

/**
 * Detachments that aren't offered at all are missing from the result, while blocked ones keep
 * their reason. An exact comparison therefore checks both.
 */
const choices = (force: ReturnType<typeof testForce>, forAlly?: string) =>
  Object.fromEntries(
    detachmentChoices(TEST_PACK, force, { forAlly }).map(({ def, blocked }) => [def.name, blocked ?? 'open']),
  )

test('a force is offered detachments that it can buy, has unlocked or may take under its rite, as often as the data allows', () => {
  // The number in each reason is the detachment's full price, not the gap to the credits in hand.
  // Allied and Lord of War detachments are open because they don't go through the credit check.
  const bare = {
    'Armoured Fist': 'needs 1 auxiliary',
    'Gun Line': 'needs 2 auxiliarys',
    'Officer Cadre': 'needs 1 apex',
    'Allied Detachment': 'open',
    'Lord of War Detachment': 'open',
  }
  expect(choices(testForce())).toEqual(bare)
  expect(choices(testForce({ ritePackage: 'hereticus' }))).toEqual({
    ...bare,
    'Dark Brotherhood': 'needs 1 auxiliary',
  })
  // This force has no credits, so "open" shows that no price holds the sub-faction's detachment
  // back.
  expect(choices(testForce({ subFaction: 'Great Company' }))['Pioneer Company']).toBe('open')

  // Each unit with the rule unlocks one Siege Park, which costs credits like any other detachment.
  const siege = withUnits(testForce(), { 'primary/High Command#0': 'Siege Marshal' })
  expect(choices(siege)['Siege Park']).toBe('open')
  // The unlock is still unused, so Siege Park stays listed and only lacks a credit. Once it has
  // been taken, one copy meets the cap of one and the entry disappears.
  expect(choices(addDetachment(TEST_PACK, siege, 'armoured-fist'))['Siege Park']).toBe('needs 1 auxiliary')
  expect(choices(addDetachment(TEST_PACK, siege, 'siege-park'))).not.toHaveProperty('Siege Park')

  const allied = addDetachment(TEST_PACK, testForce(), 'allied', { legion: 'mechanicum' })
  expect(choices(allied)['Allied Detachment']).toBe('already taken')
  // The ally has credits of its own, here none. Allied and Lord of War detachments drop out
  // because an ally can't be extended with them, and Gun Line because it is closed to allies.
  expect(choices(allied, 'allied-1')).toEqual({
    'Armoured Fist': 'needs 1 auxiliary',
    'Officer Cadre': 'needs 1 apex',
  })
  expect(choices(allied, 'nobody')).toEqual({})
})

test('a detachment that is closed to allies is reported if an ally has it', () => {
  const allied = addDetachment(TEST_PACK, testForce(), 'allied', { legion: 'mechanicum' })
  // Written out by hand, because addDetachment would refuse this combination.
  const theirs = { key: 'line', defId: 'gun-line', legion: 'mechanicum', linkedTo: 'allied-1', fills: [] }
  const { issues } = rosterTotals(TEST_PACK, { ...allied, detachments: [...allied.detachments, theirs] })
  expect(issues).toContain('Gun Line is closed to allies')
})

test('a Command unit in an allied detachment allows one more detachment for that ally, but none for the main army; removing the ally also removes that detachment', () => {
  const allied = addDetachment(TEST_PACK, testForce(), 'allied', { legion: 'mechanicum' })
  const led = withUnits(allied, { 'allied-1/Command#0': 'Thallax Magos' })
  expect(credits(led).rawAux).toBe(0)
  // The linkedTo key makes the ally's contingent pay. The legion isn't passed in, but copied from
  // the ally.
  const extended = addDetachment(TEST_PACK, led, 'armoured-fist', { linkedTo: 'allied-1' })
  expect(detachmentIn(extended, 'armoured-fist-1')).toMatchObject({
    legion: 'mechanicum',
    linkedTo: 'allied-1',
  })
  expect(credits(extended, 'allied-1').rawAux).toBe(0)
  expect(removeDetachment(extended, 'allied-1').detachments.map((entry) => entry.key)).toEqual([
    'primary',
    'warlord',
  ])
  expect(detachmentDraw(TEST_PACK, led, detachmentIn(led, 'allied-1'))).toEqual(['mechanicum'])
})

test('a detachment added after another was removed gets a key that isn’t in use', () => {
  const officers = withUnits(testForce(), { 'primary/Command#0': 'Centurion' })
  const two = ['armoured-fist', 'armoured-fist'].reduce(
    (all, id) => addDetachment(TEST_PACK, all, id),
    officers,
  )
  // One copy is left, so the search starts at number 2, finds that key in use and moves on to 3.
  // Counting alone would have produced a duplicate key.
  const again = addDetachment(TEST_PACK, removeDetachment(two, 'armoured-fist-1'), 'armoured-fist')
  expect(again.detachments.map((entry) => entry.key).slice(2)).toEqual(['armoured-fist-2', 'armoured-fist-3'])
})

test.each([
  ['unknown', undefined, 'unknown detachment unknown'],
  ['gun-line', undefined, 'detachment "Gun Line" is not available to this force'],
  ['allied', undefined, 'an allied detachment must name its legion'],
  ['allied', { legion: 'space-wolves' }, 'an allied detachment must come from a different legion'],
  ['gun-line', { linkedTo: 'primary' }, 'a linked detachment must extend an allied detachment'],
])('adding %s with %o fails: %s', (defId, options, message) => {
  // The checks run in a fixed order: the link to "primary" is rejected before availability is
  // looked at, so Gun Line gives a different message in the last row than in the second.
  expect(() => addDetachment(TEST_PACK, testForce(), defId, options)).toThrow(message)
})

test('an army with a list of its own isn’t offered the Legions’ units', () => {
  const magos = testForce({ legion: 'mechanicum' })
  const names = slotCandidates(TEST_PACK, magos, 'primary', 'Troops#0').map((entry) => entry.unit.name)
  expect(names).toEqual(['Thallax Cohort', 'Thrall Band'])
})

test('a unit’s rule adds slots for the units that the rule names, and these slots are removed together with the unit', () => {
  const magos = withUnits(testForce({ legion: 'mechanicum' }), { 'primary/Command#0': 'Thallax Magos' })
  // The colon marks added slots: the rule's name comes before it, then the key of the slot whose
  // unit has the rule, then an index.
  const keysOf = (force: typeof magos) =>
    detSlots(TEST_PACK, force, detachmentIn(force, 'primary'))
      .map((slot) => slot.slotKey)
      .filter((key) => key.includes(':'))
  const [first, second] = ['Legiones Thallaxes:Command#0#0', 'Legiones Thallaxes:Command#0#1']
  expect(keysOf(magos)).toEqual([first, second])
  expect(slotCandidates(TEST_PACK, magos, 'primary', first!).map((entry) => entry.unit.name)).toEqual([
    'Thallax Cohort',
  ])

  const escorted = withUnits(magos, {
    'primary/Command#1': 'Automata Magos',
    [`primary/${first}`]: 'Thallax Cohort',
    'primary/Master of Automata:Command#1#0': 'Castellax Battle Maniple',
    'primary/Troops#0': 'Thallax Cohort',
  })
  // Picked by position, so reordering the pack's factions or units would select another unit.
  const cohort = TEST_PACK.factions[2]!.units[2]!
  const rulesAt = (slotKey: string) => {
    const rules = effectiveRules({
      data: TEST_PACK,
      force: escorted,
      detachment: detachmentIn(escorted, 'primary'),
      fill: slotFillOf(escorted, 'primary', slotKey),
      unit: cohort,
    })
    return rules.map((rule) => rule.name)
  }
  // The same unit has different rules depending on its slot, which is why effectiveRules needs the
  // fill as well as the unit.
  expect(rulesAt(first!)).toEqual(['Bonded Reductor', 'Stubborn'])
  expect(rulesAt('Troops#0')).toEqual(['Reductor', 'Aegis of Pain', 'Stubborn'])
  const cleared = clearSlot(escorted, 'primary', 'Command#0')
  // Only the slots added by Command#0 go. The maniple stays, as its slot depends on Command#1.
  expect(detachmentIn(cleared, 'primary').fills.map((fill) => fill.slotKey)).toEqual([
    'Command#1',
    'Master of Automata:Command#1#0',
    'Troops#0',
  ])
})

test('an oath changes the role of Troops slots and reserves them for certain units, but not in the warlord detachment', () => {
  const sworn = setOaths(testForce({ legion: 'blackshields' }), ['Only the Strong', 'unheard of'])
  const slots = detSlots(TEST_PACK, sworn, detachmentIn(sworn, 'primary'))
  // The keys still start with "Troops" although the role is now Elites, so code must read a slot's
  // role from the slot and not from its key.
  expect(slots.filter((slot) => slot.slotKey.startsWith('Troops'))).toEqual(
    ['Troops#0', 'Troops#1', 'Troops#2', 'Troops+#0'].map((slotKey) => ({
      slotKey,
      role: 'Elites',
      prime: slotKey.includes('+'),
      unitLock: ['Old Guard'],
    })),
  )
  const court = detSlots(TEST_PACK, sworn, detachmentIn(sworn, 'warlord'))
  expect(court.some((slot) => slot.unitLock)).toBe(false)
})

test.each([
  ['Predator or Vindicator Only', ['Predator Squadron', 'Vindicator Squadron']],
  ['Armoured only', ['Armoured Carrier']],
  ['Old Guards, Gun Team Units', ['Gun Team', 'Old Guard']],
  ['Only', []],
])('a slot for "%s" admits %j', (restriction, names) => {
  const admitted = TEST_PACK.factions[0]!.units.filter((unit) => slotRestrictionAllows(unit, restriction))
  // Sorted, so the expected names must be in alphabetical order.
  expect(admitted.map((unit) => unit.name).sort()).toEqual(names)
})

test('changing the warlord detachment keeps units whose slots the new one has, too', () => {
  const force = testForce({ ritePackage: 'hereticus', allegiance: 'traitor' })
  const held = withUnits(force, { 'warlord/Warlord#0': 'Wolf Lord', 'warlord/Elites#0': 'Old Guard' })
  const sworn = swapWarlordDef(TEST_PACK, held, 'wolf-court')
  // The list of fills must match in length too, so this also proves that the Old Guard was dropped
  // with its Elites slot.
  expect(detachmentIn(sworn, 'warlord')).toMatchObject({ defId: 'wolf-court', fills: [{ role: 'Warlord' }] })
  expect(() => swapWarlordDef(TEST_PACK, testForce(), 'wolf-court')).toThrow('not open to this army')
  expect(() => swapWarlordDef(TEST_PACK, held, 'primary')).toThrow(
    'Primary Detachment is not a warlord court',
  )
})

test('the first unit of a Lord of War detachment can be from any army list, and the others must be from the same list', () => {
  const force = addDetachment(TEST_PACK, testForce(), 'lord-of-war')
  // With no unit in place, the detachment draws from every army list. The first unit then fixes
  // the list for the rest.
  expect(slotCandidates(TEST_PACK, force, 'lord-of-war-1', 'Lord of War#0')).toHaveLength(2)
  const drawn = withUnits(force, { 'lord-of-war-1/Lord of War#0': 'Fenris Walker' })
  expect(() =>
    fillSlot(TEST_PACK, drawn, 'lord-of-war-1', 'Lord of War#1', 'legiones-astartes', 'great-tank'),
  ).toThrow('this one already draws space-wolves')
  expect(availableDetachments(TEST_PACK, drawn).map((def) => def.id)).toContain('lord-of-war')
})
