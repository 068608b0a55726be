/*
 * Turns one catalogue entry and its sizes into a unit's models, their wargear and the limits that
 * models share. `compositionOf` drives the work: it gets the kinds of models with their count
 * ranges, merges alternatives, reads a kit for each kind, hands out the items listed for the whole
 * unit and then writes the kits into the models. Arrays such as `ranges` and `maxes` run parallel
 * to `sizes`; index 0 gives the base value, and later changes become size rules. Kits change in
 * place until `addEquipmentToModel` takes them, so steps that add slots or move limits must come
 * before it. Shared caps gather in one map by key, which `withoutUnreachableLimits` turns into the
 * final list.
 */
import type {
  CompModel,
  Composition,
  OptionMigration,
  SharedCap,
  SizeRule,
} from '../../../src/w40k/data/records.ts'
import type { Node } from './catalogue.ts'
import { dropUnreachableCaps } from './dropUnreachableCaps.ts'
import {
  addEquipmentToModel,
  capFor,
  combinedName,
  isPrintedEquipment,
  type Kit,
  type KitReader,
  kitOf,
  type PickableItem,
  readItem,
  type SharedCaps,
  type WeaponsAndAbilities,
} from './loadout.ts'
import { type ModelKind, modelKindsAndLimits, type Range, type SharedModelLimit } from './modelKinds.ts'
import { foldPlural, normalizedSpelling } from './names.ts'
import { sameWeapon } from './profiles.ts'
import { itemKey } from './tables.ts'
import type { LinkedNode, ListState } from './tree.ts'

export interface BuiltComposition {
  composition: Composition
  /** The catalogue nodes of each kind of model, for its statline and keywords. */
  bearers: { model: CompModel; node: LinkedNode; groups: LinkedNode[] }[]
  /** Sizes with a price for which the catalogue has no composition. */
  misfits: number[]
}

