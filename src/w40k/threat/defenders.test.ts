/*
 * Checks how a unit's saves, Toughness and Stealth are worked out before attacks on it are
 * resolved. Most tests build a small datasheet, wrap it in a one-unit force with `forceOf` and
 * read the result of `defenderProfile`; the first also passes that through `defenderInput` into
 * the dice engine. Others look up real faction data by name and go through `resolveSide`, so they
 * depend on those records being there. Throughout, a save or Feel No Pain of 7 means that there is
 * none.
 */
import { expect, test } from 'vitest'
import type { Datasheet } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { datasheet, group, model, unit as models, option } from '@/w40k/data/testing'
import { crusadeCard, entry, list } from '@/w40k/lists/testing'
import { defenderInput, defenderProfile } from './defenders'
import { constant } from './dice/distributions'
import { resolveAttacks } from './dice/engine'
import { readSavesFromRuleText } from './saveTexts'
import { resolveSide, type SideForce } from './sides'
import { blankSide, NO_PICK } from './state'

const line = { label: '', M: '6"', T: '4', Sv: '4+', W: '1', Ld: '7+', OC: '1', base: '' }

/**
 * The force has a single unit, so nothing is attached and the saves conferred by leaders stay out
 * of play. `more` overrides fields of the list entry, such as `crusade` or `comp`.
 */
function forceOf(sheet: Datasheet, more: Parameters<typeof entry>[1] = {}): SideForce {
  const own = entry(sheet.id, more)
  const roster = list([own])
  // The sheet, the force and the unit share one roster and one entry. `majorityRule` looks for
  // army rules only if the sheet has a roster.
  const sheetOf = { data: sheet, roster, rosterUnit: own }
  const units: SideForce['units'] = [
    { factionId: 'orks', unit: sheet, entry: own, sheet: sheetOf, character: false },
  ]
  return { edition: '11e', factionId: 'orks', roster, units }
}

const ability = (name: string, description: string) => ({ name, description })

test('in melee, a unit uses its general invulnerable save, not the better one against ranged attacks', () => {
  const sheet = datasheet('guard', {
    statlines: [line],
    composition: models([{ ...model('Guard'), min: 10, max: 10 }]),
    pricing: [{ models: 10, points: 100 }],
    abilities: [ability('Invulnerable Save', '5+, and 4+ against ranged attacks.')],
  })
  const profile = defenderProfile(forceOf(sheet))
  // AP -3 turns the 4+ Save into a 7+, so only the invulnerable save can stop a wound and the
  // result shows which one was used.
  const blades = {
    name: 'blade',
    count: 15,
    attacks: constant(1),
    skill: 3,
    strength: 5,
    ap: -3,
    damage: constant(1),
    kind: 'melee' as const,
  }
  const damage = resolveAttacks([blades], defenderInput(profile, 'melee')).expEffectiveDamage
  // Hits on 3+, wounds on 3+ and a failed 5+ save give 15 × 2/3 × 2/3 × 2/3 = 4.4444. The expected
  // value is slightly lower because damage beyond the ten one-wound models is lost. A 4+ save
  // would give about 3.33.
  expect(damage).toBeCloseTo(4.443759, 6)
  expect(defenderInput(profile, 'ranged').perModel?.[0]?.invuln).toBe(4)
})

test('a unit defends with the saves that it has earned in its Crusade', () => {
  const sheet = datasheet('wagon', {
    statlines: [line],
    abilities: [ability('Invulnerable Save', '6+')],
  })
  const crusade = crusadeCard({ honours: [{ name: 'Blessed Hull' }, { name: 'Bio-acid Burns' }] })
  const [wagon] = defenderProfile(forceOf(sheet, { crusade })).models
  // The earned 5+ replaces the printed 6+, since the lower roll is the better save.
  expect(wagon).toMatchObject({ invuln: { ranged: 5, melee: 5 }, fnp: { damage: 5 } })

  const mob = forceOf(datasheet('mob', { statlines: [line] }))
  const earned = crusadeCard({ honours: [{ name: 'Battle-scarred Resistance' }] })
  const boss = forceOf(datasheet('boss', { statlines: [line] }), { crusade: earned })
  // The mob has no Crusade card of its own. Its 6 comes from `wearLeaderSaves`, which collects the
  // family saves of all units in the force and gives them to every model, whichever unit earned
  // them.
  const { models: led } = defenderProfile({ ...mob, units: [mob.units[0], ...boss.units] })
  expect(led.map(({ fnp }) => fnp.damage)).toEqual([6, 6])
})

