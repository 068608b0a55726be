import type { ArmyRule, Datasheet, Faction } from '@/w40k/data/records'
import { memoByRecord } from '@/w40k/lists/memo'
import { carriesRuleAbility, type ExtraRow } from '../ruleScopes'

/** The rules of the army on the datasheets that have them. */

/** Where cards print the rules of their army, those that leave one out are without it. */
const cardsPrintThem = memoByRecord((faction: Faction): boolean =>
  (faction.armyRules ?? []).some((rule) =>
    faction.units.some((unit) => carriesRuleAbility(unit.abilities, rule.name)),
  ),
)

const rowOf = ({ name, description }: Pick<ArmyRule, 'name' | 'description'>): ExtraRow => ({
  name,
  description,
  kind: 'Army',
})

/** `listed` tells a unit of a list from a datasheet that is browsed, which shows only rules of its own card. */
export function armyRuleRows(
  rules: readonly ArmyRule[],
  unit: Datasheet,
  faction: Faction | undefined,
  listed: boolean,
): ExtraRow[] {
  const details = rules.filter((rule) => rule.detail)
  const ownText = (name: string) => unit.abilities.find((ability) => ability.name === name)?.description
  /** A preview's card words the rule anew; a boxed force may have a rule of its own. */
  const textOf = ({ name, description }: ArmyRule): string =>
    (unit.codexPreview && ownText(name)) || description || ownText(name) || ''
  const printed = faction !== undefined && cardsPrintThem(faction)
  const rows = rules.flatMap((rule) => {
    const selfScoped = rule.selfScoped || printed
    if (rule.detail || !(selfScoped ? carriesRuleAbility(unit.abilities, rule.name) : listed)) return []
    const row = rowOf({ name: rule.name, description: textOf(rule) })
    return selfScoped ? [row, ...details.filter((detail) => detail.onCards).map(rowOf)] : [row]
  })
  const carried = details.filter(
    (rule) => (rule.selfScoped || printed) && carriesRuleAbility(unit.abilities, rule.name),
  )
  return [...rows, ...carried.map(rowOf)]
}