export function compositionOf(reader: KitReader, entry: Node, base: ListState): BuiltComposition {
  const { tree, sizes } = reader
  const self: LinkedNode = { ...entry, group: false, name: normalizedSpelling(entry.name ?? '') }
  // Wargear is read in the state of the first size, or size 1 if there is none. Limits at the
  // other sizes are asked for separately, as `maxes`.
  const first: ListState = { ...base, size: sizes[0] ?? 1 }
  const { kinds, crowds, loose, misfits } = modelKindsAndLimits(tree, entry, sizes, base)
  const caps: SharedCaps = new Map()

  // An entry that is itself a model, or that has no kinds of models below it, becomes a
  // composition with one kind of model, and none of the steps for sharing wargear apply.
  if (entry.type === 'model' || !kinds.length) {
    const model = newModel(self.name.replace(/\s*\[legends\]/i, ''))
    // `every` is true for an empty list, so an entry without sizes also counts as a lone model.
    const alone = sizes.every((size) => size === 1)
    addEquipmentToModel(reader, model, kitOf(reader, entry as LinkedNode, first), caps, first, alone)
    // With sizes 5 and 10, the model gets a minimum of 5 and, being the only kind, fills the unit
    // up from there.
    if (!alone) Object.assign(model, { min: sizes[0], fill: true })
    return { ...finish([{ model, node: self, groups: [] }], caps, [], alone, sizes), misfits: [] }
  }

  const merged = mergeAlternatives(kinds, crowds, sizes)
  const single = merged.length === 1 && sizes.every((size) => size === 1)
  const bearers = merged.map((kind) => {
    const model = newModel(kind.name)
    const kit = kind.variants
      ? kitOfVariants(reader, kind.variants, first)
      : kitOf(reader, kind.node, { ...kind.state, size: first.size })
    return { kind, model, kit, node: kind.node, groups: kind.groups }
  })
  // `room` decides first. Printed equipment adds 7, which with the small bonuses in `room` can
  // outweigh one extra model (10 points) but not two. The 0.5 breaks ties against the first kind,
  // which is often the leader.
  const rank = (bearer: (typeof bearers)[number]) =>
    room(bearer.kind, sizes) +
    (isPrintedEquipment(reader, bearer.kit.gain) ? 7 : 0) +
    (bearer === bearers[0] ? 0 : 0.5)
  const fill = bearers.reduce((best, bearer) => (rank(bearer) > rank(best) ? bearer : best)).kind
  // The catalogue doesn't say which model carries the unit's shared wargear, so choose the leader if there is one.
  const holder = single
    ? bearers[0]!
    : (bearers.find(({ kind }) => kind !== fill && kind.ranges[0]!.min >= 1) ??
      bearers.find(({ kind }) => kind === fill)!)
  const moves: OptionMigration[] = []
  const named = single ? [] : namedCarriers(reader, loose, bearers, first)
  for (const { item, carriers } of named) {
    // The item's maximum at each size, measured once and shared by all its carriers.
    const maxes = sizes.map((size) => tree.limits(item, { ...base, size }).max)
    for (const { kit, model } of carriers) {
      // `readItem` adds its slots at the end of the kit, so slicing from the earlier length gives
      // just the slots of this item.
      const before = kit.slots.length
      readItem(reader, item, first, kit)
      for (const slot of kit.slots.slice(before)) {
        // Each carrier can take the item once. The limit for the whole unit goes into `wide` under
        // the item's id, the same key on every carrier, so that they count against it together.
        slot.max = 1
        for (const choice of slot.choices) choice.wide.push({ key: item.id, maxes })
        // Lists saved earlier have this item on another model (`holder`), so migrate it to the model that the card
        // names.
        for (const { name } of carriers.includes(holder) ? [] : slot.choices)
          moves.push({ from: [name], to: name, fromModel: holder.model.name, model: model.name })
      }
    }
  }
  // For an item inside a group, `within` is the group, which is what `loose` contains. Without the
  // second test the group would be read again and given to `holder`.
  const isNamed = (item: LinkedNode) => named.some((each) => each.item === item || each.within === item)
  /** Replaces a group by its only item if the group has no limit of its own. */
  const alone = (item: LinkedNode): LinkedNode => {
    // An item that isn't a group gives an empty list here, so it comes back unchanged.
    const [only, ...others] = item.group ? tree.children(item, first) : []
    return only && !only.group && !others.length && !Number.isFinite(tree.limits(item, first).max)
      ? only
      : item
  }
  for (const item of loose.filter((each) => !isNamed(each)).map(alone)) {
    const { min } = tree.limits(item, first)
    // A single item that the unit must have goes to every kind of model. Groups and optional items
    // go to `holder` alone.
    for (const bearer of min >= 1 && !item.group ? bearers : [holder]) {
      const before = bearer.kit.slots.length
      readItem(reader, item, first, bearer.kit)
      const maxes = sizes.map((size) => tree.limits(item, { ...base, size }).max)
      const most = Math.max(...maxes)
      for (const slot of bearer.kit.slots.slice(before)) {
        // A unit may have two of an item, but only one model to carry it. That model can then have both.
        if (!item.group && Number.isFinite(most) && bearer.kind.ranges.at(-1)!.max < most) {
          // If the unit may have 2 of an item and this kind has at most 1 model, then 1 < 2 and
          // both the slot and its choices are raised to 2.
          slot.max = most
          for (const choice of slot.choices) choice.max = most
        }
        if (!single && Number.isFinite(maxes[0]))
          for (const choice of slot.choices) choice.wide.push({ key: item.id, maxes })
      }
    }
  }
  // This needs the complete kits, as it looks for the same limit key on other models, and it must
  // run before `setModelCountRange`, as it narrows `kind.ranges`.
  if (!single) ownLimits(bearers)
  for (const kinds of single ? [] : exclusivePairs(reader, merged, base)) {
    // A maximum of 1 at every size, counted over both kinds together.
    const cap = capFor(caps, { key: kinds.map(({ key }) => key).join(), maxes: sizes.map(() => 1) })
    cap.models = bearers.filter(({ kind }) => kinds.includes(kind)).map(({ model }) => model.name)
  }
  for (const { kind, model, kit } of bearers) {
    // This also sets `min`, which the kind that fills the unit keeps when its maximum and size
    // rules are deleted below.
    if (!single) setModelCountRange(model, kind.ranges, sizes)
    if (kind === fill && !single) {
      // This kind of model fills up the unit, so it has no limits of its own.
      model.fill = true
      delete model.max
      delete model.sizeRules
    }
    addEquipmentToModel(reader, model, kit, caps, { ...kind.state, size: first.size }, single)
    // A limit is worth a shared cap only if another kind has the same key at the first size.
    const shared = (key: string) =>
      merged.some((other) => other !== kind && other.wide[0]?.some((w) => w.key === key))
    for (const [i, { key }] of (kind.wide[0] ?? []).entries()) {
      if (!shared(key)) continue
      // `wide` is indexed by size, then by limit. The same position `i` is read at each size, and
      // a size without an entry there gets a maximum of 0.
      const cap = capFor(caps, { key, maxes: sizes.map((_, at) => kind.wide[at]?.[i]?.max ?? 0) })
      // Kinds with the same key meet in one cap, and each adds its name once.
      if (!cap.models?.includes(model.name)) cap.models = [...(cap.models ?? []), model.name]
    }
    const mate = kind.team && bearers.find((other) => other.kind.key === kind.team)
    if (mate) model.team = mate.model.name
  }
  const crowdCaps = single
    ? []
    : crowdLimits(
        bearers.map(({ kind, model }) => ({ kind, model })),
        crowds,
        fill,
        sizes,
      )
  const built = finish(bearers, caps, crowdCaps, single, sizes)
  if (moves.length) built.composition.optionMigrations = moves
  return { ...built, misfits }
}

