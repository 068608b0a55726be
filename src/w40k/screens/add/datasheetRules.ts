/*
 * Works out which rules a datasheet would have if it joined a list, before it is added.
 * `datasheetRulesInList` first settles which army rules are active, then splits the unit's
 * abilities into innate ones and wargear. Rules of the army, the chosen detachments and the
 * starting loadout are gathered as rows beside them.
 */
import { norm } from '@/basics/names'
import type { Datasheet, DatasheetAbility } from '@/w40k/data/records'
import { armyRulesFor, getFactionData, inactiveArmyRules, rosterEdition } from '@/w40k/data/registry'
import { armyRuleRows } from '@/w40k/datasheets/derived/armyRules'
import { ownAbilityPredicate } from '@/w40k/datasheets/derived/sheetRules'
import {
  detachmentRuleApplies,
  detachmentRuleRows,
  type ExtraRow,
  ruleAppliesToAllModels,
} from '@/w40k/datasheets/ruleScopes'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import { asItComes } from '@/w40k/lists/loadout/initialLoadout'
import { fieldedKitRules, isWargearAbility, wargearOptionAbilityNames } from '@/w40k/lists/loadout/kitRules'
import { rosterShape } from '@/w40k/lists/loadout/unitSizes'
import type { Roster } from '@/w40k/lists/records'

type RuleRow = Pick<ExtraRow, 'name' | 'description' | 'kind'>

/** The rules that a datasheet would have in a list. */
export interface DatasheetRules {
  innate: DatasheetAbility[]
  rows: RuleRow[]
}

/**
 * Just the fields needed here, so a caller can ask without a complete roster.
 */
export type ListRuleFields = Pick<Roster, 'edition' | 'factionId' | 'detachmentNames'>

export function datasheetRulesInList(
  list: ListRuleFields,
  unit: Datasheet,
  alliedFactionId?: string,
): DatasheetRules {
  const allied = alliedFactionId !== undefined
  const edition = rosterEdition(list)
  // An ally is judged by its own faction's data. The detachment names still come from the list, so
  // one counts below only if that faction offers a detachment of the same name.
  const faction = getFactionData(edition, alliedFactionId ?? list.factionId)
  const detachments = offeredDetachments(faction, {})
  const lost = inactiveArmyRules(list, faction)
  const armyRules = armyRulesFor(faction, list.detachmentNames).filter(({ name }) => !lost.has(norm(name)))
  // Inactive rules are passed along with the active ones, so that the predicate knows their names
  // too.
  const isOwn = ownAbilityPredicate([...armyRules.map(({ name }) => norm(name)), ...lost], detachments)
  const options = wargearOptionAbilityNames(unit.composition)
  const isWargear = (ability: DatasheetAbility) => isWargearAbility(ability, options)
  // Wargear abilities that pass the same test become rows below; abilities that fail it appear in
  // neither place.
  const innate = unit.abilities.filter((ability) => !isWargear(ability) && isOwn(ability))

  const rows: RuleRow[] = [
    ...armyRuleRows(armyRules, { datasheet: unit, faction, listed: true }),
    ...detachments
      .filter(({ name }) => list.detachmentNames.includes(name))
      .flatMap(({ rules = [] }) => rules)
      .filter((rule) => detachmentRuleApplies(rule, unit))
      .flatMap((rule) => detachmentRuleRows(rule, ruleAppliesToAllModels(rule, unit))),
    ...unit.abilities
      .filter((ability) => isWargear(ability) && isOwn(ability))
      .map(({ name, description }): RuleRow => ({ name, description, kind: 'Wargear' })),
  ]

  const { index, comp } = asItComes(unit, allied, {
    edition,
    factionId: alliedFactionId ?? list.factionId,
  })
  const { composition, size } = rosterShape(unit, index, allied)
  // Names are compared in normalised form, so a rule from the loadout isn't listed again when it
  // already stands among the abilities or rows.
  const known = new Set([...innate, ...rows].map(({ name }) => norm(name)))
  // A unit without a composition adds no kit rules.
  const kit = composition ? fieldedKitRules({ composition, comp, size }, unit.abilities) : []
  for (const { name, text } of kit) {
    if (!known.has(norm(name))) rows.push({ name, description: text, kind: 'Wargear' })
  }
  return { innate, rows }
}
