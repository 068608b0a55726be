/*
 * Finds the picks that a saved loadout loses when it is clamped to what the unit allows. Both
 * exported functions update the saved names with migrateSavedPicks, clamp the original loadout
 * separately, and let picksBeside line up the two results. pickOverflow also runs
 * rangedCapOverflow and skips the models reported there, so a caller that wants the full picture
 * needs both results.
 */
import type { CompModel, Composition } from '@/w40k/data/records'
import type { PickMap, UnitComp } from '../records'
import { clampComp } from './clamp'
import { modelAlloc } from './composition'
import { isPickOne, isRangedOption, rangedHeld } from './groups'
import { migrateSavedPicks, type UnplacedPicks } from './migrate'
import { optKey } from './nameKeys'

export interface DroppedPicks {
  name: string
  n: number
}

export interface PickOverflow {
  model: string
  /** The model's index among those of its type, or -1 if their options are chosen together. */
  index: number
  dropped: DroppedPicks[]
}

export interface RangedCapOverflow extends PickOverflow {
  held: number
  /**
   * The limit for one model, not multiplied by the number of models, whereas held counts the picks
   * of the whole pair.
   */
  max: number
}

interface PicksPair {
  model: CompModel
  index: number
  saved: Readonly<PickMap>
  clamped: Readonly<PickMap>
  /**
   * How many models the picks are shared by: 1 for a model with its own entry, and at least 1 for
   * shared picks.
   */
  models: number
  /** False if models of this type have left the unit, taking their picks with them. */
  isWhole: boolean
}

/** Pairs the saved picks with what clamping has left of them, model by model if they were saved that way. */
function picksBeside(composition: Composition, saved: UnitComp, clamped: UnitComp): PicksPair[] {
  const pairs: PicksPair[] = []
  for (const model of composition.singleModel ? composition.models.slice(0, 1) : composition.models) {
    const models = composition.singleModel ? 1 : (clamped.counts[model.name] ?? 0)
    const list = model.perModel && !composition.singleModel ? saved.inst?.[model.name] : undefined
    const left = clamped.inst?.[model.name] ?? []
    // Entries past the clamped model count are left out, because those models are no longer in the
    // unit.
    list?.slice(0, models).forEach((picks, index) => {
      pairs.push({ model, index, saved: picks, clamped: left[index] ?? {}, models: 1, isWhole: true })
    })
    const picks = saved.weapons[model.name]
    // A filled per-model list takes precedence over the shared picks; an empty or absent one falls
    // through to them.
    if (!picks || list?.length) continue
    const kept = composition.singleModel ? clamped.weapons[model.name] : modelAlloc(model, clamped)
    const n = Math.max(1, models)
    // With 5 models saved and 3 left, [1, 3] doesn't include 5, so the pair isn't whole. A saved
    // count of 1 passes at any size.
    const isWhole = composition.singleModel || [1, n].includes(saved.counts[model.name] ?? 0)
    pairs.push({ model, index: -1, saved: picks, clamped: kept ?? {}, models: n, isWhole })
  }
  return pairs
}

export function rangedCapOverflow(
  composition: Composition,
  size: number,
  comp: UnitComp,
): RangedCapOverflow[] {
  const capped = (model: CompModel) => model.weaponGroups.some((group) => group.rangedMax !== undefined)
  if (!composition.models.some(capped)) return []
  const saved = migrateSavedPicks(composition, comp)
  return picksBeside(composition, saved, clampComp(composition, size, comp)).flatMap((pair) =>
    pair.model.weaponGroups.flatMap((group) => {
      const held = rangedHeld(group, pair.saved)
      // The cap grows with the models: a rangedMax of 2 for 3 models allows 6 picks, so 7 are
      // reported.
      if (group.rangedMax === undefined || held <= group.rangedMax * pair.models) return []
      const dropped = group.options.filter(isRangedOption).flatMap((option) => {
        const n = (pair.saved[optKey(option)] ?? 0) - (pair.clamped[optKey(option)] ?? 0)
        return n > 0 ? [{ name: option.name, n }] : []
      })
      return [{ model: pair.model.name, index: pair.index, held, max: group.rangedMax, dropped }]
    }),
  )
}

/** Whether the item is the first option of a group, which models have unless the player chooses another one. */
const isUsual = ({ weaponGroups }: CompModel, name: string): boolean =>
  weaponGroups.some((group) => isPickOne(group) && group.options[0]?.name === name)

export function pickOverflow(composition: Composition, size: number, comp: UnitComp): PickOverflow[] {
  const unplaced: UnplacedPicks = {}
  const saved = migrateSavedPicks(composition, comp, unplaced)
  // Uses the same "model#index" form as the check below, including "#-1" for shared picks.
  const told = new Set(rangedCapOverflow(composition, size, comp).map((row) => `${row.model}#${row.index}`))
  return picksBeside(composition, saved, clampComp(composition, size, comp)).flatMap((pair) => {
    const { model, index, models } = pair
    if (!(model.crossMax || pair.isWhole) || told.has(`${model.name}#${index}`)) return []
    const before = picksByName(model, pair.saved)
    const after = picksByName(model, pair.clamped)
    // These keys must match the ones migrateSavedPicks writes: the bare model name for shared
    // picks, "name#index" for a single model.
    const lost = unplaced[index < 0 ? model.name : `${model.name}#${index}`] ?? {}
    // Migration has already taken these picks out of the saved ones, so they are added back to be
    // counted as lost.
    for (const [name, n] of Object.entries(lost)) before.set(name, (before.get(name) ?? 0) + n)
    const dropped = [...before].flatMap(([name, n]) => {
      if (!model.crossMax && models > 1 && isUsual(model, name)) return []
      // Without crossMax, a pick counts at most once per model: 5 saved, 3 models and 2 kept give
      // 1 gone. With crossMax the same numbers give 3.
      const gone = (model.crossMax ? n : Math.min(n, models)) - (after.get(name) ?? 0)
      return gone > 0 ? [{ name, n: gone }] : []
    })
    return dropped.length ? [{ model: model.name, index, dropped }] : []
  })
}

/** Adds up the picks by option name: a key such as "fist#2" is the same option in a second group. */
function picksByName(model: CompModel, picks: Readonly<PickMap>): Map<string, number> {
  const names = new Set(model.weaponGroups.flatMap((group) => group.options.map((option) => option.name)))
  const byName = new Map<string, number>()
  for (const [key, n] of Object.entries(picks)) {
    const name = key.replace(/#\d+$/, '')
    // Picks whose name the datasheet no longer has are ignored here; unresolvedPicks looks for
    // those.
    if (n > 0 && names.has(name)) byName.set(name, (byName.get(name) ?? 0) + n)
  }
  return byName
}
