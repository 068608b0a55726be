/*
 * Works out how many models may take a wargear option and puts shared allowances into words. A cap
 * names its options by model, option and sometimes group; `names` matches these entries to the
 * composition, and the other functions build on that match. Numbers are resolved for a given unit
 * size, since size rules can change a cap.
 */
import { distinctBy, groupBy } from '@/basics/grouping'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { CompModel, Composition, SharedCap, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import { applySizeRules } from '@/w40k/lists/loadout/composition'
import { effOptMax, isPickOne } from '@/w40k/lists/loadout/groups'
import { rowCeiling } from './bounds'
import type { SizeLimit } from './records'
import { label, modelLabel, orShown, weaponLabel } from './wording'

// How many models may take an option, and which options share an allowance.

/** A wargear option, with the model type and the group of options that offer it. */
export interface OptionInGroup {
  model: CompModel
  group: WeaponGroup
  option: WeaponOption
}

type CapEntry = NonNullable<SharedCap['options']>[number]

/**
 * An entry without a group fits the option in whichever slot of the model offers it.
 */
const names = (entry: CapEntry, { model, group, option }: OptionInGroup): boolean =>
  entry.model === model.name &&
  entry.option === option.name &&
  (entry.group === undefined || entry.group === group.name)

export const capsOf = ({ sharedCaps = [] }: Composition, holder: OptionInGroup): SharedCap[] =>
  sharedCaps.filter((cap) => cap.options?.some((entry) => names(entry, holder)))

const capAt = (cap: SharedCap, size: number): number => applySizeRules(cap.max, cap.sizeRules, size)

export function tightestCap(composition: Composition, holder: OptionInGroup, size: number): number {
  const { model, group, option } = holder
  const caps = capsOf(composition, holder).map((cap) => capAt(cap, size))
  // In a group where one option is picked, the option's own maximum limits the models too. A
  // missing maximum counts as infinite, so it cannot win the comparison below.
  if (isPickOne(group)) caps.push(effOptMax(option, size) ?? Number.POSITIVE_INFINITY)
  // A maximum per unit is left aside for types whose models are equipped one by one.
  if (!model.perModel) caps.push(option.unitMax ?? Number.POSITIVE_INFINITY)
  return Math.min(...caps, Number.POSITIVE_INFINITY)
}

/** How many models of the type may take the option; undefined if every model may. */
export function holderLimit(
  composition: Composition,
  holder: OptionInGroup,
  size: number,
): number | undefined {
  const cap = tightestCap(composition, holder, size)
  // A cap that is no lower than the possible number of models limits nothing: with at most 5
  // models, a cap of 5 gives undefined and a cap of 2 gives 2. A negative cap becomes 0.
  return cap < rowCeiling(composition, holder.model, size) ? Math.max(0, cap) : undefined
}

/**
 * If a group lists the same option name twice, the first stands for both. An entry without a group
 * can still give one holder for each slot.
 */
export const holdersOf = (composition: Composition, cap: SharedCap): OptionInGroup[] =>
  (cap.options ?? []).flatMap((entry) =>
    composition.models.flatMap((model) =>
      model.weaponGroups.flatMap((group) =>
        group.options
          .map((option) => ({ model, group, option }))
          .filter((holder) => names(entry, holder))
          .slice(0, 1),
      ),
    ),
  )

/**
 * Whether several options in this slot share `cap`. False if `cap` also counts models, or options in the model's other
 * slots.
 */
export function isSlotPool(
  composition: Composition,
  cap: SharedCap,
  { model, group }: Pick<OptionInGroup, 'model' | 'group'>,
): boolean {
  // Two options in one slot of this model pass. A single option, or one more in a second slot,
  // does not. Options of other models are ignored.
  const own = holdersOf(composition, cap).filter((holder) => holder.model === model)
  return !cap.models?.length && own.length > 1 && own.every((holder) => holder.group === group)
}

/** The other model types that draw on the allowance. */
export const poolMates = (composition: Composition, cap: SharedCap, model: CompModel): string[] => [
  ...new Set(
    holdersOf(composition, cap)
      .filter((holder) => holder.model !== model)
      .map((holder) => modelLabel(holder.model.name)),
  ),
]

/**
 * A cap below zero at some size is given as 0, so sizes that do not allow the option stay in the
 * result.
 */
export const capBySize = (cap: SharedCap, sizes: readonly number[]): SizeLimit[] =>
  sizes.map((models) => ({ models, max: Math.max(0, capAt(cap, models)) }))

/**
 * `name` identifies a sharer and removes duplicates; `shown` is its translated form.
 */
export interface LimitSharer {
  name: string
  shown: string
}

/** The other model types and options that count towards the same limit (`cap`) as the given one. */
export function othersOn(
  composition: Composition,
  cap: SharedCap,
  me: Pick<OptionInGroup, 'model'> & Partial<OptionInGroup>,
): LimitSharer[] {
  // The given model's own type is left out when the type itself is asked about. When an option is
  // asked about, it stays, because the models then compete with the option for the limit.
  const types = (cap.models ?? []).filter((name) => me.option || name !== me.model.name).map(modelLabel)
  const others = types.map((name): LimitSharer => ({ name, shown: tg(name) }))
  for (const { model, group, option } of holdersOf(composition, cap)) {
    const own = label(option.name)
    if (model !== me.model) {
      const type = modelLabel(model.name)
      others.push({ name: `${own} (${type})`, shown: `${tg(own)} (${tg(type)})` })
    } else if (option.name !== me.option?.name) {
      // The same model offers another option, so its name alone is clear. The case below is the
      // same option in another slot, which needs the slot's name to tell the two apart.
      others.push({ name: own, shown: tg(own) })
    } else if (group !== me.group) {
      const weapon = weaponLabel(option.name)
      others.push({
        name: `${weapon} in ${group.name} slot`,
        shown: tr('{weapon} in the {slot} slot', { weapon: tg(weapon), slot: tg(group.name) }),
      })
    }
  }
  return distinctBy(others, (other) => other.name)
}

function bySizeWords(pairs: readonly SizeLimit[]): string {
  // Sizes with the same maximum share one phrase. With 1 at 5 and 10 models and 2 at 20, there are
  // two phrases. Once a phrase covers more than two sizes, semicolons separate the phrases.
  const byMax = groupBy(pairs, ({ max }) => max)
  const groups = [...byMax].map(([value, rows]) =>
    tr('{value} in a unit of {sizes}', { value, sizes: orShown(rows.map(({ models }) => String(models))) }),
  )
  return groups.join([...byMax.values()].some((rows) => rows.length > 2) ? '; ' : ', ')
}

export function allowanceWords(cap: SharedCap, sizes: readonly number[]): string {
  const pairs = capBySize(cap, sizes)
  // Sizes that allow none are not mentioned, and if no size allows any, the text is empty.
  const open = pairs.filter(({ max }) => max > 0)
  const [first] = open
  if (!first) return ''
  // The short form needs the same maximum at every size. With 0 at 5 models and 1 at 10, "1 per
  // unit" would be wrong for the smaller unit, so the size is named.
  const same = open.length === pairs.length && open.every(({ max }) => max === first.max)
  return same ? tr('{n} per unit', { n: first.max }) : bySizeWords(open)
}
