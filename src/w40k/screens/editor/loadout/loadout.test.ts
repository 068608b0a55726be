/*
 * Checks the loadout editors and their wording on small made-up units. The swap pool cases call
 * the pool functions directly and once through the editor for a whole model type; the slot cases
 * go through the editor for a single model, using one walker whose options close, require or limit
 * each other. The last tests cover labels, caps and rules, including German names.
 */
import { afterEach, expect, test } from 'vitest'
import { contentKey, installContent } from '@/i18n/content'
import { gearLine } from '@/i18n/gearNames'
import { installCatalog } from '@/i18n/tr'
import type { WeaponGroup, WeaponOption } from '@/w40k/data/records'
import { group, model, option, unit } from '@/w40k/data/testing'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import type { PickMap } from '@/w40k/lists/records'
import { modelLoadoutEditor } from './modelPicks'
import {
  optionCapShown,
  optionLabelShown,
  optionRuleShown,
  slotClosedShown,
  slotSharedText,
} from './optionLabels'
import { lowerOne, raiseOne, swapPoolMove, swapPoolRange } from './swapPools'
import { modelTypeLoadoutEditor } from './typePicks'

afterEach(() => {
  // The language and content are shared state, so they are reset here; otherwise the German names
  // of the last test could leak into others.
  installCatalog('en', new Map())
  installContent(null)
})

/**
 * Two places, filled by A and B by default. C is outside the defaults, so it can push items out
 * but never comes back as a replacement.
 */
const pool = group(
  'Arms',
  ['A', 'B', 'C'].map((name) => option(name)),
  {
    kind: 'multi',
    min: 2,
    max: 2,
    defaults: ['A', 'B'],
  },
)
/**
 * Ignores its arguments, so it serves both as a pool's cap and as the room for an option.
 */
const two = () => 2
const atMost = (caps: PickMap) => (wanted: WeaponOption) => caps[wanted.name] ?? 2

// With A and B at one each, raising C takes B, the later default; lowering C again gives its place
// to A, the earlier default, which makes two A. A target of 5 stops at two C because the cap
// refuses a third.
test.each<[string, unknown, unknown]>([
  ['the item listed last gives way', raiseOne(pool, { A: 1, B: 1 }, 'C', two), { A: 1, C: 1 }],
  ['the item listed first gets the place back', lowerOne(pool, { A: 1, C: 1 }, 'C', two), { A: 2 }],
  ['a free place is used first', raiseOne(pool, { A: 1 }, 'C', two), { A: 1, C: 1 }],
  [
    'surplus items are removed without a replacement',
    lowerOne(pool, { A: 1, B: 1, C: 1 }, 'C', two),
    { A: 1, B: 1 },
  ],
  [
    'an item can’t be removed if no other one can replace it',
    lowerOne(pool, { A: 1, C: 1 }, 'C', atMost({ A: 1, B: 0 })),
    undefined,
  ],
  ['an item takes both places', swapPoolMove(pool, { A: 1, B: 1 }, 'C', 5, two), { C: 2 }],
  ['the counts that an item can have', swapPoolRange(pool, { A: 1, B: 1 }, 'C', two), { min: 0, max: 2 }],
])('items in a swap pool replace each other: %s', (_, moved, expected) => {
  expect(moved).toEqual(expected)
})

test('if two models are edited together, taking more of an item removes others, so that each model still has two', () => {
  const walker = model('Walker', [pool], { fill: true })
  const composition = unit([walker])
  const editor = modelTypeLoadoutEditor(
    { composition, size: 2, comp: defaultComp(composition, 2) },
    walker,
    pool,
    2,
  )
  // C starts at 0 and could fill all four places of the two models. By raiseOne's order, three C
  // replace B, A and B in turn, which leaves one A from two A and two B.
  const last = pool.options[2] as WeaponOption
  expect(editor.stateOf(last)).toMatchObject({ n: 0, min: 0, max: 4 })
  expect(editor.set(last, 3).weapons.Walker).toEqual({ A: 1, C: 3 })
})

const gun = group('Gun', ['Rifle', option('Cannon', { clearsGroups: ['Sidearm'] }), 'Flamer'])
/**
 * This Flamer shares its name with the gun but has its own key: the picks are counted apart, while
 * crossMax matches by name and adds them up.
 */
const sidearm = group('Sidearm', ['Pistol', option('Flamer', { key: 'side flamer' })])
const relics = group('Relics', ['Banner', option('Icon', { requires: ['Rifle'] })], { kind: 'multi', max: 1 })
const walker = model('Walker', [gun, sidearm, relics], { crossMax: { Flamer: 1 } })
const start: PickMap = { Rifle: 1, Pistol: 1, Icon: 1 }