interface Carried<T> {
  item: LinkedNode
  /** The group that contains the item. */
  within: LinkedNode
  carriers: T[]
}

/** Finds items that the catalogue lists for the whole unit, although the card names the models that can carry them. */
function namedCarriers<T extends { kind: Merged }>(
  { tree, carriers }: KitReader,
  loose: LinkedNode[],
  bearers: T[],
  state: ListState,
): Carried<T>[] {
  return loose.flatMap((within) =>
    (within.group ? tree.children(within, state) : [within]).flatMap((item): Carried<T>[] => {
      const model = foldPlural(carriers.get(itemKey(item.name)) ?? '')
      // The wargear part of a model's name is cut before comparing, so "Gunner w/ cannon" and
      // "Gunner with rifle" are both carriers if the card names a Gunner.
      const named = bearers.filter(({ kind }) => foldPlural(withoutWargear(kind.name)) === model)
      return named.length ? [{ item, within, carriers: named }] : []
    }),
  )
}

/**
 * A limit can sit on the kit as a whole or on one of its choices, so a search for a shared key has
 * to look at both.
 */
const capsOf = ({ wide, slots }: Kit): string[] => [
  ...wide.map(({ key }) => key),
  ...slots.flatMap((slot) => slot.choices.flatMap((choice) => choice.wide.map(({ key }) => key))),
]

/**
 * Turns a limit on wargear into one on models: if every gunner has a cannon and nobody else does, "one cannon" means
 * one gunner.
 */
function ownLimits(bearers: { kind: Merged; kit: Kit }[]): void {
  for (const { kind, kit } of bearers) {
    // The filter also changes `kind.ranges`: a limit that no other kit shares leaves the kit and
    // lives on as a maximum number of models.
    kit.wide = kit.wide.filter(({ key, maxes }) => {
      if (bearers.some((other) => other.kit !== kit && capsOf(other.kit).includes(key))) return true
      // A range of 1 to 5 with a limit of 2 becomes 1 to 2. With a limit of 0 it becomes 1 to 1,
      // as the maximum may not fall below the minimum.
      kind.ranges = kind.ranges.map(({ min, max }, i) => ({
        min,
        max: Math.max(min, Math.min(max, maxes[i]!)),
      }))
      return false
    })
  }
}

/** Pairs of model kinds of which the unit can only have one, as each hides the other. */
function exclusivePairs({ tree, sizes }: KitReader, kinds: Merged[], base: ListState): Merged[][] {
  const size = sizes.at(-1)!
  const hides = (a: Merged, b: Merged) => {
    // Conditions may refer to an entry by its own id or by the id of the link to it, so both count
    // as taken.
    const ids = [a.node.id, ...(a.node.linkId ? [a.node.linkId] : [])]
    return tree.hidden(b.node, { ...base, size, taken: new Set(ids) })
  }
  // Starting at `i + 1` gives each pair once. Hiding must work both ways; if only one kind hides
  // the other, no cap is made.
  return kinds.flatMap((a, i) =>
    kinds.slice(i + 1).flatMap((b) => (hides(a, b) && hides(b, a) ? [[a, b]] : [])),
  )
}

const newModel = (name: string): CompModel => ({ name, fixedWeapons: [], weaponGroups: [] })

/**
 * Gives a rule only where the value differs from that of the previous size; the first value is the
 * base and needs none. Values 1, 1, 2 for sizes 5, 10, 15 give one rule, at 15 models.
 */
const sizeRules = (values: number[], sizes: number[], as: 'setMin' | 'setMax'): SizeRule[] =>
  values.flatMap((value, i) =>
    i > 0 && value !== values[i - 1] ? [{ op: 'atLeast' as const, models: sizes[i]!, [as]: value }] : [],
  )

/**
 * Ranges 4–4 and 9–20 for sizes 5 and 10 give a base of 4 to 4 and one rule at 10 models with
 * `setMin` 9 and `setMax` 10, as no maximum may exceed the size.
 */
