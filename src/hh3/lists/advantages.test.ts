/*
 * Checks how prime advantages are offered, assigned and withdrawn on a small army built from the
 * test pack. The tests seat units with `withUnits`, pass the force through the setters and keep
 * each returned force under its own name, so that later states can be compared with earlier ones.
 * What they compare are the blocking texts, the slot keys that remain in the detachment and the
 * points total.
 */
import { expect, test } from 'vitest'
import { detachmentIn, slotFillOf, testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { deepFreeze } from '../testing/records'
import { primeAdvantageChoices, setFillAdvantage, setFillAdvantageRole } from './advantages'
import { setFillConfig, unitOfFill } from './force'
import { offerCtxFor } from './gates'
import { configuredLoadout } from './loadout'
import { offeredGroups } from './offers'
import type { HH3Roster } from './records'
import { rosterTotals } from './rosterTotals'

/**
 * Seating a unit takes the detachment and slot keys joined as `primary/Command+#0`, while the
 * setters take the two separately.
 */
const PRIME = 'Command+#0'

/**
 * Maps the name of each offered advantage to its blocking text, or to 'open' without one. An
 * advantage that isn't listed has no key, so a test can tell it from a blocked one.
 */
const choicesAt = (force: HH3Roster, slotKey: string) => {
  const fill = slotFillOf(force, 'primary', slotKey)
  const unit = unitOfFill(TEST_PACK, fill)!
  const choices = primeAdvantageChoices({
    data: TEST_PACK,
    force,
    detachment: detachmentIn(force, 'primary'),
    fill,
    unit,
  })
  return Object.fromEntries(choices.map(({ advantage, blocked }) => [advantage.name, blocked ?? 'open']))
}

test('a once-per-army advantage stays available only to the unit that has it', () => {
  const force = withUnits(testForce(), {
    [`primary/${PRIME}`]: 'Wolf Captain',
    'primary/Troops+#0': 'Line Squad',
  })
  const held = setFillAdvantage(force, 'primary', PRIME, 'Paragon of Battle')
  // The holder still sees its own advantage as open because the army-wide count skips the slot
  // being asked about.
  expect(choicesAt(held, PRIME)).toMatchObject({
    'Paragon of Battle': 'open',
    'Pack Thegn': 'open',
    'Special Assignment': 'High Command units only',
  })
  expect(choicesAt(held, 'Troops+#0')).toMatchObject({
    'Paragon of Battle': 'already taken in this army',
    'Pack Thegn': 'Command prime slots only',
    'Wolf Cunning': 'Great Company armies only',
  })
  const varro = withUnits(testForce({ legion: undefined }), { [`primary/${PRIME}`]: 'Captain Varro' })
  const unique = 'a unique unit may take only Special Assignment or Logistical Benefit'
  // `toEqual` compares the whole record, so this also fails if a gated advantage such as Pack
  // Thegn turns up in the list.
  expect(choicesAt(varro, PRIME)).toEqual({
    'Special Assignment': 'open',
    'Logistical Benefit': 'open',
    Outriders: unique,
    'Veteran Pioneers': unique,
    'Paragon of Battle': unique,
  })
})

test('slots that an advantage added are removed once no unit has the advantage any more', () => {
  let force = withUnits(testForce(), {
    [`primary/${PRIME}`]: 'Wolf Captain',
    'primary/Troops+#0': 'Line Squad',
  })
  force = setFillAdvantage(force, 'primary', PRIME, 'Outriders')
  force = setFillAdvantage(force, 'primary', 'Troops+#0', 'Outriders')
  force = withUnits(force, { 'primary/Outriders:Transport#1': 'Armoured Carrier' })
  const keys = (of: HH3Roster) => detachmentIn(of, 'primary').fills.map((fill) => fill.slotKey)
  const one = setFillAdvantage(force, 'primary', PRIME)
  expect(keys(one)).toContain('Outriders:Transport#1')
  // Here the last holder swaps Outriders for another advantage, which must drop the slots just as
  // clearing it would.
  expect(keys(setFillAdvantage(one, 'primary', 'Troops+#0', 'Logistical Benefit'))).toEqual([
    PRIME,
    'Troops+#0',
  ])
})

test('a slot that two units’ advantages have added stays as long as one of them still adds it', () => {
  let force = withUnits(testForce(), {
    [`primary/${PRIME}`]: 'Wolf Captain',
    'primary/Troops+#0': 'Line Squad',
  })
  for (const slotKey of [PRIME, 'Troops+#0']) {
    force = setFillAdvantage(force, 'primary', slotKey, 'Logistical Benefit')
    // The role has to be set second, since `setFillAdvantage` clears any earlier role.
    force = setFillAdvantageRole(force, 'primary', slotKey, 'Transport')
  }
  const added = 'Logistical Benefit:Transport#0'
  force = withUnits(force, { [`primary/${added}`]: 'Armoured Carrier' })
  // One unit moves on to Troops while the other still grants Transport, so the carrier's slot must
  // survive until the next step clears that role too.
  const one = setFillAdvantageRole(force, 'primary', PRIME, 'Troops')
  expect(slotFillOf(one, 'primary', added)).toBeDefined()
  expect(slotFillOf(setFillAdvantageRole(one, 'primary', 'Troops+#0'), 'primary', added)).toBeUndefined()
})

test('a weapon taken through an advantage costs points until the unit loses the advantage', () => {
  const plain = withUnits(testForce(), { [`primary/${PRIME}`]: 'Wolf Captain' })
  const thegn = setFillAdvantage(plain, 'primary', PRIME, 'Pack Thegn')
  const fill = slotFillOf(thegn, 'primary', PRIME)
  const unit = unitOfFill(TEST_PACK, fill)!
  const context = offerCtxFor(TEST_PACK, thegn, detachmentIn(thegn, 'primary'), fill)
  const [trade] = offeredGroups(unit, undefined, context)
  expect(trade).toMatchObject({
    key: 'adv:Pack Thegn',
    scope: 'advantage',
    group: { default: 'Power sword' },
  })
  expect(trade!.choosable.map((option) => option.points)).toEqual([0, 0, 5])

  // Frozen input makes a setter that writes in place throw instead of passing unnoticed.
  const config = deepFreeze({ choices: { 'adv:Pack Thegn': { 'Frost claw': 1 } } })
  const armed = deepFreeze(setFillConfig(thegn, 'primary', PRIME, config))
  const points = (force: HH3Roster) => rosterTotals(TEST_PACK, force).points
  // The difference is exactly the 5 points of the Frost claw, so holding the advantage adds
  // nothing by itself.
  expect(points(armed)).toBe(points(plain) + 5)
  const [block] = configuredLoadout(unit, config, context)
  expect(block!.lines.map((line) => line.name)).toEqual(['Frost claw', 'Bolt pistol'])
  const given = setFillAdvantage(armed, 'primary', PRIME)
  expect(points(given)).toBe(points(plain))
  expect(slotFillOf(given, 'primary', PRIME)).not.toHaveProperty('advantage')
  // Only the trade's key goes; the emptied `choices` record stays.
  expect(slotFillOf(given, 'primary', PRIME).config).toEqual({ choices: {} })
})
