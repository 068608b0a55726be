/*
 * Tests the path from a card's text to the units that may have it. The first tests check the
 * clauses that are read from a text, the next ones match single clauses against datasheets, and
 * the last one checks whole offers, where it also matters which other units the army could field.
 */
import { describe, expect, test } from 'vitest'
import { weapon } from '@/w40k/data/testing'
import { sheet } from '../testing'
import { bareRestrictionClause, restrictionClauses } from './restrictionClauses'
import {
  clausesReachWhole,
  contingentEnhancementOfferable,
  type EnhancementOfferContext,
  enhancementOfferableTo,
  unitSatisfiesClauses,
} from './restrictions'

test.each([
  ['ADEPTUS ASTARTES model only. While the bearer leads a unit, it runs.', ['adeptus astartes']],
  ['INFANTRY models (excluding EPIC HERO models) only.', ['infantry -epic_hero']],
  ['INFANTRY model only (excluding EPIC HERO or VEHICLE models).', ['infantry -epic_hero -vehicle']],
  ['Friendly CAPTAIN, LIEUTENANT model only.', ['captain/lieutenant']],
  ['INFANTRY model equipped with a storm shield only.', ['infantry +storm shield']],
  ['Models with the Deep Strike ability only.', ['+deep strike']],
  ['Chapter Master only. Shines.', ['chapter master']],
  ['The bearer only fights.', []],
  ['The bearer has 1 more Wound.', []],
  [undefined, []],
])('the restriction is read from "%s"', (text, clauses) => {
  expect(restrictionClauses(text)).toEqual(clauses)
})

// Small joining words may be in lower case, but they can't form a restriction by themselves: "of
// the" leaves no word that names anything.
test('a restriction like “Lord of War only” needs capitalised words', () => {
  expect(bareRestrictionClause('Lord of War only')).toBe('lord of war')
  expect(bareRestrictionClause('of the only')).toBeUndefined()
})

describe('matching units against restrictions', () => {
  // The weapon's name has an addition in brackets, so the cases with "+storm shield" also show
  // that a clause matches without it.
  const guard = sheet('Guard', ['Infantry'], {
    weapons: [weapon('Storm Shield (large)', 'melee')],
  })
  // The third column is what the unit carries. Undefined falls back to the weapons of the
  // datasheet, while a list replaces them, so a Guard with only a Power fist fails. A clause with
  // nothing but an exclusion admits nobody.
  test.each([
    ['infantry -epic_hero', guard, undefined, true],
    ['infantry -epic_hero', sheet('Hero', ['Infantry', 'Epic Hero']), undefined, false],
    ['captain/guards', guard, undefined, true],
    ['captain or lieutenant', guard, undefined, false],
    ['infantry +storm shield', guard, undefined, true],
    ['infantry +storm shield', guard, ['Power fist'], false],
    ['+storm shield', guard, ['storm shield'], true],
    ['-epic_hero', guard, undefined, false],
    ['adeptus astartes', guard, undefined, true],
  ])('a unit meets "%s" only with the right keywords and items', (clause, unit, carried, meets) => {
    // The faction keyword is passed as an extra word, which is why "adeptus astartes" fits a Guard
    // without it.
    expect(unitSatisfiesClauses(unit, [clause], ['Adeptus Astartes'], carried)).toBe(meets)
  })

  test('the restriction “Iron Guard” fits a unit with these words in two different keywords, unless another unit has the keyword Iron Guard', () => {
    const loose = sheet('Rider', ['Storm Guard', 'Iron Riders'])
    const reaches = (others: ReturnType<typeof sheet>[]) =>
      clausesReachWhole(loose, ['iron guard'], { extra: [], resolvers: others })
    // "Iron" comes from Iron Riders and "Guard" from Storm Guard. The loose match counts only as
    // long as no other unit has the exact keyword.
    expect(reaches([])).toBe(true)
    expect(reaches([sheet('Veteran', ['Iron Guard'])])).toBe(false)
    // Here the Rider has the exact keyword itself, so another unit with that name takes nothing
    // away from it.
    const riders = { extra: [], resolvers: [sheet('Iron Riders')] }
    expect(clausesReachWhole(loose, ['iron riders'], riders)).toBe(true)
  })
})

test('an Enhancement is offered to the units that its text names', () => {
  const captain = sheet('Captain', ['Character', 'Captain'])
  const medic = sheet('Medic', ['Character'])
  const hero = sheet('Marneus', ['Character', 'Epic Hero', 'Captain'])
  const context: EnhancementOfferContext = {
    isEpicHero: false,
    armyKw: [],
    armyPhrases: [],
    resolvers: [captain, medic],
    epicHeroes: [hero],
  }
  const forHero = { ...context, isEpicHero: true }
  expect(enhancementOfferableTo(captain, { text: 'CAPTAIN model only.' }, context)).toBe(true)
  expect(enhancementOfferableTo(medic, { text: 'CAPTAIN model only.' }, context)).toBe(false)
  // Nobody in the context is a Squig, so the restriction is ignored and the Medic may have the
  // card. Marneus is known from `epicHeroes`, so the next restriction holds.
  expect(enhancementOfferableTo(medic, { text: 'SQUIG model only.' }, context)).toBe(true)
  expect(enhancementOfferableTo(medic, { text: 'MARNEUS model only.' }, context)).toBe(false)
  expect(enhancementOfferableTo(hero, { text: 'MARNEUS model only.' }, forHero)).toBe(true)
  // Having the keyword Captain isn't enough for an Epic Hero: the card must name him, and a card
  // without a restriction doesn't.
  expect(enhancementOfferableTo(hero, { text: 'CAPTAIN model only.' }, forHero)).toBe(false)
  expect(enhancementOfferableTo(hero, { text: 'Shines.' }, forHero)).toBe(false)
  // The same card and unit give opposite results below, so `requireClause` alone decides about
  // cards without a restriction.
  const contingent = { isEpicHero: false, conferred: [], requireClause: true }
  expect(contingentEnhancementOfferable(medic, { text: 'Shines.' }, contingent)).toBe(false)
  expect(
    contingentEnhancementOfferable(medic, { text: 'Shines.' }, { ...contingent, requireClause: false }),
  ).toBe(true)
})
