/*
 * Stores losses in a map whose keys join a unit's mark with a loadout, and works out from it what
 * a unit still has. Reading goes through lossesOf, which matches the parsed entries to a unit;
 * standing combines these with the rows from lossRows. weaponsLeft and modelsLeftByStatBlock take
 * rows of the shape that standing returns. Changes go through stepLoss, which returns a map and
 * leaves the given one unaltered. cleanLosses turns an unknown value into such a map or rejects
 * it.
 */
import { memoize } from '@/basics/memoize'
import { carriedCountFor } from '@/w40k/lists/loadout/carriedWeapons'
import type { ModelGroup, ModelLoadout } from '@/w40k/lists/loadout/instances'
import { carriedBaseKey, displayWeaponKey } from '@/w40k/lists/loadout/nameKeys'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'
import { listsAgree, type MarkedUnit, markKey, markToken, parseMark } from '@/w40k/lists/unitMarks'
import type { ModelLossMap } from '../records'

// Models that a side's units have lost, counted by loadout, which identifies the kind of model.

const SEPARATOR = '||'
const KEY_AT_MOST = 400
const MODELS_AT_MOST = 1000

/**
 * The order of the entries matters: the same weapons listed in another order give another key. The
 * loadout's count is not part of it.
 */
export const loadoutKey = ({ name, ranged, melee, gear }: ModelLoadout): string =>
  [name, ...ranged, ...melee, ...gear].join(' · ')

export const lossKey = (unit: MarkedUnit, loadout: string): string => markToken(unit) + SEPARATOR + loadout

// ---- Models that a unit has lost ----

interface Loss {
  key: string
  unit: MarkedUnit
  loadout: string
  models: number
}

const lossesIn = memoize((losses: ModelLossMap): Loss[] =>
  Object.entries(losses).flatMap(([key, models]) => {
    // Cuts at the last separator, so one inside the unit's mark stays part of the mark.
    const at = key.lastIndexOf(SEPARATOR)
    const unit = at < 0 ? undefined : parseMark(key.slice(0, at))
    // Losses belong to a single unit, so an entry whose mark has no id, and could stand for
    // several units of one name, is skipped.
    if (!unit?.uid || unit.malformed) return []
    // A value that is not a positive finite number counts as 0, but its entry stays in the list so
    // that withoutLosses can still remove the key. 2.7 counts as 2.
    const lost = Number.isFinite(models) && models > 0 ? Math.floor(models) : 0
    return [{ key, unit, loadout: key.slice(at + SEPARATOR.length), models: lost }]
  }),
)

/**
 * The id alone is not enough: a substitute id such as opp-0 is made from an index and can occur in
 * more than one army, so name and list must fit too. A unit without an id has no losses.
 */
const lossesOf = (losses: ModelLossMap | undefined, unit: MarkedUnit): Loss[] =>
  losses && unit.uid
    ? lossesIn(losses).filter(
        (loss) =>
          loss.unit.uid === unit.uid &&
          markKey(loss.unit.name) === markKey(unit.name) &&
          listsAgree(loss.unit.list, unit.list),
      )
    : []

const lostOf = (losses: ModelLossMap | undefined, unit: MarkedUnit, loadout: string): number =>
  lossesOf(losses, unit).find((loss) => loss.loadout === loadout && loss.models > 0)?.models ?? 0

export const lostTotal = (losses: ModelLossMap | undefined, unit: MarkedUnit): number =>
  lossesOf(losses, unit).reduce((sum, { models }) => sum + models, 0)

export interface LossRow {
  /** The loadout; empty for a unit whose models are not told apart. */
  key: string
  count: number
}

export function lossRows(loadouts: readonly ModelLoadout[], size: number): LossRow[] {
  const rows = loadouts.filter(({ count }) => count > 0)
  if (rows.length) return rows.map((loadout) => ({ key: loadoutKey(loadout), count: loadout.count }))
  // If no loadout has models, the whole unit becomes one row with the empty key, so its losses can
  // still be counted. A size of 0 gives no rows.
  return size > 0 ? [{ key: '', count: size }] : []
}

export interface ModelsLeft {
  rows: (LossRow & { lost: number; left: number })[]
  total: number
  left: number
}

export function standing(
  losses: ModelLossMap | undefined,
  unit: MarkedUnit,
  rows: readonly LossRow[],
  destroyed: boolean,
): ModelsLeft {
  const standingRows = rows.map((row) => {
    // A destroyed unit has lost everything, whatever the map says. Otherwise the row's count is
    // the limit: 5 stored losses on a row of 3 give lost 3 and left 0, never a negative number.
    const lost = destroyed ? row.count : Math.min(row.count, lostOf(losses, unit, row.key))
    return { ...row, lost, left: row.count - lost }
  })
  return {
    rows: standingRows,
    total: rows.reduce((sum, { count }) => sum + count, 0),
    left: standingRows.reduce((sum, { left }) => sum + left, 0),
  }
}

// ---- Changing the number of lost models ----

/** Removes the losses of the unit, or only those of one loadout. */
export function withoutLosses(losses: ModelLossMap, unit: MarkedUnit, loadout?: string): ModelLossMap {
  const gone = new Set(
    lossesOf(losses, unit).flatMap((loss) =>
      loadout === undefined || loss.loadout === loadout ? [loss.key] : [],
    ),
  )
  // Returns the given map itself if there is nothing to remove.
  return gone.size ? Object.fromEntries(Object.entries(losses).filter(([key]) => !gone.has(key))) : losses
}

