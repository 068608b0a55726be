import { foldName } from '@/basics/names'
import type { CompModel, Datasheet, ModelProfile, StatMod } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { modelAlloc, optKey } from '@/w40k/lists/loadout/composition'
import { unitLoadout } from '@/w40k/lists/loadout/defaults'
import { modelInstances } from '@/w40k/lists/loadout/instances'
import { shapeOf } from '@/w40k/lists/loadout/tiers'
import type { PickMap, RosterUnit, UnitComp } from '@/w40k/lists/records'
import { applyStatDelta, type Boost, type Boosts } from './characteristics'
import { defensiveSave, FNP_NAME, INVULN_NAME, kitInvuln } from './saves'
import { type SheetUnit, unitMods } from './unitMods'

/** One row of characteristics. */
export interface StatBlock {
  /** Absent when the unit has a single profile and one kind of model. */
  label?: string
  /** The models that the row stands for; 0 for a datasheet outside a list. */
  count: number
  stats: ModelProfile
  boosts: Boosts
  /** What changed something, in order. */
  notes: string[]
  /** Set on the row of the one model that bears the unit's Enhancement. */
  bearer?: boolean
  models: Record<string, number>
  /** The invulnerable save that each model of the row has from its own wargear. */
  inv?: string
}

export const buffGlyph = (boost: Boost | undefined): string => (boost === 'down' ? '▼' : '▲')

// ---- Profiles and the bearer ----

export function statlineOf(datasheet: Datasheet, model: CompModel): ModelProfile | undefined {
  const { statlines, composition } = datasheet
  const key = foldName(model.statMatch ?? model.name)
  const exact = statlines.find((line) => foldName(line.label) === key)
  if (exact) return exact
  const heads = statlines.filter((line) => line.label && key.startsWith(foldName(line.label)))
  const longest = heads.sort((a, b) => b.label.length - a.label.length)[0]
  const [first] = statlines
  if (longest || !first) return longest
  const ofAnother = composition?.models.some(
    (other) => other.name !== model.name && foldName(other.name) === foldName(first.label),
  )
  return (ofAnother && statlines.find((line) => foldName(line.label) === foldName(datasheet.name))) || first
}

/** Tells which models of the unit are Characters. */
export function characterModels({ modelKeywords }: Datasheet): (model: string) => boolean {
  const rows = (modelKeywords ?? []).filter(({ keyword }) => keyword.toLowerCase() === 'character')
  const names = new Set(rows.flatMap(({ models }) => models.map(foldName)))
  return (model) => names.has(foldName(model))
}

export interface Bearer {
  model: string
  size: number
}

/** The model that bears the unit's Enhancement, where the unit has more than one. */
export function enhancementBearer(datasheet: Datasheet, unit: RosterUnit | undefined): Bearer | undefined {
  if (!unit?.enhancementName) return undefined
  const { composition, size } = shapeOf(datasheet, unit)
  if (!composition || size <= 1) return undefined
  const { counts } = unitLoadout(composition, size, unit.comp)
  const fielded = composition.models.filter((model) => (counts[model.name] ?? 0) > 0)
  const isCharacter = characterModels(datasheet)
  const wounds = (model: CompModel) => Number(statlineOf(datasheet, model)?.W) || 0
  const most = Math.max(...fielded.map(wounds))
  const bearer =
    fielded.find((model) => isCharacter(model.name)) ?? fielded.find((model) => wounds(model) === most)
  return bearer && { model: bearer.name, size }
}

// ---- Extra wounds by wargear ----

interface WoundGroup {
  wounds: number
  count: number
}

interface PickedWounds {
  each: number
  n: number
  label?: string
}

const pickedWounds = (model: CompModel, picks: Readonly<PickMap>): PickedWounds[] =>
  model.weaponGroups
    .flatMap((group) => group.options)
    .flatMap((option) => {
      const n = picks[optKey(option)] ?? 0
      return option.addWounds && n > 0 ? [{ each: option.addWounds, n, label: option.statLabel }] : []
    })

