import type { CompModel, Composition } from '@/w40k/data/records'
import { fillsRestOfUnit } from '@/w40k/lists/loadout/composition'
import { countOfModel, defaultUnit, rowBounds, withModelCount } from './bounds'
import type { KitItem, OptionModel } from './records'
import { modelLabel } from './wording'

// Finds model types that are really a model of the main type with different kit.

type Bag = ReadonlyMap<string, number>

function kitBag(items: readonly KitItem[]): Bag {
  const bag = new Map<string, number>()
  for (const { name, count, weapons } of items) {
    for (const key of weapons.length ? weapons : [name]) bag.set(key, (bag.get(key) ?? 0) + count)
  }
  return bag
}

/** The items that one bag has more of than the other. */
const kitMinus = (bag: Bag, other: Bag, isWeapon: (name: string) => boolean): KitItem[] =>
  [...bag].flatMap(([name, count]) => {
    const more = count - (other.get(name) ?? 0)
    return more > 0 ? [{ name, count: more, weapons: isWeapon(name) ? [name] : [] }] : []
  })

/** Whether adding a model of this type removes one of the main type and changes nothing else. */
function replacesMainModel(composition: Composition, model: CompModel, sizes: readonly number[]): boolean {
  const size = sizes.find((models) => {
    const { min, max } = rowBounds(composition, model, models)
    return max > min
  })
  if (size === undefined) return false
  const before = defaultUnit(composition, size)
  const after = withModelCount(before, model, countOfModel(before, model) + 1)
  return composition.models.every((type) => {
    const step = countOfModel(after, type) - countOfModel(before, type)
    if (type === model) return step === 1
    return step === (fillsRestOfUnit(composition, type) ? -1 : 0)
  })
}

export interface ModelVariantCandidate {
  model: CompModel
  view: OptionModel
  fixedKit: readonly KitItem[]
}

/**
 * Marks each model type whose models take the place of the main type's (`inPlaceOf`). For a type like "Trooper with
 * plasma gun", also adds how its kit differs (`fold`).
 */
export function withVariantsMarked(
  composition: Composition,
  candidates: readonly ModelVariantCandidate[],
  sizes: readonly number[],
): OptionModel[] {
  const views = candidates.map(({ view }) => view)
  const main = candidates.find(({ model }) => fillsRestOfUnit(composition, model))
  const fills = composition.models.filter((model) => model.fill)
  if (!main || fills.length > 1 || composition.singleModel) return views
  const mainBag = kitBag(main.view.starts)
  return candidates.map(({ model, view, fixedKit }) => {
    if (model === main.model || !replacesMainModel(composition, model, sizes)) return view
    const placed: OptionModel = { ...view, inPlaceOf: modelLabel(main.model.name) }
    const { optional, slots, team } = view
    const [slot] = slots
    const isVariant = optional && / (?:with |w\/)/i.test(model.name) && !team
    const fits =
      !slot ||
      (slots.length === 1 &&
        slot.pick === 'one' &&
        !main.view.slots.some((other) => other.title === slot.title))
    if (!isVariant || !fits) return placed
    const ownBag = kitBag(fixedKit)
    const weapons = new Set([...main.view.starts, ...fixedKit].flatMap((item) => item.weapons))
    const isWeapon = (name: string) => weapons.has(name)
    const added = kitMinus(ownBag, mainBag, isWeapon)
    if (!added.length && !slot) return placed
    return { ...placed, fold: { removed: kitMinus(mainBag, ownBag, isWeapon), added } }
  })
}
