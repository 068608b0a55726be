/*
 * Turns a unit into the rows of characteristics shown for it, with equal models gathered in one
 * row. A datasheet outside a list gives its printed profiles. Otherwise `unitStatBlocks` goes
 * through the model types, separates the Enhancement's bearer, groups models by extra wounds and
 * applies the changes to the printed profile. The resulting blocks pass through `withKitSaves` and
 * then `merged`; that order matters, because the first needs the model type and wounds of each
 * block, which it strips before blocks are joined.
 */
import type { CompModel, Datasheet, ModelProfile, StatMod } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { modelAlloc } from '@/w40k/lists/loadout/composition'
import { unitLoadout } from '@/w40k/lists/loadout/defaults'
import { modelInstances } from '@/w40k/lists/loadout/instances'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import { enhancementBearer, statlineOf } from './bearer'
import { applyStatDelta, type Boosts } from './characteristics'
import { hasWargearSaves, kitInvuln } from './modelSaves'
import { type UnitStatsInput, unitMods } from './unitMods'
import { extraWoundsByModel, woundGroupsOf, woundsFromWargear } from './wounds'

/** One row of characteristics. */
export interface StatBlock {
  /** Absent when the unit has a single profile and one kind of model. */
  label?: string
  /** Number of models that the row is for; 0 for a datasheet outside a list. */
  count: number
  /**
   * The values after all changes, including wounds from wargear.
   */
  stats: ModelProfile
  boosts: Boosts
  /** Names of everything that changed a characteristic, in order. */
  notes: string[]
  /** Set on the row of the one model that bears the unit's Enhancement. */
  bearer?: boolean
  /**
   * How many models of each type the row covers, by name. It is empty for printed profiles, and
   * has several entries once rows of different types are merged.
   */
  models: Record<string, number>
  /** The invulnerable save that each model of the row has from its own wargear. */
  inv?: string
}

interface BlockArgs extends UnitStatsInput {
  /** Leaves out the changes made by detachment rules, which apply only during play. */
  listTime?: boolean
}

const printedBlocks = ({ statlines }: Datasheet): StatBlock[] =>
  statlines.map((stats) => ({
    ...(statlines.length > 1 ? { label: stats.label } : {}),
    count: 0,
    stats,
    boosts: {},
    notes: [],
    models: {},
  }))

/** The change that a model type's fixed wargear makes to its characteristics, with the wargear's name as the source. */
function kindMods(model: CompModel): StatMod[] {
  // Only the leading whole number of a value is kept, so `6"` becomes 6, and a value that doesn't
  // start with a number is dropped.
  const set = Object.entries(model.statSet ?? {})
    .map(([key, value]) => [key, Number.parseInt(`${value}`, 10)] as const)
    .filter(([, value]) => Number.isFinite(value))
  if (!set.length) return []
  const source = model.fixedAbilities?.[0]?.name ?? model.statLabel ?? model.name
  return [{ source, statSet: Object.fromEntries(set) }]
}

/**
 * `wounds` is the extra from wargear, not the total. With `kind`, the model type's name, it links
 * a block to its model instances.
 */
type WoundedBlock = StatBlock & { wounds: number; kind: string }

