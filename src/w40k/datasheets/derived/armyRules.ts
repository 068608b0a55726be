import type { ArmyRule, Datasheet, Faction } from '@/w40k/data/records'
import { memoByRecord } from '@/w40k/lists/memo'
import { carriesRuleAbility, type ExtraRow } from '../ruleScopes'

// Adds army rules to the datasheets that have them.

/** Whether the faction's cards print its army rules. If so, a unit whose card leaves a rule out doesn't have it. */
const cardsPrintArmyRules = memoByRecord((faction: Faction): boolean =>
  (faction.armyRules ?? []).some((rule) =>
    faction.units.some((datasheet) => carriesRuleAbility(datasheet.abilities, rule.name)),
  ),
)

const rowOf = ({ name, description }: Pick<ArmyRule, 'name' | 'description'>): ExtraRow => ({
  name,
  description,
  kind: 'Army',
})

interface RuledCard {
  datasheet: Datasheet
  faction: Faction | undefined
  /** The unit is in a list. A browsed datasheet shows only the rules on its own card. */
  listed: boolean
}

export function armyRuleRows(
  rules: readonly ArmyRule[],
  { datasheet, faction, listed }: RuledCard,
): ExtraRow[] {
  const details = rules.filter((rule) => rule.detail)
  const ownText = (name: string) => datasheet.abilities.find((ability) => ability.name === name)?.description
  /**
   * The text on the card if that is newer (codex previews) or the only one (some boxed forces), otherwise the rule's
   * own.
   */
  const textOf = ({ name, description }: ArmyRule): string =>
    (datasheet.codexPreview && ownText(name)) || description || ownText(name) || ''
  const printed = faction !== undefined && cardsPrintArmyRules(faction)
  const rows = rules.flatMap((rule) => {
    const selfScoped = rule.selfScoped || printed
    if (rule.detail || !(selfScoped ? carriesRuleAbility(datasheet.abilities, rule.name) : listed)) return []
    const row = rowOf({ name: rule.name, description: textOf(rule) })
    return selfScoped ? [row, ...details.filter((detail) => detail.onCards).map(rowOf)] : [row]
  })
  const carried = details.filter(
    (rule) => (rule.selfScoped || printed) && carriesRuleAbility(datasheet.abilities, rule.name),
  )
  return [...rows, ...carried.map(rowOf)]
}
