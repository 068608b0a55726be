import { clampHobby } from './edits'
import { alsoAsSources, entriesOfUnit, type HobbyTally, type UnitIds } from './queries'
import type { Collection, CollectionEdition, CollectionEntry, UnitMakeup } from './records'
import { W40K } from './records'

/** The part of an entry that no unit has taken yet. */
interface Stock {
  models: number
  painted: number
  built: number
  isTracked: boolean
  /** How many of each model are left, by the model's name. Missing until a unit asks for models by name. */
  makeup?: Map<string, number>
}

export type ShelfPool = ReturnType<typeof shelfPool>

/**
 * A pool of the owned models, from which the units of a list are covered one after the other: models that one unit has
 * taken are gone for the next.
 */
export function shelfPool(collection: Collection, edition: CollectionEdition = W40K) {
  const stocks = new Map<CollectionEntry, Stock>()

  function stockOf(entry: CollectionEntry): Stock {
    let stock = stocks.get(entry)
    if (!stock) {
      const { models } = entry
      const hobby = clampHobby(models, entry.hobby)
      stock = { models, painted: 0, built: 0, ...hobby, isTracked: hobby !== undefined }
      stocks.set(entry, stock)
    }
    return stock
  }

  /** Takes models from an entry, painted ones first. */
  function take(stock: Stock, count: number, tally?: HobbyTally): void {
    const painted = Math.min(count, stock.painted)
    const built = Math.min(count - painted, stock.built)
    stock.models -= count
    stock.painted -= painted
    stock.built -= built
    if (!tally) return
    tally.painted += painted
    tally.built += built
    tally[stock.isTracked ? 'onSprue' : 'untracked'] += count - painted - built
  }

  /** If models were taken without specifying which, removes the same number from the last rows of `makeup`. */
  function trim({ models, makeup }: Stock): void {
    if (!makeup) return
    let excess = [...makeup.values()].reduce((sum, count) => sum + count, 0) - models
    for (const [model, count] of [...makeup].reverse()) {
      const gone = Math.max(0, Math.min(count, excess))
      makeup.set(model, count - gone)
      excess -= gone
    }
  }

  function drawFrom(entries: readonly CollectionEntry[], needed: number, tally?: HobbyTally): number {
    let drawn = 0
    for (const entry of entries) {
      const stock = stockOf(entry)
      const count = Math.max(0, Math.min(needed - drawn, stock.models))
      if (!count) continue
      take(stock, count, tally)
      trim(stock)
      drawn += count
    }
    return drawn
  }

  return {
    /** Takes up to `needed` models, the unit's own first, and returns the number taken. */
    draw(unitId: UnitIds, needed: number, tally?: HobbyTally): number {
      const own = drawFrom(entriesOfUnit(collection, unitId, edition), needed, tally)
      return own + drawFrom(alsoAsSources(collection, unitId, edition), needed - own, tally)
    },
    /**
     * Like `draw`, but takes a given number of each named model. If the player hasn't entered which models they own,
     * any will do.
     */
    drawMakeup(
      unitId: UnitIds,
      needs: UnitMakeup,
      makeupOf: (entry: CollectionEntry) => UnitMakeup | undefined,
      tally?: HobbyTally,
    ): number {
      const open = new Map(Object.entries(needs))
      let covered = 0
      for (const entry of entriesOfUnit(collection, unitId, edition)) {
        const stock = stockOf(entry)
        if (!stock.makeup) {
          const told = makeupOf(entry)
          stock.makeup = told && new Map(Object.entries(told))
          trim(stock)
        }
        for (const [model, need] of open) {
          const held = stock.makeup ? (stock.makeup.get(model) ?? 0) : stock.models
          const count = Math.min(need, held, stock.models)
          if (count <= 0) continue
          stock.makeup?.set(model, held - count)
          open.set(model, need - count)
          take(stock, count, tally)
          covered += count
        }
      }
      const missing = [...open.values()].reduce((sum, count) => sum + Math.max(0, count), 0)
      return covered + drawFrom(alsoAsSources(collection, unitId, edition), missing, tally)
    },
  }
}
