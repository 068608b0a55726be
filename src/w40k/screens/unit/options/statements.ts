/*
 * Turns a model's wargear options into sentences: a lead, the choices that complete it, and notes
 * on limits. Models with slots go through `optionStatementsOf`, which gives each slot one "take"
 * sentence or splits its choices into groups with a "swap" or "add" sentence each. A variant of
 * the squad's usual model goes through `foldStatement`, which words its changed kit as one option.
 * Both paths depend on the unit size: `boundsAt` tells how many models could have the wargear, and
 * that number picks between "Any model", "Up to 2 models" and no subject.
 */
import { capital } from '@/basics/names'
import { tg, tgModel } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import type {
  KitItem,
  OptionChoice,
  OptionModel,
  OptionSlot,
  SlotPool,
  WargearOptionsView,
} from '@/w40k/datasheets/derived/options/records'
import {
  andShown,
  itemShown,
  lowerFirst,
  orShown,
  pricedShown,
  slotShown,
} from '@/w40k/datasheets/derived/options/wording'
import {
  boundsAt,
  type ChoiceLine,
  choiceAt,
  limitAtSize,
  sharedAt,
  sharedLimitNotes,
  translatedRule,
} from './choices'
import {
  addAndLead,
  addLead,
  type SentenceSubject,
  startOfCarrySentence,
  swapAndLead,
  swapLead,
  upTo,
} from './sentenceStarts'

export interface OptionStatement {
  /**
   * Set when another option's text or limit can refer to this group by name, or when a variant has
   * a slot of its own.
   */
  caption?: string
  /** The sentence that the choices complete. */
  lead: string
  choices: ChoiceLine[]
  /**
   * Rules for the statement as a whole; what concerns a single choice is in that choice's details.
   */
  notes: string[]
  /**
   * True if a unit of this size has no model that could take the option. The statement is still
   * returned, so callers have to handle it.
   */
  unavailable: boolean
}

/**
 * Describes a model's wargear options in sentences, such as "Any model can swap Boltgun for one of". A group of options
 * gets a title if another group refers to it.
 */
export function optionStatementsOf(model: OptionModel, size: number): OptionStatement[] {
  if (model.sameAs) return []
  // Titles that some slot refers to, either because it opens only with a choice there or because
  // one of its choices rules that slot out.
  const named = new Set(
    model.slots.flatMap(({ opensWith, choices }) => [
      ...(opensWith ? [opensWith.slot] : []),
      ...choices.flatMap(({ rulesOutSlots = [] }) => rulesOutSlots),
    ]),
  )
  return model.slots.flatMap((slot) => {
    // Empty if the slot's starting item is its only choice, as nothing is left to swap for.
    // Otherwise the caption goes on the first statement only, so a slot split into three groups
    // shows its title once.
    const [first, ...others] = slotStatements(model, slot, size)
    if (!first) return []
    return [named.has(slot.title) ? { caption: tg(slot.title), ...first } : first, ...others]
  })
}

function slotStatements(model: OptionModel, slot: OptionSlot, size: number): OptionStatement[] {
  const holders = boundsAt(model, size).max
  if (slot.pick === 'upTo') return [takeStatement(slot, size, holders)]
  const start =
    slot.pick === 'one' ? (slot.choices.find(({ isDefault }) => isDefault) ?? slot.choices[0]) : undefined
  // Choices share a sentence only if they replace and reopen the same items. For example,
  // replacing A and B while reopening C gives the key "A|B||C", and doing neither gives "||". The
  // map keeps insertion order, so the sentences follow the order of the slot's choices.
  const groups = new Map<string, OptionChoice[]>()
  for (const choice of slot.choices) {
    if (choice === start) continue
    const key = [choice.alsoReplaces, choice.reopens ?? []]
      .map((items) => items.map(({ name }) => name).join('|'))
      .join('||')
    groups.set(key, [...(groups.get(key) ?? []), choice])
  }
  return [...groups.values()].map((group, at) =>
    swapStatement({ slot, start, group, size, holders, first: at === 0 }),
  )
}

