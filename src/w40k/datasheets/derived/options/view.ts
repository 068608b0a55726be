import type { CompModel, Datasheet } from '@/w40k/data/records'
import { fillsRestOfUnit, teamOf } from '@/w40k/lists/loadout/composition'
import { compositionAtTier } from '@/w40k/lists/loadout/edit'
import { costKey } from '@/w40k/lists/loadout/nameKeys'
import { tierMakeupLabel, tierOrder } from '@/w40k/lists/loadout/unitSizes'
import { heldAtStart, optionSizes, rowBounds, rowCeiling } from './bounds'
import { capBySize } from './caps'
import {
  alwaysCarried,
  fixedKit,
  type ModelKind,
  type OptionsContext,
  offersChoice,
  startingPicks,
} from './kit'
import { type ModelVariantCandidate, withVariantsMarked } from './modelVariants'
import type { OptionModel, OptionTab, WargearOptionsView } from './records'
import { isDefined, sharedLimit } from './sharedLimits'
import { optionSlotOf } from './slots'
import { label, modelLabel, sizeLabel } from './wording'

// Lists the wargear that the models of a datasheet start with, and what each may carry instead.

function modelOf(card: OptionsContext, model: CompModel): ModelVariantCandidate {
  const { composition, sizes } = card
  const fielded = sizes.filter((size) => rowCeiling(composition, model, size) > 0)
  const kind: ModelKind = { model, sizes: fielded, held: heldAtStart(composition, model, sizes) }
  const bounds = sizes.map((models) => ({ models, ...rowBounds(composition, model, models) }))
  const open = bounds.filter(({ max }) => max > 0)
  const differ =
    open.length < bounds.length || open.some(({ min, max }) => min !== open[0]?.min || max !== open[0]?.max)
  const fill = fillsRestOfUnit(composition, model)
  const min = Math.min(...bounds.map((row) => row.min))
  const slots = model.weaponGroups.filter(offersChoice)
  const team = teamOf(composition, model)
  const kit = fixedKit(card, model)
  const shared = (composition.sharedCaps ?? [])
    .filter((cap) => cap.models?.includes(model.name))
    .map((cap) => {
      const said =
        fielded.length > 0 &&
        capBySize(cap, fielded).every(({ models, max }) => rowCeiling(composition, model, models) === max)
      return sharedLimit(card, cap, { me: { model }, sizes: fielded, said })
    })
    .filter(isDefined)
  return {
    model,
    fixedKit: kit,
    view: {
      model: modelLabel(model.name),
      min,
      max: Math.max(...bounds.map((row) => row.max)),
      bySize: differ ? open : [],
      always: alwaysCarried(card, model),
      ...(team && { team: modelLabel(team.name) }),
      shared,
      slots: slots.map((group) => optionSlotOf(card, kind, group)),
      fill,
      optional: !fill && !composition.singleModel && min === 0,
      starts: [...kit, ...slots.flatMap((group) => startingPicks(group, kind.held))],
    },
  }
}

/** Marks types with the same choices as an earlier one, so that these aren't repeated. */
function withRepeats(models: readonly OptionModel[]): OptionModel[] {
  const first = new Map<string, string>()
  return models.map((view) => {
    if (!view.slots.length) return view
    const text = JSON.stringify(view.slots)
    const sameAs = first.get(text)
    if (sameAs === undefined) first.set(text, view.model)
    return sameAs === undefined ? view : { ...view, sameAs }
  })
}

function viewAtSizes(datasheet: Datasheet): WargearOptionsView | undefined {
  const { composition, abilities, pricing, wargear = [] } = datasheet
  const prices = new Map(wargear.map((item) => [costKey(item.name), item.points]))
  const told = new Set<string>()
  const sizes = optionSizes(datasheet)
  const card: OptionsContext | undefined = composition && {
    composition,
    abilities,
    sizes,
    priced: (name) => {
      told.add(costKey(name))
      return prices.get(costKey(name))
    },
  }
  const candidates = card ? card.composition.models.map((model) => modelOf(card, model)) : []
  const models = withRepeats(card ? withVariantsMarked(card.composition, candidates, sizes) : []).filter(
    (view) => view.max > 0 && (view.slots.length || view.always.length),
  )
  const extras = wargear
    .filter((item) => !told.has(costKey(item.name)))
    .map(({ name, points }) => ({ name: label(name), points }))
  const nothing = !models.some((view) => view.slots.length) && models.length < 2
  if (nothing && !extras.length && !wargear.length) return undefined
  const costs = new Map(pricing.map((tier) => [tier.models, tier.points]))
  return {
    models,
    extras,
    sizes: sizes.map((size) => ({ models: size, points: costs.get(size) || undefined })),
    single: Boolean(composition?.singleModel),
  }
}

/** Undefined for a datasheet without choices or priced wargear. */
export function wargearOptionsView(datasheet: Datasheet): WargearOptionsView | undefined {
  const view = viewAtSizes(datasheet)
  const { composition, pricing } = datasheet
  if (!view || !composition || !pricing.some((tier) => tier.counts)) return view
  const tiers = tierOrder(pricing).flatMap((index): OptionTab[] => {
    const tier = pricing[index]
    const own =
      tier &&
      viewAtSizes({ ...datasheet, composition: compositionAtTier(composition, tier), pricing: [tier] })
    if (!own) return []
    return [
      { label: tierMakeupLabel(datasheet, tier), models: tier.models ?? 0, points: tier.points, view: own },
    ]
  })
  return tiers.length ? { ...view, tiers } : view
}

/**
 * One tab for each unit size or, if the price depends on which models make up the unit, for each combination of models.
 */
export const optionTabs = (view: WargearOptionsView): OptionTab[] =>
  view.tiers?.map((tier) => ({ ...tier, label: sizeLabel({ models: tier.models, makeup: tier.label }) })) ??
  view.sizes.map(({ models, points }) => ({ label: sizeLabel({ models }), models, points, view }))
