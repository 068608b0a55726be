import { distinctBy } from '@/basics/grouping'
import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { tr, trn } from '@/i18n/tr'
import type {
  CompModel,
  Composition,
  Datasheet,
  SharedCap,
  WeaponGroup,
  WeaponOption,
} from '@/w40k/data/records'
import { costKey, isFill, isPickOne, optKey, teamOf } from '@/w40k/lists/loadout/composition'
import { compositionAtTier } from '@/w40k/lists/loadout/edit'
import { fixedCountOf, wargearItemRule, wargearRuleKey } from '@/w40k/lists/loadout/summary'
import { tierMakeupLabel, tierOrder } from '@/w40k/lists/loadout/tiers'
import type { PickMap } from '@/w40k/lists/records'
import type {
  KitItem,
  OptionChoice,
  OptionModel,
  OptionSlot,
  OptionTab,
  SharedLimit,
  SlotPool,
  WargearOptionsView,
} from '../records'
import { heldAtStart, optionSizes, rowBounds, rowCeiling } from './bounds'
import {
  allowanceWords,
  capBySize,
  capsOf,
  type Holder,
  holderLimit,
  holdersOf,
  isSlotPool,
  othersOn,
  poolMates,
  tightestCap,
} from './caps'
import { type FoldCandidate, withFolds } from './folds'
import {
  andShown,
  label,
  modelLabel,
  orShown,
  sizeLabel,
  slotShown,
  weaponLabel,
  weaponLabels,
} from './wording'

/** What the models of a datasheet start with, and what each may carry instead. */

/** What every part of the view asks for. */
interface Card {
  composition: Composition
  abilities: Datasheet['abilities']
  sizes: readonly number[]
  /** The price of an item, which then needs no mention of its own. */
  priced: (name: string) => number | undefined
}

interface Kind {
  model: CompModel
  /** The sizes at which the type can be fielded. */
  sizes: readonly number[]
  held: Readonly<PickMap>
}

const isChoice = (group: WeaponGroup) => !isPickOne(group) || group.options.length > 1

// ---- Kit ----

const optionItem = (option: WeaponOption, times = 1): KitItem => ({
  name: label(option.name),
  count: (option.count ?? 1) * times,
  weapons: weaponLabels(option),
})

const startingPicks = (group: WeaponGroup, held: Readonly<PickMap>): KitItem[] =>
  group.options.flatMap((option) => {
    const times = held[optKey(option)] ?? 0
    return times > 0 ? [optionItem(option, times)] : []
  })

/** What every model of the type carries, whatever it picks. */
function fixedKit({ composition }: Card, model: CompModel): KitItem[] {
  const weapons = model.fixedWeapons.map(({ name }): KitItem => {
    const shown = weaponLabel(name)
    return { name: shown, count: fixedCountOf(composition, model, name), weapons: [shown] }
  })
  const sole = model.weaponGroups.filter((group) => !isChoice(group)).flatMap((group) => group.options)
  const gear = (model.fixedAbilities ?? []).map(({ name }): KitItem => ({ name, count: 1, weapons: [] }))
  return distinctBy([...weapons, ...sole.map((option) => optionItem(option)), ...gear], (item) => item.name)
}