/** The extra wounds of each model; the bearer, who comes first, is given some only after all others. */
function woundsByModel(
  model: CompModel,
  { comp, count, hasBearer }: { comp: UnitComp; count: number; hasBearer: boolean },
): number[] {
  if (model.perModel) {
    return Array.from({ length: count }, (_, at) =>
      pickedWounds(model, comp.inst?.[model.name]?.[at] ?? {}).reduce(
        (sum, { each, n }) => sum + each * n,
        0,
      ),
    )
  }
  const wounds = Array.from({ length: count }, () => 0)
  const given = pickedWounds(model, modelAlloc(model, comp)).flatMap(({ each, n }) =>
    Array.from({ length: n }, () => each),
  )
  given.forEach((each, turn) => {
    const at = (turn + (hasBearer ? 1 : 0)) % count
    wounds[at] = (wounds[at] ?? 0) + each
  })
  return wounds
}

function groupWounds(wounds: readonly number[], smallestFirst: boolean): WoundGroup[] {
  const counts = new Map<number, number>()
  for (const each of wounds) counts.set(each, (counts.get(each) ?? 0) + 1)
  return [...counts]
    .map(([each, count]) => ({ wounds: each, count }))
    .sort((a, b) => (smallestFirst ? a.wounds - b.wounds : b.wounds - a.wounds))
}

// ---- Blocks ----

