import type {
  HH3BattleRules,
  HH3Faction,
  HH3OptionGroup,
  HH3Reaction,
  HH3Unit,
  HH3UnitOrSubUnit,
  HH3Weapon,
} from '@/hh3/data/records'
import { fold } from '../source/names.ts'
import { GAMBITS } from './gambits.ts'
import { CYBERTHEURGIC_RITES, POWERS } from './powers.ts'
import { parsePhaseWindow, REACTIONS } from './reactions.ts'
import { COMMON_REACTIONS, RULEBOOK_RULES } from './rulebook.ts'
import { LEGION_TACTICAS, LEGION_UNIT_STATES } from './tacticas.ts'
import { type RuleTexts, ruleKey, wargearText } from './texts.ts'

/** The traits that an item gives to its bearer. */
const traitsOf = ({ name, modes }: HH3Weapon, books: RuleTexts): string[] => [
  ...modes.flatMap(({ traits = '' }) => traits.split(', ')),
  ...[...(wargearText(books, name)?.matchAll(/\b(\w+) trait\b/g) ?? [])].map(([, trait = '']) => trait),
]

/** Everything that a unit carries or can carry. */
const itemsIn = (body: HH3UnitOrSubUnit): HH3Weapon[] => {
  const offered = (group?: HH3OptionGroup) =>
    (group?.options ?? []).map(({ name, weapon }) => weapon ?? { name, modes: [] })
  return [
    ...body.models.flatMap(({ fixedWeapons = [], weaponGroups = [] }) => [
      ...fixedWeapons,
      ...weaponGroups.flatMap(offered),
    ]),
    ...(body.upgrades ?? []).flatMap(({ name, weapon, group }) => [
      weapon ?? { name, modes: [] },
      ...offered(group),
    ]),
    ...(body.subUnits ?? []).flatMap(itemsIn),
  ]
}

/**
 * Everything that decides which reactions a unit can make: its rules, traits and types, and the traits given by its
 * wargear.
 */
function reactionKeywordsOf(unit: HH3Unit, books: RuleTexts): ReadonlySet<string> {
  const models = [...unit.models, ...(unit.subUnits ?? []).flatMap((sub) => sub.models)]
  const types = models.flatMap(({ statline }) => (statline?.Type ?? '').split(/[(),]\s*/))
  const rules = [...unit.rules, ...(unit.conditionalRules ?? [])].map(({ name }) => ruleKey(name))
  const carried = itemsIn(unit).flatMap((item) => traitsOf(item, books))
  return new Set([...rules, ...[...types, ...carried].map((mark) => fold(mark.trim()))])
}

function reactionsOf(factions: readonly HH3Faction[], books: RuleTexts): HH3Reaction[] {
  const units = factions.flatMap((faction) => faction.units)
  const marks = new Map(units.map((unit) => [unit, reactionKeywordsOf(unit, books)]))
  const items = units.flatMap(itemsIn).map((item) => ({ ...item, traits: traitsOf(item, books).map(fold) }))
  const givers = (mark: string) =>
    items.filter(({ traits }) => traits.includes(fold(mark))).map(({ name }) => name)
  return Object.entries({ ...COMMON_REACTIONS, ...REACTIONS }).map(
    ([name, { when, or, carriedBy, ...row }]) => {
      const carriers = units.filter((unit) => carriedBy?.some((mark) => marks.get(unit)!.has(fold(mark))))
      return {
        name,
        kind: 'faction',
        cost: 1,
        window: parsePhaseWindow(when),
        ...(or && { altWindow: parsePhaseWindow(or) }),
        ...row,
        ...(carriedBy && { carriedBy: [...new Set([...carriedBy, ...carriedBy.flatMap(givers)])] }),
        ...(carriers.length && { sourceUnits: [...new Set(carriers.map((unit) => unit.name))] }),
      }
    },
  )
}

/** The battle rules from the rulebook and the army lists. */
export const battleRulesOf = (factions: readonly HH3Faction[], books: RuleTexts): HH3BattleRules => ({
  ...RULEBOOK_RULES,
  reactions: reactionsOf(factions, books),
  tacticas: LEGION_TACTICAS,
  gambits: GAMBITS,
  psychic: POWERS,
  cybertheurgy: { rites: CYBERTHEURGIC_RITES },
  legionStates: LEGION_UNIT_STATES,
})