export function setModelCountRange(model: CompModel, ranges: Range[], sizes: number[]): void {
  const mins = ranges.map((range) => range.min)
  const maxes = ranges.map((range, i) => Math.min(range.max, sizes[i]!))
  model.min = mins[0]
  model.max = maxes[0]
  const rules = new Map<number, SizeRule>()
  for (const rule of [...sizeRules(mins, sizes, 'setMin'), ...sizeRules(maxes, sizes, 'setMax')]) {
    // Minimum and maximum rules for the same size are joined into one.
    rules.set(rule.models, { ...rules.get(rule.models), ...rule })
  }
  // Minimum rules were inserted first, so a maximum rule for a smaller size could otherwise come
  // after them.
  if (rules.size) model.sizeRules = [...rules.values()].sort((a, b) => a.models - b.models)
}

/** Score for choosing the kind of model that fills up a unit. The more of these models it can have, the higher. */
function room(kind: Merged, sizes: number[]): number {
  // Judged at the largest size. With size 10, a kind of 4 to 9 models that is also required at the
  // first size scores 1000 + 90 + 3 = 1093, while a leader of exactly 1 scores 10, plus 5 if it is
  // the default.
  const { min, max } = kind.ranges.at(-1)!
  const free = Math.min(max, sizes.at(-1)!) - min
  const first = free > 0 && kind.ranges[0]!.min > 0 ? 3 : 0
  return (free > 0 ? 1000 : 0) + Math.min(max, sizes.at(-1)!) * 10 + (kind.isDefault ? 5 : 0) + first
}

// ---- Merging alternative kinds of models ----

interface Merged extends ModelKind {
  /**
   * The kinds that were merged, with the lead first. Absent on a kind that stands for itself.
   */
  variants?: ModelKind[]
}

/**
 * "One of these three sergeants" can't be expressed as limits of three kinds, so they become one kind with a choice of
 * wargear.
 */
function mergeAlternatives(kinds: ModelKind[], crowds: SharedModelLimit[], sizes: number[]): Merged[] {
  let out: Merged[] = kinds
  for (const crowd of crowds) {
    const members = out.filter((kind) => crowd.keys.includes(kind.key))
    const ranges = crowd.ranges.flatMap((range) => range ?? [])
    // Sizes without a range were dropped above, so the lengths differ if any is missing. The total
    // must be an exact, positive number at every size.
    const fixed =
      ranges.length === sizes.length && ranges.every((range) => range.min === range.max && range.min > 0)
    // If every member has a fixed count, there is nothing to choose between.
    const open = members.some((kind) => kind.ranges.some((range) => range.min < range.max))
    // A limit that covers more than half the unit stays a limit: at size 10, 5 models can be
    // merged but 6 can't.
    const whole = ranges.some((range, i) => range.min > sizes[i]! / 2)
    // The last test fails if an earlier merge has already absorbed one of the members, since only
    // the lead's key survives.
    if (!fixed || !open || whole || members.length < 2 || members.length !== crowd.keys.length) continue
    const lead = members.find((kind) => kind.isDefault) ?? members[0]!
    const ordered = [lead, ...members.filter((kind) => kind !== lead)]
    // Key, node and state come from the lead, but the counts are those of the whole choice.
    const merged: Merged = { ...lead, name: baseName(members, crowd), ranges, variants: ordered }
    // The merged kind takes the place of its first member, which keeps the order. `compositionOf`
    // treats the first kind differently when ranking.
    out = out.flatMap((kind) => (kind === members[0] ? [merged] : members.includes(kind) ? [] : [kind]))
  }
  return out
}

const withoutWargear = (name: string) => name.replace(/\s+(w\/|with |and ).*$/i, '')

function baseName(members: ModelKind[], crowd: SharedModelLimit): string {
  const names = [...new Set(members.map((kind) => withoutWargear(kind.name)))]
  // Variants that differ only in wargear share a base name. Otherwise the limit's name is used,
  // without a leading count such as "1-2 ".
  return names.length === 1 ? names[0]! : normalizedSpelling(crowd.name).replace(/^\d+(-\d+)? /, '')
}

/**
 * Weapons that every variant has are fixed, and the rest becomes a choice of exactly one variant.
 * Bolter and sword against bolter and axe gives a fixed bolter and a choice of sword or axe.
 */
