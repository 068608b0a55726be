/*
 * Gathers what can be shown about one wargear option: the rules it grants, the effect of a rite,
 * and a text. Grants and rites are matched against the option's name on each computation, while
 * the text falls back on three indexes that are built from the game data on first use. Names meet
 * as `comparableName` folds them, here and in the indexes, so both sides must go through it.
 * Results are memoized by data, then by unit and option.
 */
import { distinctBy } from '@/basics/grouping'
import { memoize, memoizePair } from '@/basics/memoize'
import type { HH3Data, HH3Option, HH3Rule, HH3Unit } from '../data/records'
import { comparableName } from '../lists/names'

// Finds the rules of a wargear option by its name in the game data, so that players see them while they choose.

export interface GrantedRule {
  name: string
  description: string
}

export interface OptionDetail {
  text?: string
  /** Rules, powers and gambits that come with the option. */
  grants: readonly GrantedRule[]
  /** The effect of the option, if it is a rite. */
  rite?: string
}

/** Maps each name to its first text. */
function textsByName(entries: Iterable<readonly [name: string, text: string | undefined]>) {
  const texts = new Map<string, string>()
  for (const [name, text] of entries) {
    // An entry without a text claims no key, so a later entry of the same name that has one can
    // still fill it.
    const key = text ? comparableName(name) : ''
    if (text && !texts.has(key)) texts.set(key, text)
  }
  return texts
}

const unitsOf = (data: HH3Data) => data.factions.flatMap((faction) => faction.units)

/**
 * A unit's own rules come before those of its sub-units and its conditional rules, so their
 * wording wins if a name repeats.
 */
const ruleTexts = memoize((data: HH3Data) =>
  textsByName(
    unitsOf(data).flatMap((unit) =>
      [
        ...unit.rules,
        ...(unit.subUnits ?? []).flatMap((sub) => sub.rules ?? []),
        ...(unit.conditionalRules ?? []).filter((rule) => !rule.hides),
      ].map((rule: HH3Rule) => [rule.name, rule.description] as const),
    ),
  ),
)

const wargearTexts = memoize((data: HH3Data) =>
  textsByName(
    unitsOf(data)
      .flatMap((unit) => unit.upgrades ?? [])
      .flatMap((upgrade) => upgrade.group?.options ?? [])
      .map((option) => [option.name, option.wargearText] as const),
  ),
)

/** Texts of sub-factions and of legion rules, since both can be offered as options, too. */
const armyTexts = memoize(({ forceSystem, battle }: HH3Data) =>
  textsByName(
    [
      ...(forceSystem?.subFactions ?? []).flatMap((system) => system.options),
      ...(battle?.tacticas ?? []).flatMap((tactica) => tactica.rules),
    ].map(({ name, effect }) => [name, effect] as const),
  ),
)

function detailOf(data: HH3Data, unit: HH3Unit, option: HH3Option): OptionDetail {
  const key = comparableName(option.name)
  const { psychic = [], gambits = [], cybertheurgy } = data.battle ?? {}

  // The option must be the rule's sole condition. A rule that needs the option and something else
  // is left out, since taking the option wouldn't be enough to gain it.
  const conditional = (unit.conditionalRules ?? [])
    .filter(({ hides, when }) => !hides && when.option !== undefined && Object.keys(when).length === 1)
    .filter(({ when }) => comparableName(when.option!) === key)
    .map(({ name, description = '' }) => ({ name, description }))
  const disciplines = [...psychic, ...gambits]
    .filter(({ discipline }) => discipline !== undefined && comparableName(discipline) === key)
    .map(({ name, effect }) => ({ name, description: effect }))
  // Entries without a description go first, so that none of them can stand in for a described one
  // of the same name.
  const grants = distinctBy(
    [...conditional, ...disciplines].filter(({ description }) => description),
    ({ name }) => comparableName(name),
  )

  const rite = cybertheurgy?.rites?.find(({ name, pinName }) =>
    [name, pinName].some((own) => own !== undefined && comparableName(own) === key),
  )?.effect
  // A function, so that the indexes are neither built nor searched when the option explains
  // itself.
  const found = () => armyTexts(data).get(key) ?? wargearTexts(data).get(key) ?? ruleTexts(data).get(key)
  // The option's own text wins, and an empty one counts as missing. A weapon or a rite stops the
  // search by name, as there is already something to show.
  const text = option.wargearText || (option.weapon || rite ? undefined : found())
  return { grants, ...(text && { text }), ...(rite && { rite }) }
}

const cachedDetails = memoize((data: HH3Data) =>
  memoizePair((unit: HH3Unit, option: HH3Option) => detailOf(data, unit, option)),
)

export const optionDetail = (data: HH3Data, unit: HH3Unit, option: HH3Option): OptionDetail =>
  cachedDetails(data)(unit, option)