test('a unit with mixed Toughness uses the highest, and its toughest models are hit last', () => {
  const sheet = datasheet('mob', {
    statlines: [
      { ...line, label: 'Boss', T: '4' },
      { ...line, label: 'Trooper', T: '5' },
    ],
    composition: models([
      { ...model('Boss'), min: 1, max: 1 },
      { ...model('Trooper'), min: 4, max: 4 },
    ]),
    pricing: [{ models: 5, points: 100 }],
  })
  const { toughness, notes, models: track } = defenderProfile(forceOf(sheet))
  // The single note tells the player that Toughness is mixed, and the track has one entry per
  // model: 1 + 4 = 5.
  expect([toughness, notes.length, track.length]).toEqual([5, 1, 5])
  // The rule is recognised by its description, which has "majority" and "Toughness" in one
  // sentence. Four of the five models have T5, so both paths give 5 and only the text of the note
  // shows which was taken.
  const ruled = { ...sheet, abilities: [ability('Mob Rule', "Use the majority's Toughness.")] }
  expect(defenderProfile(forceOf(ruled)).notes).toEqual(["mixed Toughness: Mob Rule uses the majority's, T5"])
})

test('a kill team uses the Toughness that most of its models have', () => {
  const { id } = getFactionData('11e', 'imperial-agents')!.units.find(
    ({ name }) => name === 'Aquila Kill Team',
  )!
  const setup = { ...blankSide(), factionId: 'imperial-agents', unitId: id }
  const { toughness, notes } = defenderProfile(resolveSide(setup, [], '11e')!.side.force)
  expect({ toughness, notes }).toEqual({
    toughness: 5,
    notes: ["mixed Toughness: Kill Team uses the majority's, T5"],
  })
})

test('a shield that is printed both in the statline and as wargear protects only its bearer', () => {
  const shield = option('Shield', { weapons: [], grantsAbility: ['Shield'] })
  const bearer = model('Bearer', [group('kit', [shield])], { min: 1, max: 1 })
  const sheet = datasheet('guard', {
    statlines: [
      { ...line, label: 'Guard' },
      { ...line, label: 'Bearer', InvSv: '4+' },
    ],
    composition: models([{ ...model('Guard'), min: 4, max: 4 }, bearer]),
    pricing: [{ models: 5, points: 100 }],
    abilities: [{ ...ability('Shield', 'The bearer has a 4+ invulnerable save.'), wargearConditional: true }],
  })
  const saves = (of: Datasheet) => defenderProfile(forceOf(of)).models.map(({ invuln }) => invuln.melee)
  // Larger blocks come first, so the Bearer's own block is last, while saves from wargear go to
  // the front of the track. `isCarried` drops the printed 4+ from that block; otherwise the shield
  // would count twice, as 4, 7, 7, 7, 4.
  expect(saves(sheet)).toEqual([4, 7, 7, 7, 7])
  // With a 5+ for the whole unit, the Bearer's block falls back to that 5+ instead of to no save.
  const fields = { ...sheet, abilities: [...sheet.abilities, ability('Invulnerable Save', '5+')] }
  expect(saves(fields)).toEqual([4, 5, 5, 5, 5])
})