function withLoss(losses: ModelLossMap, unit: MarkedUnit, loadout: string, models: number): ModelLossMap {
  // The old entry goes first, because lossesOf may match one whose key is written differently from
  // lossKey, and both would then count. A loss of 0 is stored as no entry.
  const others = withoutLosses(losses, unit, loadout)
  return models > 0 ? { ...others, [lossKey(unit, loadout)]: models } : others
}

/** Loses a model (1) or brings one back (-1). Undefined if there is none to lose or bring back. */
export function stepLoss(
  losses: ModelLossMap,
  unit: MarkedUnit,
  rows: readonly LossRow[],
  loadout: string,
  step: 1 | -1,
  destroyed: boolean,
): { losses: ModelLossMap; allGone: boolean } | undefined {
  const row = rows.find(({ key }) => key === loadout)
  if (!unit.uid || !row || row.count < 1) return undefined
  if (destroyed) {
    if (step > 0) return undefined
    // A destroyed unit comes back with just the one model: each other row is written as fully
    // lost. With rows of 1 and 4 models, bringing one back in the second stores losses of 1 and 3.
    const but = (other: LossRow) => other.count - (other === row ? 1 : 0)
    return {
      losses: rows.reduce((next, other) => withLoss(next, unit, other.key, but(other)), losses),
      allGone: false,
    }
  }
  const lost = lostOf(losses, unit, loadout) + step
  if (lost < 0 || lost > row.count) return undefined
  const next = withLoss(losses, unit, loadout, lost)
  // The sum covers all rows, so allGone is true only when the last model of the whole unit is
  // lost, not of this loadout.
  return { losses: next, allGone: standing(next, unit, rows, false).left === 0 }
}

// ---- Remaining weapons and models ----

const COPIES = /^(\d+)× /

/** The copies of each weapon that one model with the loadout carries. */
const carriedBy = memoize(({ ranged, melee }: ModelLoadout): ReadonlyMap<string, number> => {
  const copies = new Map<string, number>()
  // A weapon that is both ranged and melee is in both lists.
  for (const entry of new Set([...ranged, ...melee])) {
    const name = entry.replace(COPIES, '')
    // "2× Pistol" gives 2 copies of Pistol; an entry without a number gives 1.
    const count = Number(COPIES.exec(entry)?.[1] ?? 1)
    for (const key of [displayWeaponKey(name), carriedBaseKey(name)])
      copies.set(key, (copies.get(key) ?? 0) + count)
  }
  return copies
})

const lostIn = (loadout: ModelLoadout, rows: ModelsLeft['rows']): number =>
  rows.find(({ key }) => key === loadoutKey(loadout))?.lost ?? 0

export function weaponsLeft(
  copies: number,
  weapon: string,
  loadouts: readonly ModelLoadout[],
  rows: ModelsLeft['rows'],
): number {
  const gone = loadouts.map(
    (loadout) => lostIn(loadout, rows) * (carriedCountFor(carriedBy(loadout), weapon) ?? 0),
  )
  return Math.max(0, copies - gone.reduce((sum, count) => sum + count, 0))
}

/**
 * Number of models left in each stat block. `rows` has the losses of the `groups`, in the same order. Models with extra
 * Wounds have their own block.
 */
export function modelsLeftByStatBlock(
  blocks: readonly Pick<StatBlock, 'models' | 'stats'>[],
  groups: readonly ModelGroup[],
  rows: ModelsLeft['rows'],
): number[] {
  // Copies the counts, because the loop below lowers them and the caller's blocks must stay as
  // they are.
  const left = blocks.map(({ models }) => ({ ...models }))
  groups.forEach(({ inst: { model, wounds } }, at) => {
    // Takes the blocks that list this model, each with its copied counts, so that lowering them
    // shows in the result.
    const own = blocks.flatMap(({ models, stats }, place) =>
      models[model] ? { models: left[place]!, wounds: Number.parseInt(stats.W, 10) } : [],
    )
    // The lowest Wounds among the model's blocks count as its normal value. Without a matching
    // block this is Infinity, but then the loop below has nothing to visit.
    const usual = Math.min(...own.map((block) => block.wounds))
    const off = (block: { wounds: number }) => Math.abs(block.wounds - usual - wounds)
    let lost = rows[at]?.lost ?? 0
    // The block whose Wounds fit best comes first. With blocks of 4 and 3 Wounds, a group with 1
    // extra is off by 0 and 1, so the block of 4 loses models first; losses beyond its count pass
    // to the next block.
    for (const { models } of own.sort((a, b) => off(a) - off(b))) {
      const gone = Math.min(lost, models[model]!)
      models[model]! -= gone
      lost -= gone
    }
  })
  return left.map((models) => Object.values(models).reduce((sum, count) => sum + count, 0))
}

// ---- From another phone ----

export function sameLosses(one: ModelLossMap = {}, other: ModelLossMap = {}): boolean {
  // With equally many keys, comparing the keys of one map is enough, and their order does not
  // matter.
  const keys = Object.keys(one)
  return keys.length === Object.keys(other).length && keys.every((key) => one[key] === other[key])
}

/**
 * Undefined means that the value is no map at all. In a map, unsuitable entries are dropped one by
 * one and the others kept; 2.7 becomes 2, while 0.5 and NaN fail the lower limit.
 */
export function cleanLosses(value: unknown): ModelLossMap | undefined {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return undefined
  const sound = Object.entries(value).filter(
    ([key, models]) =>
      key.length <= KEY_AT_MOST &&
      key.includes(SEPARATOR) &&
      typeof models === 'number' &&
      models >= 1 &&
      models <= MODELS_AT_MOST,
  )
  return Object.fromEntries(sound.map(([key, models]) => [key, Math.floor(models)]))
}
