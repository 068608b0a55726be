/*
 * Holds the player's preferences in one store and keeps it in step with the stored texts. Each
 * field has a row that names its key and converts between text and value. `hydrate` reads the
 * texts and hands them to `takeStored`; from then on, `change` updates the store first and then
 * queues a write for each field that differs. Reads and writes share one `createPrefStore`, which
 * keeps their order. Preferences held by other modules are read and written the same way, but
 * their values never enter the store.
 */
import { createStore } from 'zustand/vanilla'
import type { TextStore } from '@/platform/textStore'
import {
  BATTLE_POINTS_PREF_KEY,
  DEFAULT_TRACKING,
  isTrackingMode,
  MANUAL_DRAWS_PREF_KEY,
  OPP_MANUAL_DRAWS_PREF_KEY,
  TRACKING_PREF_KEY,
  type TrackingMode,
} from '@/prefs/battlePrefs'
import { type Folds, readFolds, readObject, readTrackerFolds } from '@/prefs/folds'
import { createPrefStore } from '@/prefs/prefStore'
import { touchPrefs } from '@/prefs/prefsSync'
import { HIDE_UNFINISHED_KEY, isRosterSort, ROSTER_SORT_KEY, type RosterSort } from '@/prefs/rosterSort'
import { readSectionOrder, SECTION_ORDER_KEY } from '@/prefs/sectionOrder'
import {
  type Arrangement,
  CORE_NAMES_KEY,
  DEFAULT_STRATAGEM_VIEW,
  LAYOUT_LOCK_KEY,
  LEGENDS_SHOWN_KEY,
  readCoreNames,
  readLayoutLocked,
  readLegendsShown,
  readStratagemView,
  type SheetLayout,
  STRATAGEM_VIEW_KEY,
  type StratagemView,
  stratagemViewToSave,
} from '@/prefs/sheetPrefs'

export type UnitSort = 'category' | 'alpha' | 'points'
export type CountBy = 'models' | 'units'
export type ListLanguage = 'local' | 'en'

export interface PrefValues {
  unitSort: UnitSort
  ownedOnly: boolean
  showOwned: boolean
  countBy: CountBy
  battleTracking: TrackingMode
  listLanguage: ListLanguage
  rosterSort: RosterSort
  sectionOrder: readonly string[]
  datasheetFolds: Folds
  trackerFolds: Folds
  battleManualDraws: boolean
  battlePointsPref: boolean
  battleOppManualDraws: boolean
  hideUnfinished: boolean
  trackerOrder: Readonly<Record<string, Arrangement | undefined>>
  hqTiles: Arrangement | undefined
  sheetLayout: Readonly<Record<string, SheetLayout | undefined>>
  layoutLocked: boolean
  collectionLocked: boolean
  legendsShown: boolean
  stratagemView: StratagemView
  coreNames: boolean
}

/** How one preference is stored. */
interface Row<T> {
  key: string
  initial: T
  /** The value for a stored text; undefined leaves the held one. */
  read(text: string | null): T | undefined
  text(value: T): string
  /** Stored in its normal form even while it has its default. */
  always?: boolean
}

const choice = <T extends string>(
  key: string,
  initial: T,
  accepts: (text: unknown) => text is T,
): Row<T> => ({
  key,
  initial,
  read: (text) => (accepts(text) ? text : undefined),
  text: (value) => value,
})

const oneOf =
  <T extends string>(...values: T[]) =>
  (text: unknown): text is T =>
    (values as unknown[]).includes(text)

/**
 * Without a `read` of its own, a flag knows only '1' and '0'; with any other text, or none, the
 * held value stays.
 */
const flag = (key: string, initial: boolean, read?: (text: string | null) => boolean): Row<boolean> => ({
  key,
  initial,
  read: read ?? ((text) => (text === '1' ? true : text === '0' ? false : undefined)),
  text: (value) => (value ? '1' : '0'),
})

/**
 * `read` has to give a usable value for null, since that is also the default.
 */
const json = <T>(key: string, read: (text: string | null) => T): Row<T> => ({
  key,
  initial: read(null),
  read,
  text: (value) => JSON.stringify(value),
  always: true,
})

function readHqTiles(text: string | null): Arrangement | undefined {
  const stored = readObject(text)
  return Array.isArray(stored.order) ? (stored as unknown as Arrangement) : undefined
}

/**
 * The type demands a row for each field of `PrefValues`, with a matching value type. A field added
 * there doesn't compile until it has its row here.
 */
