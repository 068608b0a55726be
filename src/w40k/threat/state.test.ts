/*
 * Runs edits of the simulator's setup on small hand-made states and compares what comes back. The
 * edited attacker sits in `attacker` with its index in `attackerAt` and the rest in `others`, so
 * `order` joins them again to show the sequence. `toBe` checks that an edit without effect returns
 * the same object, `toEqual` only compares contents.
 */
import { expect, test } from 'vitest'
import type { ThreatState } from '@/prefs/threatMemory'
import {
  addAttacker,
  attackerSlots,
  blankSide,
  blankThreatState,
  editAttacker,
  enhancementOptionKey,
  enhancementOptions,
  removeAttacker,
  toggleWeaponProfile,
} from './state'

const unit = (unitId: string) => ({ ...blankSide(), factionId: 'orks', unitId })
/**
 * The blank state has `attackerAt` 0, so the order is a, b, c.
 */
const three: ThreatState = {
  ...blankThreatState(),
  attacker: unit('a'),
  situation: { charged: true, defenderInCover: true },
  others: [
    { ui: unit('b'), situation: { stationary: true } },
    { ui: unit('c'), situation: {} },
  ],
}
const order = (state: ThreatState) => attackerSlots(state).map(({ ui }) => ui.unitId)

test('each attacker keeps its own moves, such as a charge, but all share the target’s cover', () => {
  const second = editAttacker(three, 1)
  expect([second.attacker.unitId, second.situation]).toEqual([
    'b',
    { stationary: true, defenderInCover: true },
  ])
  // Cover is dropped while b is edited, so a comes back with its charge but without cover.
  const uncovered = { ...second, situation: { stationary: true } }
  expect(editAttacker(uncovered, 0).situation).toEqual({ charged: true })
  expect(editAttacker(three, 0)).toBe(three)
  expect(editAttacker(three, 7)).toBe(three)
  // An index past the end puts the edited attacker last.
  expect(order({ ...three, attackerAt: 9 })).toEqual(['b', 'c', 'a'])
})

test('attackers can be added and removed, but there are always between one and ten', () => {
  const more = addAttacker({ ...three, attacker: { ...unit('a'), comp: { counts: {}, weapons: {} } } })
  // The unit and its `comp` are not carried over. `toEqual` ignores the copied fields that are
  // undefined.
  expect(more.attacker).toEqual({ ...blankSide(), factionId: 'orks' })
  expect(more.attackerAt).toBe(3)
  let full: ThreatState = blankThreatState()
  // One blank attacker plus nine makes ten, the limit.
  for (let n = 0; n < 9; n++) full = addAttacker(full)
  expect(addAttacker(full)).toBe(full)
  expect(order(removeAttacker(three, 1))).toEqual(['a', 'c'])
  // Removing the edited last attacker moves the edit to b, now the last at index 1.
  const last = removeAttacker(editAttacker(three, 2), 2)
  expect([last.attacker.unitId, last.attackerAt]).toEqual(['b', 1])
  const alone = blankThreatState()
  expect(removeAttacker(alone, 0)).toBe(alone)
})

test('switching a firing mode on switches the others of its weapon off', () => {
  const modes = ['standard', 'supercharge'].map((name) => ({ name, baseName: 'plasma gun', enabled: false }))
  const pistol = { name: 'pistol', baseName: 'pistol', enabled: true }
  const on = toggleWeaponProfile({ disabledWeapons: [], enabledWeapons: ['standard'] }, modes[1]!, [
    ...modes,
    pistol,
  ])
  expect(on).toEqual({ disabledWeapons: ['standard'], enabledWeapons: ['supercharge'] })
  // Switching a mode off leaves its sibling off too.
  expect(toggleWeaponProfile(on, { ...modes[1]!, enabled: true }, modes)).toEqual({
    disabledWeapons: ['standard', 'supercharge'],
    enabledWeapons: [],
  })
})

test('an Enhancement that two detachments share is offered once, and different ones with the same name are marked as twins', () => {
  const card = (points: number) => ({ name: 'Crown', points, text: 'Shines.' })
  const options = enhancementOptions([
    { name: 'One', enhancements: [card(10)] },
    { name: 'Two', enhancements: [card(10)], upgrades: [card(15)] },
  ])
  // The 10-point card stays with One, so Two's key stands for its 15-point Upgrade.
  expect(options.map(({ key, twin }) => [key, twin])).toEqual([
    ['One|Crown', true],
    ['Two|Crown', true],
  ])
  expect(enhancementOptionKey(options, 'Crown', 'Two')).toBe('Two|Crown')
  // An unknown detachment falls back to the first option of that name.
  expect(enhancementOptionKey(options, 'Crown', 'Three')).toBe('One|Crown')
  expect(enhancementOptionKey(options, '')).toBeUndefined()
})