export function unitStatBlocks(args: BlockArgs): StatBlock[] {
  const { data, roster, rosterUnit: unit } = args
  const shape = unit && compositionAndSizeOf(data, unit)
  if (!unit || !shape?.composition) return printedBlocks(data)
  if (!data.statlines.length) return []
  const { composition, size } = shape
  const comp = unitLoadout(composition, size, unit.comp)
  const mods = unitMods(args, { listTime: args.listTime })
  const bearer = enhancementBearer(data, unit)
  // Models other than the bearer must not get the changes meant for the bearer. If the unit has no
  // bearer, the list stays whole.
  const others = bearer ? mods.filter((mod) => !mod.bearerOnly) : mods
  const edition = roster && rosterEdition(roster)
  const labelled = data.statlines.length > 1 || composition.models.length > 1

  const blocks: WoundedBlock[] = []
  for (const model of composition.models) {
    const count = comp.counts[model.name] ?? 0
    const printed = statlineOf(data, model)
    if (count <= 0 || !printed) continue
    // `||` also passes over an empty printed label, so the model's name is used then.
    const ownLabel = model.statLabel ?? (printed.label || model.name)
    const plain = labelled ? ownLabel : undefined
    const hasBearer = bearer?.model === model.name
    // One number for each model. With a bearer, the first entry is taken as the bearer's, which
    // the `slice` calls below depend on.
    const wounds = extraWoundsByModel(model, { comp, count, hasBearer })
    const parts = hasBearer
      ? [
          { isBearer: true, wounds: wounds.slice(0, 1), mods },
          { isBearer: false, wounds: wounds.slice(1), mods: others },
        ]
      : [{ isBearer: false, wounds, mods: others }]
    const groups = parts.map((part) => ({
      ...part,
      groups: woundGroupsOf(part.wounds, Boolean(model.perModel)),
    }))
    const boosted = model.perModel
      ? undefined
      : woundsFromWargear(model, modelAlloc(model, comp)).at(-1)?.label
    // True if models within one part differ in wounds. Those without the extra then need a label
    // too, to stand apart from the boosted row.
    const differ = boosted !== undefined && groups.some((part) => part.groups.length > 1)
    for (const part of groups) {
      // A bearer who is the only model of the type leaves the second part empty.
      if (!part.wounds.length) continue
      const changed = applyStatDelta(printed, part.mods, edition)
      // Fixed wargear is applied to the stats that the unit's changes have already altered, so the
      // order of these two calls can affect the result.
      const set = applyStatDelta(changed.stats, kindMods(model), edition)
      for (const { wounds: extra, count: n } of part.groups) {
        // If W isn't a number the sum is NaN, and the row keeps the printed W without a boost.
        const total = Number(set.stats.W) + extra
        const raised = extra > 0 && Number.isFinite(total)
        const label = extra > 0 ? (boosted ?? plain) : differ ? ownLabel : plain
        blocks.push({
          ...(label ? { label } : {}),
          count: n,
          stats: raised ? { ...set.stats, W: `${total}` } : set.stats,
          boosts: { ...changed.boosts, ...set.boosts, ...(raised ? { W: 'up' } : {}) },
          notes: [...changed.notes, ...set.notes],
          ...(part.isBearer ? { bearer: true } : {}),
          models: { [model.name]: n },
          wounds: extra,
          kind: model.name,
        })
      }
    }
  }
  return merged(withKitSaves(blocks, hasWargearSaves(data) ? modelInstances(data, unit, size) : []))
}

const woundKey = (model: string, wounds: number) => `${wounds}|${model}`

/** Adds the invulnerable save from wargear to each block whose models all have it. */
function withKitSaves(
  blocks: readonly WoundedBlock[],
  instances: ReturnType<typeof modelInstances>,
): StatBlock[] {
  // `left` starts as the number of instances with the same type and extra wounds, and the blocks'
  // counts are then taken off. `saves` also records undefined, for a model without a save.
  const kits = new Map<string, { saves: Set<string | undefined>; left: number }>()
  for (const { model, wounds, abilities } of instances) {
    const kit = kits.get(woundKey(model, wounds)) ?? { saves: new Set(), left: 0 }
    kit.saves.add(kitInvuln(abilities))
    kit.left++
    kits.set(woundKey(model, wounds), kit)
  }
  // This must finish before any block is given a save, since a bearer's block and the block of its
  // fellows can share a key: 3 instances less 1 and 2 leave 0.
  for (const { kind, wounds, count } of blocks) {
    const kit = kits.get(woundKey(kind, wounds))
    if (kit) kit.left -= count
  }
  return blocks.map(({ kind, wounds, ...block }) => {
    const kit = kits.get(woundKey(kind, wounds))
    // The save is shown only if instances and blocks agree in number and all the models have the
    // same one. Fields on two of three Guards give the set "4+" and undefined, whose size of 2
    // rules it out.
    const inv = kit?.left === 0 && kit.saves.size === 1 ? [...kit.saves][0] : undefined
    return inv ? { ...block, inv } : block
  })
}

/**
 * Count, models and `inv` are left out, so rows that differ only in these are merged. The boosts
 * are sorted because their order of insertion may vary.
 */
const sameRow = ({ label = '', stats, boosts, notes, bearer = false }: StatBlock): string =>
  JSON.stringify([label, stats, Object.entries(boosts).sort(), notes, bearer])

function merged(blocks: readonly StatBlock[]): StatBlock[] {
  // A Map keeps a key's first position when its value is replaced, so a merged row stays where its
  // first block stood.
  const rows = new Map<string, StatBlock>()
  for (const block of blocks) {
    const key = sameRow(block)
    const first = rows.get(key)
    if (!first) {
      rows.set(key, block)
      continue
    }
    // Copied before adding, so that the block passed in isn't changed.
    const models = { ...first.models }
    for (const [name, n] of Object.entries(block.models)) models[name] = (models[name] ?? 0) + n
    // The save survives only if both sides have the same one. A Sergeant with a 4+ merged with
    // four models without a save gives a row of 5 that shows none.
    const { inv, ...rest } = first
    rows.set(key, {
      ...rest,
      ...(inv && inv === block.inv ? { inv } : {}),
      count: first.count + block.count,
      models,
    })
  }
  return [...rows.values()]
}