function alwaysOf(card: Card, model: CompModel): OptionModel['always'] {
  const { abilities, priced } = card
  const options = model.weaponGroups.flatMap((group) => group.options)
  const offered = new Set(options.map((option) => costKey(option.name)))
  const item = (name: string, points: number | undefined, rule?: string) => ({
    name,
    ...(points !== undefined && { points }),
    ...(rule && { rule }),
  })
  const sole = model.weaponGroups.filter((group) => !isChoice(group)).flatMap((group) => group.options)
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

// ---- Shared allowances ----

interface CapPlace {
  /** The option that the limit is shown at. */
  me: Parameters<typeof othersOn>[2]
  sizes: readonly number[]
  /** A limit beside it gives the same numbers. */
  said: boolean
}

/** Nothing where the cap counts nothing else. */
function sharedLimit(
  { composition }: Card,
  cap: SharedCap,
  { me, sizes, said }: CapPlace,
): SharedLimit | undefined {
  const others = othersOn(composition, cap, me)
  if (!others.length) return undefined
  const allowance = said ? '' : allowanceWords(cap, sizes)
  return {
    with: others.map((other) => other.name),
    withShown: others.map((other) => other.shown),
    ...(allowance && { allowance }),
    bySize: capBySize(cap, sizes),
  }
}

const present = <T>(value: T | undefined): value is T => value !== undefined

/** Another slot of a single model that has the same weapon, which it can carry only once. */
function otherSlotOf(
  { composition }: Card,
  cap: SharedCap,
  { holder, sizes }: { holder: Holder; sizes: readonly number[] },
): string | undefined {
  const { model, group, option } = holder
  const onlyThis = cap.options?.every((entry) => entry.model === model.name && entry.option === option.name)
  if (cap.models?.length || !onlyThis) return undefined
  const [other, second] = holdersOf(composition, cap).filter((entry) => entry.group !== group)
  const once = capBySize(cap, sizes).every(
    ({ models, max }) => max === 1 && rowCeiling(composition, model, models) === 1,
  )
  return other && !second && once ? other.group.name : undefined
}

function sharedOn(card: Card, kind: Kind, holder: Holder): SharedLimit[] {
  const { composition } = card
  return capsOf(composition, holder)
    .map((cap): SharedLimit | undefined => {
      const said =
        kind.sizes.length > 0 &&
        capBySize(cap, kind.sizes).every(
          ({ models, max }) => holderLimit(composition, holder, models) === max,
        )
      const shared = sharedLimit(card, cap, { me: holder, sizes: kind.sizes, said })
      if (!shared) return undefined
      const oneSlot = otherSlotOf(card, cap, { holder, sizes: kind.sizes })
      return {
        ...shared,
        ...(oneSlot !== undefined && { oneSlot }),
        ...(isSlotPool(composition, cap, holder) && { pooled: true as const }),
      }
    })
    .filter(present)
}

// ---- Choices ----

function choiceNotes({ composition }: Card, { model, group, option }: Holder): string[] {
  const { requires, excludes, optMax = 0, addWounds, addKeyword, confersKeyword } = option
  const shown = (names: readonly string[]) => names.map((name) => tg(label(name)))
  const most = model.crossMax?.[option.name]
  const keyword = addKeyword ?? confersKeyword
  return [
    requires?.length && tr('needs {list}', { list: andShown(shown(requires)) }),
    excludes?.length && tr('not with {list}', { list: orShown(shown(excludes)) }),
    !isPickOne(group) && optMax > 1 && tr('up to {n} per model', { n: optMax }),
    most !== undefined &&
      (composition.singleModel
        ? tr('no more than {n}', { n: most })
        : tr('no more than {n} per model', { n: most })),
    addWounds && trn(addWounds, '+{n} wound', '+{n} wounds'),
    keyword && tr('gains {keyword}', { keyword: tg(keyword).toUpperCase() }),
  ].filter((note): note is string => typeof note === 'string')
}

const groupsNamed = ({ model, group }: Pick<Holder, 'model' | 'group'>, names: readonly string[] = []) =>
  names.flatMap((name) => model.weaponGroups.find((other) => other !== group && other.name === name) ?? [])

/** What the slots that the choice empties held at the start, or could have held. */
function emptied(
  { held }: Kind,
  holder: Holder,
): Pick<OptionChoice, 'alsoReplaces' | 'rulesOut' | 'rulesOutSlots'> {
  const alsoReplaces: KitItem[] = []
  const rulesOut: string[] = []
  const rulesOutSlots: string[] = []
  for (const other of groupsNamed(holder, holder.option.clearsGroups)) {
    const lost = startingPicks(other, held)
    if (lost.length) {
      alsoReplaces.push(...lost)
    } else if (other.options.length <= 3) {
      rulesOut.push(orShown(other.options.map((option) => tg(label(option.name)))))
    } else {
      rulesOut.push(slotShown(other.name))
      rulesOutSlots.push(other.name)
    }
  }
  return { alsoReplaces, rulesOut, ...(rulesOutSlots.length && { rulesOutSlots }) }
}

/** What comes back when this is taken instead of a starting choice that empties other slots. */
function reopened({ held }: Kind, holder: Holder): NonNullable<OptionChoice['reopens']> {
  const { group, option } = holder
  const start = group.options.find((other) => (held[optKey(other)] ?? 0) > 0)
  if (!isPickOne(group) || !start || start === option) return []
  return groupsNamed(holder, start.clearsGroups).flatMap((other) => {
    const [first] = other.options
    if (!first || !isPickOne(other) || option.clearsGroups?.includes(other.name)) return []
    return [{ ...optionItem(first), ...(first.addWounds && { addWounds: first.addWounds }) }]
  })
}

function choiceOf(card: Card, kind: Kind, holder: Holder): OptionChoice {
  const { composition, abilities, sizes } = card
  const { model, group, option } = holder
  const points = card.priced(option.name)
  const rule = option.weapons.length ? undefined : wargearItemRule(abilities, option)
  const grants = (option.grantsAbility ?? []).map((name) => ({
    name,
    text: abilities.find((ability) => norm(ability.name) === norm(name))?.description ?? '',
  }))
  const reopens = reopened(kind, holder)
  const limitIsPool = capsOf(composition, holder).some(
    (cap) =>
      isSlotPool(composition, cap, { model, group }) &&
      capBySize(cap, kind.sizes).every(({ models, max }) => max === tightestCap(composition, holder, models)),
  )
  const startsWith = kind.held[optKey(option)] ?? 0
  return {
    ...optionItem(option),
    label: label(option.name),
    isDefault: startsWith > 0,
    startsWith,
    ...(points !== undefined && { points }),
    limits: sizes.flatMap((models) => {
      const max = holderLimit(composition, holder, models)
      return max === undefined ? [] : [{ models, max }]
    }),
    limitIsPool: kind.sizes.length > 0 && limitIsPool,
    shared: sharedOn(card, kind, holder),
    ...emptied(kind, holder),
    ...(reopens.length && { reopens }),
    grants: grants.filter(
      ({ name, text }) =>
        !rule || (text.trim() !== rule && wargearRuleKey(name) !== wargearRuleKey(option.name)),
    ),
    ...(rule && { rule }),
    notes: choiceNotes(card, holder),
  }
}

// ---- Slots ----

function allowancePools({ composition }: Card, { model, sizes }: Kind, group: WeaponGroup): SlotPool[] {
  return (composition.sharedCaps ?? [])
    .filter((cap) => isSlotPool(composition, cap, { model, group }))
    .map((cap): SlotPool => {
      const own = holdersOf(composition, cap).filter((holder) => holder.model === model)
      const alsoModels = poolMates(composition, cap, model)
      return {
        allowance: allowanceWords(cap, sizes),
        bySize: capBySize(cap, sizes),
        choices: [...new Set(own.map((holder) => label(holder.option.name)))],
        ...(alsoModels.length && { alsoModels }),
      }
    })
    .filter((pool) => pool.allowance)
}

/** Several choices that the model can have here or in one other slot are told of once. */
function withWeaponPools(choices: OptionChoice[]): { choices: OptionChoice[]; pools: SlotPool[] } {
  const slots = new Set(choices.flatMap(({ shared }) => shared.flatMap(({ oneSlot }) => oneSlot ?? [])))
  const holding = (slot: string) =>
    choices.filter((choice) => choice.shared.some((shared) => shared.oneSlot === slot))
  const pooled = [...slots].filter((slot) => holding(slot).length > 1)
  return {
    choices: choices.map((choice) => ({
      ...choice,
      shared: choice.shared.map((shared) =>
        shared.oneSlot !== undefined && pooled.includes(shared.oneSlot)
          ? { ...shared, pooled: true }
          : shared,
      ),
    })),
    pools: pooled.map((slot) => ({
      allowance: '',
      bySize: [],
      choices: holding(slot).map((choice) => choice.label),
      otherSlot: titleCaseWeapon(slot),
      wholeSlot: holding(slot).length === choices.length,
    })),
  }
}

/** The slot whose starting choice keeps this one empty, with the choices that open it. */
function openedBy({ model, held }: Kind, group: WeaponGroup): OptionSlot['opensWith'] {
  if (!isPickOne(group) || startingPicks(group, held).length) return undefined
  const clears = (option: WeaponOption) => option.clearsGroups?.includes(group.name)
  const openers = model.weaponGroups.flatMap((other) => {
    const start = other.options.find((option) => (held[optKey(option)] ?? 0) > 0)
    const opening = other.options.filter((option) => !clears(option))
    if (other === group || !isPickOne(other) || !start || !clears(start) || !opening.length) return []
    return [{ slot: other.name, choices: opening.map((option) => label(option.name)) }]
  })
  return openers.at(-1)
}

function slotOf(card: Card, kind: Kind, group: WeaponGroup): OptionSlot {
  const { kind: pick = 'one', min = 0, max = 1, rangedMax } = group
  const { choices, pools } = withWeaponPools(
    group.options.map((option) => choiceOf(card, kind, { model: kind.model, group, option })),
  )
  const opensWith = openedBy(kind, group)
  return {
    title: group.name,
    pick: pick === 'multi' ? 'upTo' : pick,
    ...(pick === 'multi' ? { min, max } : { min: pick === 'one' ? 1 : 0, max: 1 }),
    choices,
    pools: [...allowancePools(card, kind, group), ...pools],
    ...(rangedMax !== undefined && { rangedMax }),
    ...(opensWith && { opensWith }),
  }
}

// ---- Model types ----

function modelOf(card: Card, model: CompModel): FoldCandidate {
  const { composition, sizes } = card
  const fielded = sizes.filter((size) => rowCeiling(composition, model, size) > 0)
  const kind: Kind = { model, sizes: fielded, held: heldAtStart(composition, model, sizes) }
  const bounds = sizes.map((models) => ({ models, ...rowBounds(composition, model, models) }))
  const open = bounds.filter(({ max }) => max > 0)
  const differ =
    open.length < bounds.length || open.some(({ min, max }) => min !== open[0]?.min || max !== open[0]?.max)
  const fill = isFill(composition, model)
  const min = Math.min(...bounds.map((row) => row.min))
  const slots = model.weaponGroups.filter(isChoice)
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
    .filter(present)
  return {
    model,
    fixedKit: kit,
    view: {
      model: modelLabel(model.name),
      min,
      max: Math.max(...bounds.map((row) => row.max)),
      bySize: differ ? open : [],
      always: alwaysOf(card, model),
      ...(team && { team: modelLabel(team.name) }),
      shared,
      slots: slots.map((group) => slotOf(card, kind, group)),
      fill,
      optional: !fill && !composition.singleModel && min === 0,
      starts: [...kit, ...slots.flatMap((group) => startingPicks(group, kind.held))],
    },
  }
}

/** A type with the choices of an earlier one only names it. */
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

// ---- The view ----

function viewAtSizes(datasheet: Datasheet): WargearOptionsView | undefined {
  const { composition, abilities, pricing, wargear = [] } = datasheet
  const prices = new Map(wargear.map((item) => [costKey(item.name), item.points]))
  const told = new Set<string>()
  const sizes = optionSizes(datasheet)
  const card: Card | undefined = composition && {
    composition,
    abilities,
    sizes,
    priced: (name) => {
      told.add(costKey(name))
      return prices.get(costKey(name))
    },
  }
  const candidates = card ? card.composition.models.map((model) => modelOf(card, model)) : []
  const models = withRepeats(card ? withFolds(card.composition, candidates, sizes) : []).filter(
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

/** Nothing for a datasheet that offers no choice and prices no wargear. */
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

/** A tab for each make-up, or for each size. */
export const optionTabs = (view: WargearOptionsView): OptionTab[] =>
  view.tiers?.map((tier) => ({ ...tier, label: sizeLabel({ models: tier.models, makeup: tier.label }) })) ??
  view.sizes.map(({ models, points }) => ({ label: sizeLabel({ models }), models, points, view }))
