/*
 * Turns the rows that the service returns for a shared link into shelves and a wishlist to
 * display. Rows are first merged into units, keyed by edition, faction and unit id, and the
 * shelves and the wishlist are then both derived from those merged units. A unit can therefore
 * appear in both, in one or in neither. An ended link gives undefined, whereas a live link with
 * nothing to show gives empty lists.
 */
import { backend } from '@/backend/client'
import { messageOf } from '@/backend/errors'
import { asRecord, asText } from '@/basics/readers'
import { toWholeCount } from './counting'
import { clampHobby } from './edits'
import { emptyTally, type HobbyTally } from './queries'
import { type CollectionEdition, HH3, shelfFaction, W40K } from './records'

// What others see when they open the link to a collection.

export interface SharedUnit {
  factionId: string
  unitId: string
  name: string
  edition: CollectionEdition
  owned: number
  /**
   * Painted, built, on sprue and untracked add up to `owned`, because each row splits its own
   * models before the sums are taken.
   */
  hobby: HobbyTally
  want: number
}

export interface SharedShelf {
  /** Identifies the shelf among the others. */
  key: string
  factionId: string
  edition: CollectionEdition
  items: SharedUnit[]
  models: number
}

export interface SharedCollection {
  owner?: string
  /** Largest first. */
  shelves: SharedShelf[]
  wishlist: SharedUnit[]
}

const addTally = (sum: HobbyTally, more: HobbyTally): HobbyTally => ({
  painted: sum.painted + more.painted,
  built: sum.built + more.built,
  onSprue: sum.onSprue + more.onSprue,
  untracked: sum.untracked + more.untracked,
})

/** The painting progress of one row's models. */
function tallyOf(owned: number, built: unknown, painted: unknown): HobbyTally {
  // Only null or undefined in both columns means untracked; a single number, even 0, passes the
  // pair to `clampHobby`. With 10 owned, 4 painted and 1 built, 5 remain on the sprue.
  const isTracked = [built, painted].some((count) => count !== null && count !== undefined)
  const hobby = isTracked
    ? clampHobby(owned, { built: toWholeCount(built), painted: toWholeCount(painted) })
    : undefined
  if (!hobby) return { ...emptyTally(), untracked: owned }
  return { ...hobby, onSprue: owned - hobby.built - hobby.painted, untracked: 0 }
}

const byName = (a: SharedUnit, b: SharedUnit) => a.name.localeCompare(b.name)

/** Merges the shelves of each faction. Undefined if there are no rows, which means that the link has ended. */
export function foldSharedRows(rows: unknown): SharedCollection | undefined {
  const records = (Array.isArray(rows) ? rows : []).map(asRecord).filter((row) => row !== undefined)
  if (!records.length) return undefined
  const units = new Map<string, SharedUnit>()
  for (const row of records) {
    const [shelf, unitId] = [asText(row.faction_id), asText(row.unit_id)]
    // Such a row still counted in the check above, so a link whose rows name no unit gives empty
    // lists, not undefined.
    if (!shelf || !unitId) continue
    const factionId = shelfFaction(shelf)
    const edition = row.edition === HH3 ? HH3 : W40K
    // Uses the faction, not the shelf, so the same unit on two shelves of a faction becomes one
    // item, while editions stay apart.
    const key = `${edition}|${factionId}|${unitId}`
    const name = asText(row.unit_name) ?? unitId
    const known = units.get(key) ?? {
      factionId,
      unitId,
      name,
      edition,
      owned: 0,
      hobby: emptyTally(),
      want: 0,
    }
    const owned = toWholeCount(row.owned)
    // Progress is limited per row before adding, so surplus painted models in one row can't spill
    // over into another.
    units.set(key, {
      ...known,
      owned: known.owned + owned,
      hobby: addTally(known.hobby, tallyOf(owned, row.built, row.painted)),
      want: known.want + toWholeCount(row.want),
    })
  }
  const shelves = new Map<string, SharedShelf>()
  for (const unit of units.values()) {
    // A unit that is only wanted creates no shelf, but still reaches the wishlist below.
    if (!unit.owned) continue
    const { edition, factionId } = unit
    const key = `${edition}|${factionId}`
    const shelf = shelves.get(key) ?? { key, factionId, edition, items: [], models: 0 }
    shelves.set(key, {
      ...shelf,
      items: [...shelf.items, unit].sort(byName),
      models: shelf.models + unit.owned,
    })
  }
  return {
    owner: asText(records[0]!.display_name)?.trim() || undefined,
    shelves: [...shelves.values()].sort(
      (a, b) => b.models - a.models || a.factionId.localeCompare(b.factionId),
    ),
    wishlist: [...units.values()].filter(({ want }) => want).sort(byName),
  }
}

/** Loads the collection behind a link. Undefined if the link has ended; throws if the request fails. */
export async function readSharedCollection(token: string): Promise<SharedCollection | undefined> {
  const { data, error } = await backend.rpc('shared_collection', { p_token: token })
  if (!error) return foldSharedRows(data)
  console.warn('reading a shared collection failed', messageOf(error))
  throw error
}
