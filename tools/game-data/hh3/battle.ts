import type { HH3Battle, HH3Faction, HH3Reaction, HH3Unit, HH3UnitBody, HH3Weapon } from '@/hh3/data/records'
import { fold } from '../source/names.ts'
import { GAMBITS } from './gambits.ts'
import { CYBERTHEURGIC_RITES, POWERS } from './powers.ts'
import { at, REACTIONS } from './reactions.ts'
import { COMMON_REACTIONS, RULEBOOK } from './rulebook.ts'
import { LEGION_STATES, TACTICAS } from './tacticas.ts'
import { type Books, ruleKey } from './texts.ts'

/** What makes a unit one that can react in some way: its rules, traits, types, and the traits that its wargear gives. */
function marksOf(unit: HH3Unit, { wargear }: Books): ReadonlySet<string> {
  const carried = ({ name, modes }: HH3Weapon) => [
    ...modes.flatMap(({ traits = '' }) => traits.split(', ')),
    ...[...(wargear.get(ruleKey(name))?.text.matchAll(/\b(\w+) trait\b/g) ?? [])].map(
      ([, trait = '']) => trait,
    ),
  ]
  const inBody = (body: HH3UnitBody): string[] => [
    ...body.models.flatMap(({ statline, fixedWeapons = [], weaponGroups = [] }) => [
      ...(statline?.Type ?? '').split(/[(),]\s*/).map((type) => type.trim()),
      ...fixedWeapons.flatMap(carried),
      ...weaponGroups.flatMap(({ options }) =>
        options.flatMap(({ name, weapon }) => carried(weapon ?? { name, modes: [] })),
      ),
    ]),
    ...(body.upgrades ?? []).flatMap(({ name, weapon, group }) => [
      ...carried(weapon ?? { name, modes: [] }),
      ...(group?.options ?? []).flatMap((option) =>
        carried(option.weapon ?? { name: option.name, modes: [] }),
      ),
    ]),
    ...(body.subUnits ?? []).flatMap(inBody),
  ]
  const rules = [...unit.rules, ...(unit.conditionalRules ?? [])].map(({ name }) => ruleKey(name))
  return new Set([...rules, ...inBody(unit).map(fold)])
}

function reactionsOf(factions: readonly HH3Faction[], books: Books): HH3Reaction[] {
  const units = factions.flatMap((faction) => faction.units)
  const marks = new Map(units.map((unit) => [unit, marksOf(unit, books)]))
  return Object.entries({ ...COMMON_REACTIONS, ...REACTIONS }).map(
    ([name, { when, or, carriedBy, ...row }]) => {
      const carriers = units.filter((unit) => carriedBy?.some((mark) => marks.get(unit)!.has(fold(mark))))
      return {
        name,
        kind: 'faction',
        cost: 1,
        window: at(when),
        ...(or && { altWindow: at(or) }),
        ...row,
        ...(carriers.length && { sourceUnits: [...new Set(carriers.map((unit) => unit.name))] }),
      }
    },
  )
}

/** What the rulebook and the army lists tell of a battle. */
export const battleOf = (factions: readonly HH3Faction[], books: Books): HH3Battle => ({
  ...RULEBOOK,
  reactions: reactionsOf(factions, books),
  tacticas: TACTICAS,
  gambits: GAMBITS,
  psychic: POWERS,
  cybertheurgy: { rites: CYBERTHEURGIC_RITES },
  legionStates: LEGION_STATES,
})
