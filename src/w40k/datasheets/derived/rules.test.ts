import { expect, test } from 'vitest'
import type { ExtraRow } from '../ruleScopes'
import { orderedAbilityRows, PLUNGING_FIRE } from './abilityRows'
import { type RoundEffectsInput, roundEffects } from './roundEffects'

// ---- The order of ability rows ----

const ability = (name: string, description = '') => ({ name, description })
const extra = (name: string, kind: ExtraRow['kind'], description = ''): ExtraRow => ({
  name,
  description,
  kind,
})

test('rows begin with the unit’s own rules and end with core abilities, and saves are listed best first', () => {
  const rows = orderedAbilityRows({
    innate: [
      ability('Leader'),
      ability('Damaged: 1-5 Wounds Remaining'),
      ability('Feel No Pain 5+'),
      ability('Invulnerable Save', '5+'),
      ability('Scouts 6"'),
      ability('Fury'),
    ],
    extras: [
      extra('Relic', 'Enhancement'),
      extra('Doctrines', 'Detachment'),
      extra('Oath', 'Army', 'Pick one.'),
      extra('Invulnerable Save 4+', 'Leader'),
      extra('Oath', 'Active', 'That unit.'),
      extra('Banner', 'Upgrade'),
    ],
    towering: true,
  })
  expect(rows.map(({ band, name, tag = '' }) => `${band} ${name} ${tag}`.trim())).toEqual([
    'own Fury',
    'own Scouts 6"',
    'own Plunging Fire',
    'own Invulnerable Save 4+ Leader',
    'own Invulnerable Save',
    'own Feel No Pain 5+',
    'own Relic Enhancement',
    'rules Oath Active',
    'rules Doctrines Detachment',
    'rules Banner Upgrade',
    'core Leader',
    'core Damaged: 1-5 Wounds Remaining',
  ])
  expect(new Set(rows.map((row) => row.key)).size).toBe(rows.length)
})

test('an ability that the datasheet already prints isn’t listed again, unless it is a better save', () => {
  const names = (innate: ReturnType<typeof ability>[], extras: ExtraRow[]) =>
    orderedAbilityRows({ innate, extras, towering: true }).map((row) => row.name + row.description)
  const printed = [PLUNGING_FIRE, ability('Stealth'), ability('Invulnerable Save', '5+')]
  const own = names(printed, [])
  expect(names(printed, [extra('stealth', 'Crusade'), extra('Invulnerable Save', '', '6+')])).toEqual(own)
  expect(names(printed, [extra('Invulnerable Save', '', '4+')])).toContain('Invulnerable Save4+')
})

// ---- Battle rounds ----

const told = (input: Partial<RoundEffectsInput>) =>
  roundEffects({
    factionId: 'tau-empire',
    round: 1,
    detachmentNames: ['Kauyon', "Mont'Ka"],
    enhancements: [],
    hasAbility: (name) => name === "nurgle's gift",
    ...input,
  }).rows.map(({ name, description }) => `${name} | ${description}`)

test('the range of an aura can grow with the rounds', () => {
  expect([1, 2, 5].flatMap((round) => told({ factionId: 'death-guard', round }))).toEqual([
    'Contagion Range: Battle round 1 | This battle round, your Contagion Range is 3" (to a maximum of 12" after modifiers).',
    'Contagion Range: Battle round 2 | This battle round, your Contagion Range is 6" (to a maximum of 12" after modifiers).',
    'Contagion Range: Battle round 5 | This battle round, your Contagion Range is 9" (to a maximum of 12" after modifiers).',
  ])
  expect(told({ factionId: 'death-guard', hasAbility: () => false })).toEqual([])
})

test('weapons gain a keyword in certain battle rounds, and a round earlier with an Enhancement', () => {
  const subject = "Your T'au Empire models' ranged weapons have"
  for (const name of ["Mont'Ka", "Mont'ka"])
    expect(told({ round: 2, detachmentNames: ['Kauyon', name] })).toEqual([
      `Killing Blow: active (Battle round 2) | ${subject} [ASSAULT] this battle round.`,
    ])
  expect(told({ round: 2, detachmentNames: ['Kauyon'], enhancements: ['Exemplar of the Kauyon'] })).toEqual([
    `Patient Hunter: active (Battle round 2) | ${subject} [SUSTAINED HITS 1] this battle round (a battle round early, from Exemplar of the Kauyon).`,
  ])
})