/** The state of a walker's option, found by its name, and the picks after a tap on it. */
function about(picks: PickMap, slot: WeaponGroup, name: string) {
  // Unlimited room leaves only the model's own rules to block an option. The state describes the
  // picks before the tap, and tap itself doesn't check whether the option is blocked.
  const editor = modelLoadoutEditor(walker, picks, () => Number.POSITIVE_INFINITY)
  const asked = slot.options.find((entry) => entry.name === name) as WeaponOption
  return { tapped: editor.tap(slot, asked), ...editor.stateOf(slot, asked) }
}

test('picking an option empties the slot that it closes, and removes options that needed the previous pick', () => {
  // The tap removes the Rifle, the closed sidearm slot loses its Pistol, and the Icon goes because
  // it requires the Rifle.
  const cannon = about(start, gun, 'Cannon').tapped
  expect(cannon).toEqual({ Cannon: 1 })
  expect(about(cannon ?? {}, sidearm, 'Pistol').blocked).toBe(true)
  expect(slotClosedShown(walker, 'Sidearm', cannon ?? {})).toBe('Not with Cannon in gun')
  // Without the Cannon, the sidearm slot is open again and gets its default Pistol.
  expect(about(cannon ?? {}, gun, 'Rifle').tapped).toEqual({ Rifle: 1, Pistol: 1 })
})

test('removing the option that closed a slot restores the slot’s default item', () => {
  const sword = group('Sword', ['Sword'], { kind: 'optional', defaults: ['Sword'] })
  const claws = group('Claws', [option('Claws', { clearsGroups: ['Sword'] })], { kind: 'optional' })
  // Both slots are optional and may stay empty, so the Sword returns only because its slot was
  // closed before the tap.
  const tap = (picks: PickMap) =>
    modelLoadoutEditor(model('Champion', [sword, claws]), picks, two).tap(claws, claws.options[0]!) ?? {}
  expect(tap({ Sword: 1 })).toEqual({ Claws: 1 })
  expect(tap({ Claws: 1 })).toEqual({ Sword: 1 })
})

test.each<[string, boolean]>([
  ['a full slot takes no second relic', about(start, relics, 'Banner').blocked],
  ['a relic needs another gun', about({ Flamer: 1, Pistol: 1 }, relics, 'Icon').blocked],
  [
    'a second flamer isn’t allowed, even in another slot',
    about({ Flamer: 1, Pistol: 1 }, sidearm, 'Flamer').blocked,
  ],
])('an option can’t be picked if another pick rules it out: %s', (_, blocked) => {
  expect(blocked).toBe(true)
})

test('an option shows how many models can take it, and what it does beyond the text that all options share', () => {
  // Five models allow one, and the rule for ten is announced; at ten models the rule already
  // applies and no later change is left.
  const rare = option('Plasma', { optMax: 1, sizeRules: [{ op: 'atLeast', models: 10, setMax: 2 }] })
  expect([5, 10].map((size) => optionCapShown(rare, size))).toEqual(['max 1 · 2 at 10 models', 'max 2'])
  expect(optionCapShown(option('Relic', { unitMax: 3 }), 5)).toBe('max 3 / unit')

  const alike = group('Marks', [
    option('Red', { text: 'Brave.' }),
    option('Blue', { text: 'Brave.', grantsAbility: ['Stealth'] }),
  ])
  const sheet = { abilities: [{ name: 'Stealth', description: 'Hard to hit.' }] }
  // "Brave." is common to both options and therefore left out, so Red has nothing to show and Blue
  // only its granted ability.
  const rules = alike.options.map((entry) => optionRuleShown(sheet, entry, slotSharedText(alike)))
  expect(rules).toEqual([undefined, 'Stealth: Hard to hit.'])
})

test('an option of several items is named as in its unit’s loadout line, which never breaks between a number and its weapon', () => {
  // Only two names have a translation, so "Relic Gun" stays English within a German phrase.
  installCatalog('de', new Map())
  installContent({ t: { [contentKey('Power Fist')]: 'Energiefaust', [contentKey('Talons')]: 'Krallen' } })
  expect(optionLabelShown(option('Relic Gun and Power Fist'))).toBe('Relic Gun und Energiefaust')
  expect(optionLabelShown(option('2 Power Fist'))).toBe('2 Energiefaust')
  expect(optionLabelShown(option('2 Power Fists'))).toBe('2 Energiefaust')
  expect(gearLine(['2× Relic Gun and Power Fist', 'Power Fist'])).toBe(
    '2×\u00a0Relic Gun und Energiefaust\u00a0· Energiefaust',
  )
  // The whole name stays English here, although "Talons" alone has a translation.
  expect(gearLine(['5× Ravener Claws and Talons'])).toBe('5×\u00a0Ravener Claws and Talons')
})
