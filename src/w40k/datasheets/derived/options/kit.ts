/*
 * Turns weapon options and fixed equipment into the kit lists used to describe a model. A slot
 * without a real choice counts as fixed equipment, and `offersChoice` draws that line for both
 * `fixedKit` and `alwaysCarried`. The first of these keeps counts, so that kits can be compared,
 * while the second adds prices and rules for display. `startingPicks` covers the rest of a model's
 * kit, taking its counts from `held`.
 */
import { distinctBy } from '@/basics/grouping'
import type { CompModel, Composition, Datasheet, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import { fixedCountOf } from '@/w40k/lists/loadout/carriedWeapons'
import { isPickOne } from '@/w40k/lists/loadout/groups'
import { wargearItemRule } from '@/w40k/lists/loadout/kitRules'
import { costKey, optKey } from '@/w40k/lists/loadout/nameKeys'
import type { PickMap } from '@/w40k/lists/records'
import type { KitItem, OptionModel } from './records'
import { label, weaponLabel, weaponLabels } from './wording'

/** What is needed from a datasheet to show its wargear options. */
export interface OptionsContext {
  composition: Composition
  abilities: Datasheet['abilities']
  /**
   * The unit sizes for the whole card; `ModelKind.sizes` holds those for one model type.
   */
  sizes: readonly number[]
  /** The price of an item. Asking for it marks the item as shown, so that it isn't listed as an extra. */
  priced: (name: string) => number | undefined
}

export interface ModelKind {
  model: CompModel
  /** The unit sizes at which this model type can be fielded. */
  sizes: readonly number[]
  /**
   * How often each option is taken at the start, keyed by `optKey`. An option without an entry
   * isn't taken.
   */
  held: Readonly<PickMap>
}

/**
 * A pick-one slot with a single option leaves nothing to decide. Other slots count as a choice
 * even with one option, as the model may go without it.
 */
export const offersChoice = (group: WeaponGroup) => !isPickOne(group) || group.options.length > 1

/**
 * `count` is the number of items in one pick, so an option with a count of 2 that is taken twice
 * gives 4. Without a count, one pick is one item.
 */
export const kitItemOf = (option: WeaponOption, times = 1): KitItem => ({
  name: label(option.name),
  count: (option.count ?? 1) * times,
  weapons: weaponLabels(option),
})

/**
 * Returns an empty list if the slot starts empty, which `emptied` and `openedBy` rely on to
 * recognise such a slot.
 */
export const startingPicks = (group: WeaponGroup, held: Readonly<PickMap>): KitItem[] =>
  group.options.flatMap((option) => {
    const times = held[optKey(option)] ?? 0
    return times > 0 ? [kitItemOf(option, times)] : []
  })

/** What every model of the type carries, whatever it picks. */
export function fixedKit({ composition }: OptionsContext, model: CompModel): KitItem[] {
  const weapons = model.fixedWeapons.map(({ name }): KitItem => {
    const shown = weaponLabel(name)
    return { name: shown, count: fixedCountOf(composition, model, name), weapons: [shown] }
  })
  const sole = model.weaponGroups.filter((group) => !offersChoice(group)).flatMap((group) => group.options)
  const gear = (model.fixedAbilities ?? []).map(({ name }): KitItem => ({ name, count: 1, weapons: [] }))
  // The same name can come from more than one of these sources, but is listed once.
  return distinctBy([...weapons, ...sole.map((option) => kitItemOf(option)), ...gear], (item) => item.name)
}

export function alwaysCarried(card: OptionsContext, model: CompModel): OptionModel['always'] {
  const { abilities, priced } = card
  const options = model.weaponGroups.flatMap((group) => group.options)
  // Covers the options of all slots, so that a fixed weapon that is also offered as an option is
  // recognised. Such a weapon gets no price here, and `priced` isn't called for it.
  const offered = new Set(options.map((option) => costKey(option.name)))
  // Leaves out `points` only if undefined, so a price of 0 is kept, but leaves out an empty
  // `rule`.
  const item = (name: string, points: number | undefined, rule?: string) => ({
    name,
    ...(points !== undefined && { points }),
    ...(rule && { rule }),
  })
  const sole = model.weaponGroups.filter((group) => !offersChoice(group)).flatMap((group) => group.options)
  // Items with weapons get no rule text. A fixed ability uses its wargear rule if there is one,
  // and otherwise its own trimmed text.
  return distinctBy(
    [
      ...model.fixedWeapons.map(({ name }) =>
        item(weaponLabel(name), offered.has(costKey(name)) ? undefined : priced(name)),
      ),
      ...sole.map((option) =>
        item(
          label(option.name),
          priced(option.name),
          option.weapons.length ? undefined : wargearItemRule(abilities, option),
        ),
      ),
      ...(model.fixedAbilities ?? []).map((ability) =>
        item(ability.name, priced(ability.name), wargearItemRule(abilities, ability) ?? ability.text.trim()),
      ),
    ],
    ({ name }) => name,
  )
}
