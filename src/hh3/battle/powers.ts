/*
 * Turns a set of names into what a unit can do: a psychic power is granted by the name of its
 * discipline, a rite by its own name, and gambits are looked up from the same set. The exported
 * functions differ in how they gather those names: from a unit's place in a force, from its
 * unchanged profile, or from options it could still take. All of them then go through the same
 * matching.
 */
import type { HH3Allegiance, HH3ConditionalRule, HH3Data, HH3Unit } from '../data/records'
import { legionOfUnit } from '../lists/force'
import { gateAllows, primarchsIn, withoutBarredWeapons } from '../lists/gates'
import { groupsOf, isStandardWargear, untouchedDefaults } from '../lists/optionGroups'
import type { RuleEntry } from '../lists/rulesInEffect'
import type { UnitInSlot } from '../lists/unitInSlot'
import { abilitySourcesOf } from './abilitySources'
import { gambitsFor, type HH3Gambit } from './challenges'
import { powersFor } from './psychic'
import { modelsOf } from './unitModels'

/** What a unit can do in battle besides its special rules. */
export interface Powers {
  /** Psychic powers and cybertheurgic rites, as rules that name their source. */
  rules: RuleEntry[]
  gambits: HH3Gambit[]
}

/**
 * Without a `side`, powers of both allegiances are kept; only `powersInSlot` knows the force's
 * allegiance.
 */
function powersBy(data: HH3Data, unit: HH3Unit, gifts: ReadonlySet<string>, side?: HH3Allegiance): Powers {
  const { battle } = data
  const psychic = powersFor(battle, gifts, side).map(({ name, discipline, effect }) => ({
    name,
    description: effect,
    ...(discipline !== unit.name && { source: discipline }),
  }))
  const rites = (battle?.cybertheurgy?.rites ?? [])
    .filter(({ name }) => gifts.has(name))
    .map(({ name, effect }) => ({ name, description: effect }))
  const gambits = gambitsFor(data, unit, gifts).filter(({ via }) => via !== 'core')
  return { rules: [...psychic, ...rites], gambits }
}

export function powersInSlot(seat: UnitInSlot): Powers {
  const { data, force, detachment, fill } = seat
  // The reduced unit must also replace the one in `seat` below, or barred weapons would still
  // count as sources.
  const unit = withoutBarredWeapons(seat.unit, primarchsIn(data, force))
  const legion = legionOfUnit(data, force, detachment, fill)
  return powersBy(data, unit, abilitySourcesOf({ ...seat, unit }, legion), force.allegiance)
}

/** The powers that a unit has from the start, in any army. */
export function printedPowers(data: HH3Data, unit: HH3Unit): Powers {
  const wargear = modelsOf(unit).flatMap(({ fixedWeapons = [] }) => fixedWeapons)
  const usual = untouchedDefaults(unit, undefined).map(({ option }) => option)
  return powersBy(data, unit, new Set([unit, ...wargear, ...usual, ...unit.rules].map(({ name }) => name)))
}

/** The powers that a unit can get from the options open to its Legion. */
export function powersFromOptions(
  data: HH3Data,
  unit: HH3Unit,
  legion: string | undefined,
): HH3ConditionalRule[] {
  // Group and option must both pass: an option open to the Legion doesn't count inside a group
  // that is closed to it.
  const offered = groupsOf(unit).flatMap(({ group }) =>
    group.options.filter(
      (option) =>
        !isStandardWargear(group, option.name) && [group, option].every((node) => gateAllows(node, legion)),
    ),
  )
  const { rules } = powersBy(data, unit, new Set(offered.map(({ name }) => name)))
  // A rite has no `source`, since it was matched by its own name, so that name is also the option
  // to take. A power names its discipline instead.
  return rules.map(({ name, description, source: option = name }) => ({
    name,
    description,
    when: { option },
  }))
}