/** Describes a slot that can hold several items: "Each model can add up to 2 of". */
function takeStatement(slot: OptionSlot, size: number, holders: number): OptionStatement {
  const { min, choices, rangedMax, tighter = [] } = slot
  // A limit for this unit size takes precedence over the slot's general maximum.
  const max = limitAtSize(tighter, size) ?? slot.max
  const many = holders > 1
  const range =
    min === max ? `${max}` : min > 0 ? tr('{min} to {max}', { min, max }) : tr('up to {max}', { max })
  // A minimum above 0 makes it a duty: 1 and 3 give "Takes 1 to 3 of", 2 and 2 give "Takes 2 of".
  // With no minimum it is an offer, and a maximum of 1 uses the wording of `addLead` instead of a
  // range.
  const lead =
    min > 0
      ? many
        ? tr('Each model takes {range} of', { range })
        : tr('Takes {range} of', { range })
      : max === 1
        ? addLead({ kind: many ? 'any' : 'none' }, choices.length > 1)
        : many
          ? tr('Each model can add {range} of', { range })
          : tr('Can add {range} of', { range })
  const starters = choices
    .filter(({ isDefault }) => isDefault)
    .map(({ label, startsWith }) => itemShown({ name: label, count: Math.max(1, startsWith) }))
  const rangedNote =
    rangedMax === undefined
      ? []
      : [
          many
            ? tr('No more than {n} ranged weapons per model', { n: rangedMax })
            : tr('No more than {n} ranged weapons', { n: rangedMax }),
        ]
  return {
    lead: capital(
      starters.length ? tr('{lead} (starts with {items})', { lead, items: andShown(starters) }) : lead,
    ),
    choices: choices.map((choice) => {
      // Choices are not grouped here, so what each one replaces or rules out goes into its own
      // details. `swapStatement` can say it once for the group.
      const { alsoReplaces, rulesOut } = choice
      const replaced = andShown(alsoReplaces.map(itemShown))
      return choiceAt(choice, size, [
        ...(replaced ? [tr('also replaces {items}', { items: replaced })] : []),
        ...(rulesOut.length ? [tr('cannot then take {list}', { list: orShown(rulesOut) })] : []),
      ])
    }),
    notes: [...rangedNote, ...sharedLimitNotes(slot.pools, size)],
    unavailable: holders === 0,
  }
}

interface SwapArgs {
  slot: OptionSlot
  /** What the slot holds at the start. */
  start: OptionChoice | undefined
  /** Choices that replace the same items. */
  group: OptionChoice[]
  size: number
  /** Number of models that could swap this wargear. */
  holders: number
  /**
   * Whether this is the slot's first group, which alone carries the notes on shared limits so that
   * they aren't repeated.
   */
  first: boolean
}

function swapStatement({ slot, start, group, size, holders, first }: SwapArgs): OptionStatement {
  const optional = slot.pick === 'optional'
  // The first choice can speak for the group, since grouping made these two lists agree by name.
  const { alsoReplaces = [], reopens = [] } = group[0] ?? {}
  const startItem = start && { name: start.label, count: start.count, weapons: start.weapons }
  // Weapons that the model keeps or gets back. If the start is a pistol and a sword and the sword
  // is among them, only the pistol is listed as given up. The start's price covers the whole set,
  // so it is shown only when the whole set goes.
  const back = new Set(reopens.flatMap(({ weapons }) => weapons))
  const keepsSome = startItem?.weapons.some((weapon) => back.has(weapon)) ?? false
  const given: (KitItem & { points?: number })[] = []
  if (startItem && keepsSome) {
    for (const weapon of startItem.weapons) {
      if (!back.has(weapon)) given.push({ name: weapon, count: startItem.count, weapons: [weapon] })
    }
  } else if (startItem) given.push({ ...startItem, points: start.points })
  given.push(...alsoReplaces)

  // A pool that covers every choice of the group can become the subject, as in "Up to 2 models can
  // swap …". It is then left out of the notes below, which would say the same again.
  const pool =
    holders > 1
      ? slot.pools.find(
          ({ allowance, bySize, choices }) =>
            allowance &&
            (limitAtSize(bySize, size) ?? 0) > 0 &&
            group.every(({ label }) => choices.includes(label)),
        )
      : undefined
  const subject = subjectOf(group, size, holders, pool)
  const several = group.length > 1
  const items = andShown(given.map(pricedShown))
  const carry = optional && slot.choices.some(({ isDefault }) => isDefault)
  // Without anything given up there is no swap. "Carry" replaces "add" if the optional slot has a
  // default, because the model may already hold it.
  const lead = items
    ? swapLead(subject, items, several)
    : (carry ? startOfCarrySentence : addLead)(subject, several)

  const ruledOut = [...new Set(group.flatMap(({ rulesOut }) => rulesOut))]
  // Items that share a weapon with the start are already expressed by what the lead leaves out, so
  // only the others need "Comes with".
  const comesWith = reopens.filter(
    ({ weapons }) => !weapons.some((weapon) => startItem?.weapons.includes(weapon)),
  )
  return {
    lead: capital(lead),
    choices: group.map((choice) =>
      choiceAt(choice, size, optional && choice.isDefault ? [tr('starts with it')] : []),
    ),
    notes: [
      ...opensNote(slot),
      ...(ruledOut.length ? [tr('Cannot then take {list}', { list: orShown(ruledOut) })] : []),
      ...(comesWith.length ? [tr('Comes with {items}', { items: andShown(comesWith.map(reopened)) })] : []),
      ...(first
        ? sharedLimitNotes(
            slot.pools.filter((other) => other !== pool),
            size,
          )
        : []),
    ],
    unavailable: holders === 0,
  }
}

