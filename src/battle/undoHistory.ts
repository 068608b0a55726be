import { memoize } from '@/basics/memoize'

// Undo history of a record that is never changed in place. On the device, each step is the difference that turns the
// next value back into the one before it.

const UNDO_CAP = 80
/** Maximum length of the stored steps, in characters. */
const UNDO_SAVE_BUDGET = 400_000
/** If more elements of a list than this have changed, the whole list is stored. */
const MAX_PATCHES = 8

export function createUndoHistory<T extends object>(cap = UNDO_CAP) {
  let entries: readonly T[] = []
  let pushed = false

  return {
    /** All changes made by one event are a single undo step, so only the first value pushed is kept. */
    push(value: T): void {
      if (pushed) return
      pushed = true
      setTimeout(() => {
        pushed = false
      }, 0)
      entries = [...entries, value].slice(-cap)
    },
    pop(): T | undefined {
      const last = entries.at(-1)
      entries = entries.slice(0, -1)
      return last
    },
    depth: () => entries.length,
    clear(): void {
      entries = []
    },
    /** Oldest first. */
    list: () => entries,
    load(values: readonly T[]): void {
      entries = values.slice(-cap)
    },
  }
}

const FNV_START = 2166136261
const CHUNK = 4096

function hashOn(hash: number, text: string): number {
  let next = hash
  for (let at = 0; at < text.length; at++) next = Math.imul(next ^ text.charCodeAt(at), 16777619)
  return next
}

/**
 * The last text, with its hash up to each chunk. Only the chunks from the first change on are hashed again, usually
 * just the last ones.
 */
let last = { text: '', hashes: [FNV_START] }

/** Identifies the text of the record that undo steps belong to, by its length and a hash. */
export function sessionHead(text: string): string {
  const hashes = [FNV_START]
  let same = true
  for (let from = 0; from < text.length; from += CHUNK) {
    const chunk = text.slice(from, from + CHUNK)
    same &&= chunk === last.text.slice(from, from + CHUNK)
    hashes.push(same ? last.hashes[hashes.length]! : hashOn(hashes.at(-1)!, chunk))
  }
  last = { text, hashes }
  return `${text.length}:${(hashes.at(-1)! >>> 0).toString(36)}`
}

// ---- Steps ----

type Fields = Record<string, unknown>

/** The changes that turn a record back into the one before it. */
interface Step {
  set?: Fields
  /** Former length of each list that has grown or has changed elements. */
  cut?: Record<string, number>
  /** Former values of changed list elements, by the name of the list and then by index. */
  at?: Record<string, Fields>
  drop?: string[]
}

/** The older elements that differ from the newer ones; undefined if there are too many. */
function patchesOf(older: readonly unknown[], newer: readonly unknown[]): Fields | undefined {
  const patches: Fields = {}
  let count = 0
  for (const [at, value] of older.entries()) {
    if (value === newer[at]) continue
    if (value === undefined || ++count > MAX_PATCHES) return undefined
    patches[at] = value
  }
  return patches
}

const whenFilled = <T extends object>(value: T) => (Object.keys(value).length ? value : undefined)

function stepText(older: Fields, newer: Fields): string | undefined {
  const set: Fields = {}
  const cut: Record<string, number> = {}
  const at: Record<string, Fields> = {}
  for (const [name, value] of Object.entries(older)) {
    const next = newer[name]
    if (value === next) continue
    const patches =
      Array.isArray(value) && Array.isArray(next) && value.length <= next.length
        ? patchesOf(value, next)
        : undefined
    if (!patches) {
      set[name] = value
      continue
    }
    cut[name] = (value as unknown[]).length
    if (whenFilled(patches)) at[name] = patches
  }
  const drop = Object.keys(newer).filter((name) => !Object.hasOwn(older, name))
  const step: Step = {
    set: whenFilled(set),
    cut: whenFilled(cut),
    at: whenFilled(at),
    drop: drop.length ? drop : undefined,
  }
  const text = JSON.stringify(step)
  return text === '{}' ? undefined : text
}

/** Caches the undo step between two states of the record, so that the same two states are compared only once. */
const stepsFrom = memoize((_older: object) => new WeakMap<object, string | undefined>())

function rememberedStep(older: object, newer: object): string | undefined {
  const known = stepsFrom(older)
  if (!known.has(newer)) known.set(newer, stepText(older as Fields, newer as Fields))
  return known.get(newer)
}

const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const isPlace = (value: unknown, end: number): value is number =>
  Number.isInteger(value) && (value as number) >= 0 && (value as number) < end

/** The record as it was before the step; undefined if the step doesn't fit the record. */
function stepBack(record: Fields, step: unknown): Fields | undefined {
  if (!isFields(step)) return undefined
  const { set = {}, cut = {}, at = {}, drop = [] } = step
  if (!isFields(set) || !isFields(cut) || !isFields(at) || !Array.isArray(drop)) return undefined
  const older = { ...record }
  for (const name of drop) delete older[name]
  for (const [name, length] of Object.entries(cut)) {
    const list = older[name]
    if (!Array.isArray(list) || !isPlace(length, list.length + 1)) return undefined
    older[name] = list.slice(0, length)
  }
  for (const [name, patches] of Object.entries(at)) {
    const list = Object.hasOwn(cut, name) ? older[name] : undefined
    if (!Array.isArray(list) || !isFields(patches)) return undefined
    for (const [place, value] of Object.entries(patches)) {
      if (!isPlace(Number(place), list.length)) return undefined
      list[Number(place)] = value
    }
  }
  return { ...older, ...set }
}

// ---- The stored text ----

/** The undo steps as text. `entries` are oldest first; if they exceed the budget, the oldest are left out. */
export function saveUndo(
  entries: readonly object[],
  current: object,
  head: string,
  budget = UNDO_SAVE_BUDGET,
): string {
  const steps: string[] = []
  let length = 0
  let newer = current
  for (const older of [...entries].reverse()) {
    const step = rememberedStep(older, newer)
    newer = older
    if (step === undefined) continue
    length += step.length + 1
    if (length > budget) break
    steps.push(step)
  }
  return `{"v":1,"head":${JSON.stringify(head)},"steps":[${steps.join()}]}`
}

/** The values before `current`, oldest first; none if the text was made for another record. */
export function loadUndo<T extends object>(text: string | null | undefined, current: T, head: string): T[] {
  let saved: unknown
  try {
    saved = JSON.parse(text ?? 'null')
  } catch {
    return []
  }
  if (!isFields(saved) || saved.v !== 1 || saved.head !== head || !Array.isArray(saved.steps)) return []
  const found: T[] = []
  let newer: Fields | undefined = current as Fields
  for (const step of saved.steps.slice(0, UNDO_CAP)) {
    newer = stepBack(newer, step)
    if (!newer) break
    found.unshift(newer as T)
  }
  return found
}
