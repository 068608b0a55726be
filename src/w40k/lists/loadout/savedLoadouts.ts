import { createSignal } from '@/platform/signal'
import { storage } from '@/platform/storage'
import type { EditionId } from '@/w40k/data/records'
import type { UnitComp } from '../records'

/** The size and loadout with which a player wants new copies of a datasheet to come. */
export interface DefaultLoadout {
  tierIndex: number
  comp?: UnitComp
  at: string
}

export const DEFAULT_LOADOUTS_KEY = 'quorvel.prefs.defaultLoadouts'

type Loadouts = ReadonlyMap<string, DefaultLoadout>
type Writer = (text: string) => void | Promise<void>

let loadouts: Loadouts = new Map()
/** Changes that the stored text does not hold yet; null clears a key. */
const unsaved = new Map<string, DefaultLoadout | null>()
let version = 0
const changed = createSignal()
let writer: Writer | undefined
let saving = false

export const loadoutKey = (edition: EditionId, factionId: string, unitId: string, allied: boolean): string =>
  [edition, factionId, unitId, allied ? 'ally' : 'own'].join('|')

export const savedLoadout = (key: string): DefaultLoadout | undefined => loadouts.get(key)

export const defaultLoadoutsVersion = (): number => version

export const subscribeDefaultLoadouts = changed.on

/** Installs what keeps the map's text, on the device and for the account. */
export function installDefaultLoadoutWriter(write: Writer): void {
  writer = write
}

export function saveDefaultLoadout(key: string, tierIndex: number, comp?: UnitComp): void {
  change(key, { tierIndex, ...(comp && { comp }), at: new Date().toISOString() })
}

export function clearDefaultLoadout(key: string): void {
  if (loadouts.has(key)) change(key, null)
}

/** Takes over stored text, under the changes that are not in it yet. */
export function readDefaultLoadouts(text: string | null | undefined): void {
  const next = new Map(parsed(text))
  for (const [key, loadout] of unsaved) {
    if (loadout) next.set(key, loadout)
    else next.delete(key)
  }
  replace(next)
}

/** For the preferences' store, which keeps the text on the device and sends it to the account. */
export const HELD_DEFAULT_LOADOUTS = {
  key: DEFAULT_LOADOUTS_KEY,
  read: readDefaultLoadouts,
  installWriter: installDefaultLoadoutWriter,
}

function change(key: string, loadout: DefaultLoadout | null): void {
  const next = new Map(loadouts)
  if (loadout) next.set(key, loadout)
  else next.delete(key)
  unsaved.set(key, loadout)
  replace(next)
  void save()
}

function replace(next: Loadouts): void {
  loadouts = next
  version++
  changed.emit()
}

/**
 * The stored text is read first: a sync may have brought loadouts from another device since the start. When it
 * cannot be read, nothing is written over it, and the next change tries again.
 */
async function save(): Promise<void> {
  if (saving || !writer) return
  saving = true
  try {
    while (unsaved.size) {
      const stored = await storage.get(DEFAULT_LOADOUTS_KEY)
      if (stored !== null && stored !== textOf(loadouts)) readDefaultLoadouts(stored)
      const changes = [...unsaved]
      await writer(textOf(loadouts))
      for (const [key, loadout] of changes) if (unsaved.get(key) === loadout) unsaved.delete(key)
    }
  } catch {
  } finally {
    saving = false
  }
}

const textOf = (map: Loadouts): string => JSON.stringify(Object.fromEntries(map))

function parsed(text: string | null | undefined): [string, DefaultLoadout][] {
  if (!text) return []
  try {
    const stored: unknown = JSON.parse(text)
    return Object.entries(stored ?? {}).filter(([, entry]) => isLoadout(entry))
  } catch {
    return []
  }
}

function isLoadout(entry: unknown): entry is DefaultLoadout {
  const { tierIndex, at } = (entry ?? {}) as Partial<DefaultLoadout>
  return typeof tierIndex === 'number' && tierIndex >= 0 && typeof at === 'string'
}