function kitOfVariants(reader: KitReader, variants: ModelKind[], first: ListState): Kit {
  const kits = variants.map((kind) => kitOf(reader, kind.node, { ...kind.state, size: first.size }))
  const common = kits[0]!.gain.weapons.filter((weapon) =>
    kits.every((kit) => kit.gain.weapons.some((other) => sameWeapon(other, weapon))),
  )
  const own = ({ gain }: Kit): WeaponsAndAbilities => ({
    ...gain,
    weapons: gain.weapons.filter((weapon) => !common.some((other) => sameWeapon(other, weapon))),
    names: gain.names.filter((name) => !common.some((weapon) => weapon.name === name)),
  })
  const choices = kits.map((kit, i): PickableItem => {
    const node = variants[i]!.node
    const gain = own(kit)
    // A variant with nothing beyond the common weapons is offered under its own name.
    const name = gain.names.length ? combinedName(gain.names) : variants[i]!.name
    // The variant's limits and nested slots travel with its choice, so they apply only when it is
    // chosen. That is why the returned kit has an empty `wide`.
    return { name, gain, max: 1, wide: kit.wide, ids: [node.id], node, slots: kit.slots }
  })
  const fixed: WeaponsAndAbilities = { weapons: common, counts: new Map(), abilities: [], names: [] }
  const slot = {
    name: 'Wargear',
    min: 1,
    max: 1,
    defaults: [],
    choices,
    node: variants[0]!.groups.at(-1) ?? variants[0]!.node,
  }
  return { gain: fixed, slots: [slot], wide: [] }
}

// ---- Limits on several kinds of models together ----

function crowdLimits(
  members: { kind: Merged; model: CompModel }[],
  crowds: SharedModelLimit[],
  fill: Merged,
  sizes: number[],
): SharedCap[] {
  // The unit itself is treated as one more limit, so that the other kinds together leave space for
  // the one that fills it.
  const whole: SharedModelLimit = {
    name: 'Unit',
    keys: members.map(({ kind }) => kind.key),
    ranges: sizes.map((size) => ({ min: size, max: size })),
  }
  return [...crowds, whole].flatMap((crowd, i): SharedCap[] => {
    const inside = members.filter(({ kind }) => crowd.keys.includes(kind.key) && kind !== fill)
    // One kind alone is already bounded by its own maximum.
    if (inside.length < 2) return []
    const hasFill = crowd.keys.includes(fill.key)
    const maxes = sizes.map((size, at) => {
      const range = crowd.ranges[at]
      // The required models of the filling kind are set aside: with a limit of 10 and at least 4
      // of them, the others may have 6 together. A size without a range is bounded only by the
      // size.
      return range ? Math.min(range.max, size) - (hasFill ? fill.ranges[at]!.min : 0) : size
    })
    const rules = sizeRules(maxes, sizes, 'setMax')
    const models = inside.map(({ model }) => model.name)
    // The position keeps keys apart when two limits have the same name.
    const key = `${normalizedSpelling(crowd.name)} ${i + 1}`
    return [{ key, max: maxes[0]!, models, ...(rules.length && { sizeRules: rules }) }]
  })
}

const finish = (
  bearers: BuiltComposition['bearers'],
  caps: SharedCaps,
  crowdCaps: SharedCap[],
  single: boolean,
  sizes: number[],
): Omit<BuiltComposition, 'misfits'> => ({
  composition: withoutUnreachableLimits(
    bearers.map(({ model }) => model),
    caps,
    crowdCaps,
    single,
    sizes,
  ),
  bearers: bearers.map(({ model, node, groups }) => ({ model, node, groups })),
})

/** The models, without limits that no loadout can reach. */
export function withoutUnreachableLimits(
  models: CompModel[],
  caps: SharedCaps,
  crowdCaps: SharedCap[],
  single: boolean,
  sizes: number[],
): Composition {
  const composition: Composition = { models }
  if (single) composition.singleModel = true
  // Catalogue ids give way to running numbers, assigned before duplicates are removed, so the
  // final list may skip a number.
  const itemCaps = [...caps.values()].map(({ maxes, ...cap }, i): SharedCap => {
    const rules = sizeRules(maxes, sizes, 'setMax')
    return { ...cap, key: `limit ${i + 1}`, ...(rules.length && { sizeRules: rules }) }
  })
  // Caps that are equal in all but their key are the same limit, and the first one stays.
  const counted = ({ key, ...cap }: SharedCap) => JSON.stringify(cap)
  composition.sharedCaps = [
    ...crowdCaps,
    ...itemCaps.filter((cap, i) => itemCaps.findIndex((other) => counted(other) === counted(cap)) === i),
  ]
  // This works on the finished composition in place, so models and caps must both be set by now.
  dropUnreachableCaps(composition, sizes)
  return composition
}