const ROWS: { [F in keyof PrefValues]: Row<PrefValues[F]> } = {
  unitSort: choice('quorvel.prefs.unitSort', 'category', oneOf('category', 'alpha', 'points')),
  ownedOnly: flag('quorvel.prefs.collection.ownedOnly', false),
  showOwned: flag('quorvel.prefs.collection.showOwned', true),
  countBy: choice('quorvel.prefs.collection.countBy', 'models', oneOf('models', 'units')),
  battleTracking: choice(TRACKING_PREF_KEY, DEFAULT_TRACKING, isTrackingMode),
  listLanguage: choice('quorvel.prefs.listLanguage', 'local', oneOf('local', 'en')),
  rosterSort: choice(ROSTER_SORT_KEY, 'newest', isRosterSort),
  sectionOrder: json(SECTION_ORDER_KEY, readSectionOrder),
  datasheetFolds: json('quorvel.prefs.datasheetFolds', readFolds),
  trackerFolds: json('quorvel.prefs.trackerFolds', readTrackerFolds),
  battleManualDraws: flag(MANUAL_DRAWS_PREF_KEY, false),
  battlePointsPref: flag(BATTLE_POINTS_PREF_KEY, false),
  battleOppManualDraws: flag(OPP_MANUAL_DRAWS_PREF_KEY, false),
  hideUnfinished: flag(HIDE_UNFINISHED_KEY, false),
  trackerOrder: json('quorvel.prefs.trackerOrder', (text) => readObject(text) as PrefValues['trackerOrder']),
  hqTiles: {
    key: 'quorvel.prefs.hqTiles',
    initial: undefined,
    read: readHqTiles,
    // `JSON.stringify(undefined)` gives no text at all, so a missing arrangement is stored as
    // 'null'.
    text: (tiles) => JSON.stringify(tiles ?? null),
  },
  sheetLayout: json('quorvel.prefs.sheetLayout', (text) => readObject(text) as PrefValues['sheetLayout']),
  layoutLocked: flag(LAYOUT_LOCK_KEY, false, readLayoutLocked),
  collectionLocked: flag('quorvel.prefs.collection.locked', false, readLayoutLocked),
  legendsShown: flag(LEGENDS_SHOWN_KEY, true, readLegendsShown),
  stratagemView: {
    key: STRATAGEM_VIEW_KEY,
    initial: DEFAULT_STRATAGEM_VIEW,
    read: readStratagemView,
    text: stratagemViewToSave,
  },
  coreNames: flag(CORE_NAMES_KEY, false, readCoreNames),
}

/** A preference that another module holds; the store only connects it to the device and the account. */
export interface HeldPref {
  key: string
  read(text: string | null): void
  installWriter?(write: (text: string) => void | Promise<void>): void
}

type Field = keyof PrefValues
type Change = (values: PrefValues) => Partial<PrefValues>

const FIELDS = Object.keys(ROWS) as Field[]
const rowOf = (field: Field) => ROWS[field] as Row<unknown>

export function createPrefs(storage: Pick<TextStore, 'getMany' | 'set'>, held: readonly HeldPref[]) {
  const texts = createPrefStore(storage)
  const initial = Object.fromEntries(FIELDS.map((field) => [field, rowOf(field).initial]))
  const store = createStore<PrefValues>(() => initial as unknown as PrefValues)
  let hydrated = false
  /** Changes made before the stored values were read; made again on top of those. */
  let early: Change[] = []

  function write(key: string, text: string): Promise<void> {
    touchPrefs()
    return texts.write(key, text)
  }

  // Values are compared by identity, so a change that returns the held object writes nothing.
  // Before the first read, a change shows in the store but isn't written yet: `make` is kept, and
  // not its result, because it has to run again on the values then read.
  function change(make: Change): void {
    const before = store.getState()
    const changes = make(before)
    const fields = (Object.keys(changes) as Field[]).filter((field) => changes[field] !== before[field])
    if (fields.length) store.setState(changes)
    if (hydrated) {
      for (const field of fields) void write(rowOf(field).key, rowOf(field).text(changes[field]))
    } else {
      early.push(make)
      void hydrate()
    }
  }

  // Values are compared by their texts, because parsing makes a new object each time. If the texts
  // match, the field keeps its old object, and a comparison by identity sees no change.
  function takeStored(stored: ReadonlyMap<string, string | null>): void {
    const values = store.getState()
    const changes: Partial<Record<Field, unknown>> = {}
    const rewrites: [key: string, text: string][] = []
    for (const field of FIELDS) {
      const row = rowOf(field)
      const text = stored.get(row.key)
      // Undefined means that the key was changed here during the read, so the stored text is out
      // of date. Null means that nothing is stored, which is left to the row's `read`.
      if (text === undefined) continue
      const value = row.read(text)
      // hqTiles reads as undefined when there is no arrangement: that is a value of its own.
      if (value === undefined && field !== 'hqTiles') continue
      const normal = row.text(value)
      const changed = normal !== row.text(values[field])
      if (changed) changes[field] = value
      // Example: `sectionOrder` stored as '["wishlist",3,"x"]' has the normal text
      // '["wishlist","x"]'. The two differ and the row has `always`, so the normal text is written
      // back. A `json` row with nothing stored gets its default written in the same way. `hqTiles`
      // has no `always`, so if there is no arrangement here or there, nothing is written.
      if (normal !== text && (changed || row.always)) rewrites.push([row.key, normal])
    }
    store.setState(changes as Partial<PrefValues>)
    for (const [key, text] of rewrites) void write(key, text)
  }

  /** Reads the stored values, of the held preferences only those with these keys. */
  async function hydrate(heldKeys?: readonly string[]): Promise<void> {
    // The first read takes in all held preferences, whatever keys are given, since none has been
    // handed its stored text or its writer yet.
    const due = held.filter(({ key }) => !hydrated || !heldKeys || heldKeys.includes(key))
    let stored: ReadonlyMap<string, string | null>
    try {
      stored = await texts.read([...FIELDS.map((field) => rowOf(field).key), ...due.map(({ key }) => key)])
    } catch {
      // Nothing is written over what could not be read; the next change or sync reads again.
      return
    }
    takeStored(stored)
    for (const pref of due) {
      const text = stored.get(pref.key)
      if (text !== undefined) pref.read(text)
      // The writer comes after `read`, so a module can't store anything through it before it has
      // been handed the stored text, and only with the first read, so it isn't installed twice.
      if (!hydrated) pref.installWriter?.((changed) => write(pref.key, changed))
    }
    // This must be set before the early changes are made again: otherwise `change` would put them
    // back into `early` and start another read, without end.
    hydrated = true
    const again = early
    early = []
    for (const make of again) change(make)
  }

  return { store, change, hydrate, flush: texts.flush }
}
