/*
 * Checks the option description when the book has no texts, so that any sentence has to be derived
 * from the node's modifiers, profiles and rules.
 */
import { expect, test } from 'vitest'
import type { CrucibleModifier } from '@/w40k/data/crucible'
import { crucibleOptionDetail } from './optionDetail'
import { node } from './testing'

const tougher: CrucibleModifier = { type: 'increment', field: 'char:Unit:T', value: 1 }

// The Wounds bonus has a `when`, and even an empty condition keeps it out of the sentence.
test('an option without a text lists the bonuses that it always gives', () => {
  const armour = node('armour', {
    modifiers: [tougher, { ...tougher, field: 'char:Unit:W', when: { all: [] } }],
    profiles: [{ type: 'Abilities', name: 'Invulnerable Save', invuln: '4+' }],
    rules: [{ name: 'Scouts', modifiers: [{ type: 'append', field: 'name', value: '6"' }] }],
  })
  expect(crucibleOptionDetail(new Map(), armour).text).toBe(
    'This model gets +1 Toughness; a 4+ invulnerable save; and the Scouts 6" ability.',
  )
})

// The blade also carries the Toughness bonus, which shows that having weapons suppresses the
// derived text.
test('an option with weapons shows their profiles and no text', () => {
  const chars = { Range: 'Melee', A: '4', WS: '3+', S: '5', AP: '-1', D: '1', Keywords: '-' }
  const blade = node('blade', {
    modifiers: [tougher],
    profiles: [{ type: 'Melee Weapons', name: 'Blade', chars }],
  })
  expect(crucibleOptionDetail(new Map(), blade)).toEqual({
    weapons: [{ name: 'Blade', strip: 'Melee  A4  WS3+  S5  AP-1  D1', keywords: '' }],
  })
})
