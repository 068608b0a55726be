import { lettersAndDigitsOf } from '@/basics/names'
import { rosterEdition } from '@/w40k/data/registry'
import { isOwnRuleRow, orderedAbilityRows } from '@/w40k/datasheets/derived/abilityRows'
import type { AbilityRow } from '@/w40k/datasheets/derived/records'
import { sheetContextOf } from '@/w40k/datasheets/derived/sheetContext'
import { ownRules } from '@/w40k/datasheets/derived/sheetRules'
import { equippedWargearNames } from '@/w40k/lists/loadout/kitRules'
import { memoByUnitAlone } from '@/w40k/lists/memoByUnit'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { unitData } from '@/w40k/lists/unitData'

// Names of the abilities that a leader and its squad bring to each other.

export type AbilityNameAndText = Pick<AbilityRow, 'name' | 'description'>

export const PAIR_LINE_MAX = 3

/**
 * Matches abilities that aren't listed for a leader and its squad: rules about building the army or about other units.
 */
const NOT_FOR_THE_PAIR = [
  /\b(?:with|carry|carrying|carries) this ability\b/i,
  /\bwarlord\b/i,
  /\b(?:can|may) (?:instead |also )?(?:be attached to|attach to|lead) this unit\b/i,
  /\btwo leader units?\b/i,
  /\bcan(?:not)? include\b/i,
  /\barmy faction\b/i,
]

/** Matches abilities that the player has to remember, because they are optional or limited in number. */
const TO_BE_USED =
  /\bonce per (?:battle(?: round)?\b|turn\s*[,)])|\byou (?:can|may) use this ability\b|\bpsychic roll\b/i

const ownAbilities = memoByUnitAlone((roster, unit): AbilityNameAndText[] => {
  const data = unitData(roster, unit)
  if (!data) return []
  const factionId = unit.alliedFactionId ?? roster.factionId
  const place = sheetContextOf({
    edition: rosterEdition(roster),
    factionId,
    unit: data,
    roster,
    rosterUnit: unit,
  })
  const equipped = equippedWargearNames(place.composition, unit.comp, place.size)
  const { innate } = ownRules(place, equipped)
  return orderedAbilityRows({ innate, extras: [], towering: false }).filter(isOwnRuleRow)
})

const pairRules = (rules: readonly AbilityNameAndText[], known: ReadonlySet<string>): AbilityNameAndText[] =>
  rules.filter(
    ({ name, description }) =>
      !known.has(lettersAndDigitsOf(name)) &&
      !/psyker level/i.test(name) &&
      !NOT_FOR_THE_PAIR.some((words) => words.test(description)),
  )

/** The leader's rules that need a decision, or all of them if none does. */
function leaderPairRules(
  rules: readonly AbilityNameAndText[],
  known: ReadonlySet<string>,
): AbilityNameAndText[] {
  const all = pairRules(rules, known)
  const used = all.filter(({ name, description }) => TO_BE_USED.test(`${name} ${description}`))
  return used.length ? used : all
}

const abilityNamesOf = (roster: Roster, units: readonly RosterUnit[]): Set<string> =>
  new Set(
    units.flatMap(
      (unit) => unitData(roster, unit)?.abilities.map(({ name }) => lettersAndDigitsOf(name)) ?? [],
    ),
  )

/** Names of the abilities that the unit brings to the unit it is attached to. */
export const abilitiesForBodyguard = (roster: Roster, unit: RosterUnit, bodyguard: RosterUnit): string[] =>
  leaderPairRules(ownAbilities(roster, unit), abilityNamesOf(roster, [bodyguard])).map(({ name }) => name)

/** Names of the abilities that the unit brings to the units attached to it. */
export const abilitiesForLeaders = (roster: Roster, unit: RosterUnit, leaders: RosterUnit[]): string[] =>
  pairRules(ownAbilities(roster, unit), abilityNamesOf(roster, leaders)).map(({ name }) => name)