interface BlockArgs extends SheetUnit {
  /** As the rules of list building see it: without what army and detachment add in play. */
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

/** What the model type itself sets, as a change named after its kit. */
function kindMods(model: CompModel): StatMod[] {
  const set = Object.entries(model.statSet ?? {})
    .map(([key, value]) => [key, Number.parseInt(`${value}`, 10)] as const)
    .filter(([, value]) => Number.isFinite(value))
  if (!set.length) return []
  const source = model.fixedAbilities?.[0]?.name ?? model.statLabel ?? model.name
  return [{ source, statSet: Object.fromEntries(set) }]
}

type WoundedBlock = StatBlock & { wounds: number; kind: string }

export function unitStatBlocks(args: BlockArgs): StatBlock[] {
  const { data, roster, rosterUnit: unit } = args
  const shape = unit && shapeOf(data, unit)
  if (!unit || !shape?.composition) return printedBlocks(data)
  if (!data.statlines.length) return []
  const { composition, size } = shape
  const comp = unitLoadout(composition, size, unit.comp)
  const mods = unitMods(args, { listTime: args.listTime })
  const bearer = enhancementBearer(data, unit)
  const others = bearer ? mods.filter((mod) => !mod.bearerOnly) : mods
  const edition = roster && rosterEdition(roster)
  const labelled = data.statlines.length > 1 || composition.models.length > 1

  const blocks: WoundedBlock[] = []
  for (const model of composition.models) {
    const count = comp.counts[model.name] ?? 0
    const printed = statlineOf(data, model)
    if (count <= 0 || !printed) continue
    const ownLabel = model.statLabel ?? (printed.label || model.name)
    const plain = labelled ? ownLabel : undefined
    const hasBearer = bearer?.model === model.name
    const wounds = woundsByModel(model, { comp, count, hasBearer })
    const parts = hasBearer
      ? [
          { isBearer: true, wounds: wounds.slice(0, 1), mods },
          { isBearer: false, wounds: wounds.slice(1), mods: others },
        ]
      : [{ isBearer: false, wounds, mods: others }]
    const groups = parts.map((part) => ({
      ...part,
      groups: groupWounds(part.wounds, Boolean(model.perModel)),
    }))
    const boosted = model.perModel ? undefined : pickedWounds(model, modelAlloc(model, comp)).at(-1)?.label
    const differ = boosted !== undefined && groups.some((part) => part.groups.length > 1)
    for (const part of groups) {
      if (!part.wounds.length) continue
      const changed = applyStatDelta(printed, part.mods, edition)
      const set = applyStatDelta(changed.stats, kindMods(model), edition)
      for (const { wounds: extra, count: n } of part.groups) {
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
  return merged(withKitSaves(blocks, modelInstances(data, unit, size)))
}

const woundKey = (model: string, wounds: number) => `${wounds}|${model}`

/** Gives a block the invulnerable save that all models of its kind and wounds carry. */
function withKitSaves(
  blocks: readonly WoundedBlock[],
  instances: ReturnType<typeof modelInstances>,
): StatBlock[] {
  const kits = new Map<string, { saves: Set<string | undefined>; left: number }>()
  for (const { model, wounds, abilities } of instances) {
    const kit = kits.get(woundKey(model, wounds)) ?? { saves: new Set(), left: 0 }
    kit.saves.add(kitInvuln(abilities))
    kit.left++
    kits.set(woundKey(model, wounds), kit)
  }
  for (const { kind, wounds, count } of blocks) {
    const kit = kits.get(woundKey(kind, wounds))
    if (kit) kit.left -= count
  }
  return blocks.map(({ kind, wounds, ...block }) => {
    const kit = kits.get(woundKey(kind, wounds))
    const inv = kit?.left === 0 && kit.saves.size === 1 ? [...kit.saves][0] : undefined
    return inv ? { ...block, inv } : block
  })
}

const sameRow = ({ label = '', stats, boosts, notes, bearer = false }: StatBlock): string =>
  JSON.stringify([label, stats, Object.entries(boosts).sort(), notes, bearer])

function merged(blocks: readonly StatBlock[]): StatBlock[] {
  const rows = new Map<string, StatBlock>()
  for (const block of blocks) {
    const key = sameRow(block)
    const first = rows.get(key)
    if (!first) {
      rows.set(key, block)
      continue
    }
    const models = { ...first.models }
    for (const [name, n] of Object.entries(block.models)) models[name] = (models[name] ?? 0) + n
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

// ---- Rows of text ----

export interface StatRow {
  label?: string
  count: number
  parts: string[]
}

export function unitStatRows(args: SheetUnit): StatRow[] {
  const { data } = args
  const invuln = defensiveSave(data, INVULN_NAME)
  const fnp = defensiveSave(data, FNP_NAME)
  const blocks = args.rosterUnit
    ? unitStatBlocks(args)
    : data.statlines
        .filter((line) => !line.ref)
        .map((stats) => ({ label: stats.label, count: 0, stats, boosts: {} as Boosts }))
  const rows = new Map<string, StatRow>()
  for (const { label, count, stats, boosts } of blocks) {
    const part = (key: 'M' | 'T' | 'Sv' | 'W' | 'Ld' | 'OC', head: string) =>
      stats[key] ? [`${head}${stats[key]}${boosts[key] ? buffGlyph(boosts[key]) : ''}`] : []
    const parts = [
      ...part('M', 'M'),
      ...part('T', 'T'),
      ...part('Sv', 'Sv '),
      ...part('W', 'W'),
      ...(invuln ? [`InSv ${invuln}`] : []),
      ...(fnp ? [`FNP ${fnp}`] : []),
      ...part('Ld', 'Ld '),
      ...part('OC', 'OC '),
    ]
    if (!parts.length) continue
    const key = parts.join(' · ')
    const first = rows.get(key)
    if (!first) {
      rows.set(key, { label, count, parts })
      continue
    }
    first.count += count
    if (first.label !== label) first.label = undefined
  }
  const result = [...rows.values()]
  return result.length === 1 ? result.map(({ count, parts }) => ({ count, parts })) : result
}

/** One line of text for each row of characteristics. */
export function unitStatSummary(args: SheetUnit): string {
  const rows = unitStatRows(args)
  if (rows.length <= 1) return rows.map(({ parts }) => parts.join(' · ')).join('')
  return rows
    .map(({ label, count, parts }) => {
      const head = [count > 0 ? `${count}×` : '', label ?? ''].filter(Boolean).join(' ')
      const text = parts.join(' · ')
      if (!head) return text
      return label ? `${head} · ${text}` : `${head} ${text}`
    })
    .join('\n')
}