function subjectOf(
  group: readonly OptionChoice[],
  size: number,
  holders: number,
  pool: SlotPool | undefined,
): SentenceSubject {
  // A limit of 2 among 10 holders gives "Up to 2 models", and a limit of 1 gives "1 model". A
  // limit that reaches the number of holders restricts nobody and is ignored.
  const cap = pool && limitAtSize(pool.bySize, size)
  if (cap !== undefined && cap < holders) return upTo(cap)
  // "Any model" would be wrong if every choice had a limit of its own at this size, so one
  // unlimited choice is required. Otherwise, and for a single holder, the sentence has no subject.
  const free = group.some(({ limits }) => limitAtSize(limits, size) === undefined)
  return { kind: holders > 1 && free ? 'any' : 'none' }
}

const opensNote = ({ opensWith }: OptionSlot): string[] =>
  opensWith
    ? [
        tr('Only with {list} in {slot}', {
          list: orShown(opensWith.choices.map(tg)),
          slot: slotShown(opensWith.slot),
        }),
      ]
    : []

function reopened({ addWounds, ...item }: KitItem & { addWounds?: number }): string {
  // Zero wounds count as no effect; 1 gives "(+1 wound)" after the item.
  if (!addWounds) return itemShown(item)
  return tr('{item} ({effect})', {
    item: itemShown(item),
    effect: trn(addWounds, '+{n} wound', '+{n} wounds'),
  })
}

/** The unit sizes that can include this model. */
const fieldedSizes = (view: WargearOptionsView, model: OptionModel) =>
  view.sizes.map(({ models }) => models).filter((models) => boundsAt(model, models).max > 0)

/**
 * Describes a model type that is just the squad's usual model with other wargear, as an option: "1 model can swap
 * Boltgun for …".
 */
export function foldStatement(
  view: WargearOptionsView,
  variant: OptionModel,
  size: number,
  usual: OptionModel,
): OptionStatement {
  const sizes = fieldedSizes(view, variant)
  const unavailable = boundsAt(variant, size).max === 0
  // If the variant can't be in a unit of this size, everything is worked out for the first size
  // that allows it. With a size of 5 and a variant that needs 10, limits and prices are those for
  // 10, and the lead begins "In a unit of 10:".
  const at = unavailable ? (sizes[0] ?? size) : size
  const most = boundsAt(variant, at).max
  // A variant that can be as numerous as the usual model is open to "Any model". With at most 1
  // against 4 usual models, it is "1 model".
  const subject: SentenceSubject = most >= boundsAt(usual, at).max ? { kind: 'any' } : upTo(most)
  const { removed = [], added = [] } = variant.fold ?? {}
  const [slot] = variant.slots
  // Prices are looked up by name among the items the variant always has, and replace any on the
  // added item.
  const priceOf = (name: string) => variant.always.find((item) => item.name === name)?.points
  const lost = andShown(removed.map(itemShown))
  const gained = andShown(added.map((item) => pricedShown({ ...item, points: priceOf(item.name) })))
  // Fixed items and a slot together need "… and one of". If only one of them exists, the choices
  // complete the sentence: the slot's, or the single line from `addedLine`.
  const both = slot !== undefined && gained !== ''
  const lead = lost
    ? both
      ? swapAndLead(subject, lost, gained)
      : swapLead(subject, lost, slot !== undefined)
    : both
      ? addAndLead(subject, gained)
      : addLead(subject, slot !== undefined)
  return {
    ...((slot || isNamed(view, variant)) && { caption: tgModel(variant.model) }),
    lead: capital(
      unavailable
        ? tr('In a unit of {sizes}: {rest}', { sizes: orShown(sizes.map(String)), rest: lowerFirst(lead) })
        : lead,
    ),
    choices: slot ? slot.choices.map((choice) => choiceAt(choice, at, [])) : [addedLine(variant, added)],
    notes: [
      ...variant.shared.map((limit) => capital(sharedAt(limit, at, true))),
      ...sharedLimitNotes(slot?.pools ?? [], at),
    ],
    unavailable,
  }
}

function addedLine({ always }: OptionModel, added: readonly KitItem[]): ChoiceLine {
  const fixed = always.filter(({ name }) => added.some((item) => item.name === name))
  // Unpriced items are skipped: 5, 10 and one without a price make 15. If none has a price,
  // `points` is left out instead of being 0.
  const prices = fixed.flatMap(({ points }) => (points === undefined ? [] : [points]))
  return {
    label: andShown(added.map(itemShown)),
    ...(prices.length > 0 && { points: prices.reduce((sum, points) => sum + points, 0) }),
    details: [],
    grants: fixed.flatMap(({ name, rule }) => (rule ? [translatedRule(name, rule)] : [])),
  }
}

/** Whether any limit mentions the model type by its name. */
function isNamed({ models }: WargearOptionsView, { model, shared }: OptionModel): boolean {
  if (shared.length) return true
  const limits = models.flatMap((other) => [
    ...other.shared,
    ...other.slots.flatMap(({ choices }) => choices.flatMap((choice) => choice.shared)),
  ])
  // Matches the bare model name, or an item followed by it in brackets, as in "Boltgun
  // (Sergeant)".
  return limits.some((limit) => limit.with.some((name) => name === model || name.endsWith(`(${model})`)))
}
