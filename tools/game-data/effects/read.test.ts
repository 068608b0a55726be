import { describe, expect, test } from 'vitest'
import { measureCpuTime } from '@/platform/testing/measureCpuTime'
import type { FoundEffect, RuleKind } from './found'
import { readText } from './read'
import { extraRuleOptionsIn, keywordsGrantedIn, stratagemEffect } from './rules'

/** An effect as a few words: when it is on, then what it changes. */
function brief({
  specs,
  auto,
  onCharge,
  standing,
  exclusiveKey,
  choice,
  defenderIf,
  ledIf,
  scope,
}: FoundEffect): string {
  const mode = auto
    ? 'always'
    : onCharge
      ? 'charge'
      : standing
        ? 'standing'
        : exclusiveKey
          ? `choice ${choice}`
          : 'switch'
  const tests = { ...(defenderIf && { defenderIf }), ...(ledIf && { ledIf }), ...(scope && { scope }) }
  const changes = specs.map(({ side, assumes, ...numbers }) => `${side} ${JSON.stringify(numbers)}`)
  return [mode, ...(Object.keys(tests).length ? [JSON.stringify(tests)] : []), ...changes]
    .join(' ')
    .replace(/"/g, '')
}

const read = (text: string, kind: RuleKind = 'ability', weapons: string[] = []) =>
  readText(text, kind, weapons).effects.map(brief)

test.each<[text: string, effects: string[]]>([
  [
    'Re-roll Wound rolls of 1 for attacks made by this unit; if the target is within range of an objective marker, re-roll the Wound roll instead.',
    ['always attack {rerollWound:ones}', 'switch attack {rerollWound:failed}'],
  ],
  [
    'Melee weapons of the bearer have +1 A. Once it has lost a wound, they have +3 A instead.',
    ['always attack {scopeKind:melee,attacksDelta:1}', 'switch attack {scopeKind:melee,attacksDelta:2}'],
  ],
  [
    'Attacks made by this unit have +1 to Hit rolls while it is below its Starting Strength, and +1 to Wound rolls as well while it is Below Half-strength.',
    [
      'choice it is below its Starting Strength attack {hitMod:1}',
      'choice it is Below Half-strength attack {hitMod:1,woundMod:1}',
    ],
  ],
  [
    'Melee attacks made by this model have [LANCE] if it made a Charge move this turn.',
    ['charge attack {scopeKind:melee,addKeywords:[LANCE]}'],
  ],
  [
    'Attacks made by this unit have [LETHAL HITS] against units (excluding MONSTER and VEHICLE units).',
    ['always {defenderIf:{noneKeywords:[MONSTER,VEHICLE]}} attack {addKeywords:[LETHAL HITS]}'],
  ],
  [
    'Attacks made by this unit have +1 AP while it has 10 or more models, and +1 S against ORKS units with five or more models.',
    [
      'always attack {unitIf:{minModels:10,text:while it has 10 or more models},improveAp:1}',
      'always {defenderIf:{anyKeywords:[ORKS],minModels:5}} attack {strengthDelta:1}',
    ],
  ],
  [
    'Attacks made by this unit have +1 to Hit rolls if the target is not Below Half-strength.',
    ['standing attack {hitMod:1}'],
  ],
  [
    'While this model leads an EMBER GUARD unit, attacks made by that unit have +1 AP.',
    ['always {ledIf:{anyKeywords:[EMBER GUARD]}} attack {improveAp:1}'],
  ],
  [
    'Re-roll Hit rolls of 1 for attacks made by this unit; if the target has neither the IMPERIUM nor the CHAOS keyword, re-roll the Hit roll instead.',
    [
      'always attack {rerollHit:ones}',
      'always {defenderIf:{noneKeywords:[IMPERIUM,CHAOS]}} attack {rerollHit:failed}',
    ],
  ],
  [
    'Ranged attacks made by this model have +1 to Hit rolls if the target cannot Fly.',
    ['always {defenderIf:{noneKeywords:[Fly]}} attack {scopeKind:ranged,hitMod:1}'],
  ],
  [
    'While a friendly ORKS unit is within 6" of this model, melee attacks made by that unit have +1 A.',
    ['standing {scope:{phrases:[ORKS]}} attack {scopeKind:melee,attacksDelta:1}'],
  ],
  [
    'Attacks made by friendly ORKS units within 6" of this model have +1 AP if the target is Battle-shocked.',
    ['switch {scope:{phrases:[ORKS]}} attack {improveAp:1}'],
  ],
  ['Attacks made by other friendly ORKS units within 6" of this model have +1 AP.', []],
  [
    'This unit re-rolls Wound rolls of 1, or any Wound roll while it is within range of an objective marker.',
    ['always attack {rerollWound:ones}', 'switch attack {rerollWound:failed}'],
  ],
  ['This unit has the Feel No Pain 5+ ability against psychic attacks.', ['always defense {fnpVsPsychic:5}']],
  [
    'Against mortal wounds, this unit has the Feel No Pain 4+ ability.',
    ['always defense {fnp:4,fnpMortalsOnly:true}'],
  ],
  [
    'Melee attacks made by this unit have +1 S and +1 AP. While it is Blessed, they have +2 S and +2 AP instead.',
    [
      'always attack {scopeKind:melee,strengthDelta:1,improveAp:1}',
      'switch attack {scopeKind:melee,strengthDelta:1,improveAp:1}',
    ],
  ],
  [
    'In your Shooting phase, after this unit has shot, pick one enemy unit that it hit. That unit is suppressed while this unit is on the battlefield: subtract 1 from Hit rolls for its attacks.',
    ['switch defense {defHitMod:-1}'],
  ],
  [
    'When you use the Fire Overwatch Stratagem on this unit, its attacks hit on unmodified rolls of 5+, or of 4+ while it is Blessed.',
    ['always attack {scopeKind:ranged,overwatchOn:5}', 'switch attack {scopeKind:ranged,overwatchOn:4}'],
  ],
  [
    'This model can re-roll the dice for the Attacks of a weapon. Once it has lost a wound, it has no invulnerable save.',
    ['always attack {rerollAttacks:true}', 'switch defense {losesInvuln:now}'],
  ],
])(
  'a rules text is turned into the effects that the simulator applies to the unit with the rule: %s',
  (text, effects) => {
    expect(read(text)).toEqual(effects)
  },
)

test('a rule that turns a roll into a 6 changes only one roll, and doesn’t apply to models that the rule excludes', () => {
  const text =
    'Once per turn, you can turn one Hit roll, Wound roll or saving throw of a model in this unit into an unmodified 6. CHARACTER models cannot use this.'
  const [spec] = readText(text, 'ability').effects.flatMap(({ specs }) => specs)
  const expected = { rerollOne: [['hit', 'wound']], intoSix: true, memberNoneKeywords: ['CHARACTER'] }
  expect(spec).toMatchObject(expected)
})

test('“the other CHARACTER models” excludes the model that has the rule', () => {
  const text = 'The other CHARACTER models in this unit have Feel No Pain 4+.'
  expect(readText(text, 'ability').effects).toMatchObject([{ memberScoped: true, ownerExcluded: true }])
})

describe('effects that a player decides about', () => {
  test.each([
    'Once per battle, when this unit is picked to fight, its melee attacks have [LANCE] until the end of the phase.',
    'Once per battle, at the start of the Fight phase, this unit can use this ability. Until the end of the phase, its melee attacks have [LANCE].',
  ])('an effect that a player decides about gets a switch: %s', (text) => {
    expect(read(text)).toEqual(['switch attack {scopeKind:melee,addKeywords:[LANCE]}'])
  })

  test('only one of a rule’s named options can be on, unless the rule lets the player choose two', () => {
    const text =
      'At the start of the Fight phase, choose one of the following.\nSeeking Shriek: Until the end of the phase, attacks made by this unit have [IGNORES COVER].\nPiercing Shriek: Until the end of the phase, attacks made by this unit have +1 AP.'
    expect(read(text)).toEqual([
      'choice Seeking Shriek attack {addKeywords:[IGNORES COVER]}',
      'choice Piercing Shriek attack {improveAp:1}',
    ])
    expect(read(text.replace('\n', '\nThis unit cannot Fall Back.\n'))).toEqual(read(text))
    expect(read(text.replace('one of', 'two of'))).toEqual([
      'switch attack {addKeywords:[IGNORES COVER]}',
      'switch attack {improveAp:1}',
    ])
  })
})

describe('a text is read whole or not at all', () => {
  test.each([
    'Melee attacks made by this unit have +1 S. They have +1 A for every 5 models in it.',
    'Melee attacks made by this unit have +1 S, and wobble on unmodified Hit rolls of 2+.',
    'Attacks made by this unit have +1 to Hit rolls. The same goes for friendly units near it.',
    'Re-roll Wound rolls for ranged attacks made by this unit against INFANTRY units, and for its melee attacks against VEHICLE units.',
  ])('if part of a text isn’t understood, none of its effects are used: %s', (text) => {
    const { effects, support, unread } = readText(text, 'ability')
    expect([effects, support]).toEqual([[], []])
    expect(unread).toHaveLength(1)
  })

  test('a weapon is recognised by its name, and a keyword by its capitals', () => {
    const text = "While it is Empowered, this model's storm lance weapons have [RAPID FIRE 2]."
    expect(read(text, 'ability', ['storm lance'])).toEqual([
      'switch attack {weaponIf:{nameIncludes:[storm lance]},addKeywords:[RAPID FIRE 2]}',
    ])
  })
})

test.each([
  [
    'Friendly ORKS units re-roll Hit rolls of 1 for attacks that target it.',
    'switch {scope:{phrases:[ORKS]}} attack {rerollHit:ones}',
  ],
  [
    'That unit cannot have the Benefit of Cover until the end of the phase.',
    'switch attack {scopeKind:ranged,addKeywords:[IGNORES COVER]}',
  ],
])('help for other units doesn’t apply to the unit itself: %s', (help, lent) => {
  const text = `In your Shooting phase, after this unit has shot, pick one enemy unit that it hit. ${help}`
  const { effects, support } = readText(text, 'ability')
  expect(effects).toEqual([])
  expect(support.map(brief)).toEqual([lent])
  expect(support[0]!.specs[0]!.assumes).toEqual(['the target is the enemy unit picked'])
})

describe('stratagems', () => {
  const effectOf = (text: string) => stratagemEffect(readText(text, 'stratagem'), text)

  test('an effect that requires a keyword replaces the one that doesn’t', () => {
    const specs = effectOf(
      'Re-roll Hit rolls of 1 for attacks made by your unit. If your unit has the HALO OVERRIDE keyword, re-roll the Hit roll for attacks made by your unit instead.',
    )!.specs
    expect(
      specs.map(({ rerollHit, unitIf }) => [rerollHit, unitIf?.noneKeywords ?? unitIf?.anyKeywords]),
    ).toEqual([
      ['ones', ['HALO OVERRIDE']],
      ['failed', ['HALO OVERRIDE']],
    ])
  })

  test('a choice between two weapon keywords gives two options, and a keyword that only works against certain targets lists them', () => {
    expect(
      effectOf('Melee attacks made by your unit have [LANCE] or [LETHAL HITS], as you choose.')!.options,
    ).toHaveLength(2)
    const [spec] = effectOf(
      'Attacks made by your unit have [LETHAL HITS] against MONSTER and VEHICLE units.',
    )!.specs
    expect(spec!.addKeywords).toEqual(['LETHAL HITS: MONSTER/VEHICLE'])
  })

  test('an effect with its own condition becomes an option that also includes the unconditional effects', () => {
    const { options = [] } = effectOf(
      'Attacks made by your unit have +1 S. If you spend 1YP, they have +1 AP as well.',
    )!
    expect(options.map(({ label, specs }) => [label, specs.map((spec) => spec.improveAp ?? 0)])).toEqual([
      ['', [0]],
      ['you spend 1YP', [0, 1]],
    ])
    const charging = effectOf(
      'Melee attacks made by your unit have +1 S. If your unit made a Charge move this turn, they have [LANCE] as well.',
    )!
    expect(charging.options!.map(({ specs }) => specs.length)).toEqual([1, 2])
  })

  test('keywords and extra picks that a stratagem gives are found', () => {
    expect(
      keywordsGrantedIn('Your unit has the SYNAPSE keyword until your next Command phase.').grants,
    ).toEqual({
      keywords: ['Synapse'],
      lasts: true,
    })
    expect(keywordsGrantedIn('If it is big, your unit has the SYNAPSE keyword.')).toEqual({})
    const picks =
      'Then pick one augmentation from the Bile Works Detachment rule, beside any that it has already.'
    expect(extraRuleOptionsIn(picks).extraPicks).toEqual({ rule: 'Bile Works', extra: 1 })
  })
})

test('long texts that almost match are still read quickly', () => {
  const texts = [
    'FRIENDLY ',
    'attacks made by friendly ',
    'while this model leads a ',
    'FRIENDLY, ',
    'Hit rolls and ',
  ].map((part) => `Re-roll Hit rolls of 1 for ${part.repeat(5000 / part.length)}`)
  const reading = measureCpuTime(() => {
    for (const text of texts) readText(text, 'ability')
  })
  expect(reading).toBeLessThan(50 * 10 * texts.length)
})