test('wargear gives a unit Stealth only if all its models carry it', () => {
  const veil = option('Veil', { weapons: [], grantsAbility: ['Stealth'] })
  const sheet = datasheet('riders', {
    statlines: [line],
    composition: models([model('Rider', [group('kit', [veil], { kind: 'optional' })], { min: 3 })]),
    pricing: [{ models: 3, points: 75 }],
    abilities: [{ ...ability('Stealth', ''), wargearConditional: true }],
  })
  const hidden = (Veil: number) =>
    defenderProfile(forceOf(sheet, { comp: { counts: { Rider: 3 }, weapons: { Rider: { Veil } } } }))
      .stealthCover
  // Two bearers among three riders are too few, as the number of bearers must reach the unit's
  // size.
  expect([hidden(0), hidden(2), hidden(3)]).toEqual([false, false, true])
})

test.each<[string, string, object]>([
  ['Feel No Pain 5+', '', { unit: { fnp: { damage: 5 } } }],
  [
    'Hood',
    'This unit has Feel No Pain 4+ against psychic attacks and mortal wounds.',
    { unit: { fnp: { damage: 7, mortals: 4, psychic: 4 } } },
  ],
  [
    'Resilience',
    'Against mortal wounds, this unit has the Feel No Pain 4+ ability.',
    { unit: { fnp: { damage: 7, mortals: 4 } } },
  ],
  [
    'Shield',
    'The bearer has a 4+ invulnerable save, but loses the GRENADES keyword.',
    { model: { invuln: { ranged: 4, melee: 4 } } },
  ],
  [
    'Crest',
    "A 5+ invulnerable save protects every model in the bearer's unit.",
    { unit: { invuln: { melee: 5 } } },
  ],
  [
    'Bodyguard',
    'OFFICER models in the same unit as this model have Feel No Pain 4+.',
    { unit: { fnp: { damage: 7 } } },
  ],
  [
    'Duty',
    'This model has Feel No Pain 4+ while it is within range of an objective marker.',
    { model: { fnp: { damage: 7 } }, sometimes: 4 },
  ],
  [
    'Crown',
    'While the bearer leads a unit, models in that unit have a 5+ invulnerable save.',
    { unit: { invuln: { ranged: 7 } } },
  ],
])('the saves of "%s" are read from its text: %s', (name, text, saves) => {
  // The match is partial, so each row lists only the values that matter to it. `sometimes` holds a
  // conditional Feel No Pain, which is reported in a note and not applied.
  expect(readSavesFromRuleText({ name, text })).toMatchObject(saves)
})

test('a side has the Enhancement that its list gives, the one that the player picked, or none', () => {
  const faction = getFactionData('11e', 'necrons')!
  // At least two Enhancements are needed, one for the list and a different one for the player to
  // pick.
  const detachment = faction.detachments!.find(({ enhancements = [] }) => enhancements.length > 1)!
  const [first, second] = detachment.enhancements!
  const lord = faction.units.find(({ name }) => name === 'Overlord')!
  const carrying = entry('lord', { unitId: lord.id, enhancementName: first!.name })
  const army = list([carrying], { factionId: 'necrons', detachmentNames: [detachment.name] })
  const setup = { ...blankSide(), source: 'roster' as const, rosterId: army.id, unitUid: 'lord' }
  const carried = (enhancementName?: string) =>
    resolveSide({ ...setup, enhancementName }, [army], '11e')!.side.force.units[0].entry.enhancementName
  // Without a pick the list's choice stands, a pick overrides it, and `NO_PICK` removes it, which
  // differs from leaving the field undefined.
  expect([carried(), carried(second!.name), carried(NO_PICK)]).toEqual([first!.name, second!.name, undefined])
  // Switching an effect on keeps the same force object, so that results cached for it stay valid.
  const switched = resolveSide({ ...setup, activeStrats: ['x'] }, [army], '11e')!
  // `toBe` compares identity, so an equal copy of the force would fail here.
  expect(switched.side.force).toBe(resolveSide(setup, [army], '11e')!.side.force)
  expect(resolveSide({ ...setup, unitUid: 'gone' }, [army], '11e')).toBeNull()
  // Plain objects inherit a property named `constructor`, so a bare lookup by this id would find
  // something. It must count as an unknown faction.
  expect(resolveSide({ ...blankSide(), factionId: 'constructor', unitId: 'x' }, [], '11e')).toBeNull()
})
