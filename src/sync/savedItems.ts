import { storable } from '@/backend/storable'
import { remember } from '@/basics/remember'
import type { TextStore } from '@/platform/textStore'
import { wholeEntries } from './tornText'

function readJson(text: string | null | undefined): unknown {
  try {
    return JSON.parse(text || '[]')
  } catch {
    return undefined
  }
}

/** The entries of a stored array; none where the text holds anything else. */
export function readArray(text: string | null | undefined): unknown[] {
  const value = readJson(text)
  return Array.isArray(value) ? value : []
}

export interface SavedItems<T> {
  items: T[]
  text: string | null
  /** True when the text holds more than `items`. */
  needsSideCopy: boolean
  /** True when the text says the same as `items`. */
  current: boolean
}

/** Reads a text of items; `read` gives nothing for an entry that is none. Of a torn text, what is whole is read. */
export function readSaved<T>(text: string | null, read: (value: unknown) => T | undefined): SavedItems<T> {
  const stored = readJson(text)
  const isWhole = Array.isArray(stored)
  const entries: unknown[] = isWhole ? stored : stored === undefined ? wholeEntries(text ?? '') : []
  const found = entries.map(read)
  const items = found.filter((item) => item !== undefined)
  return {
    items,
    text,
    needsSideCopy: !isWhole || items.length < found.length,
    current: isWhole && found.every((item, index) => item === entries[index]),
  }
}

/** Where a text is kept that could not be read whole. What was kept there before stays. */
export async function sideKey(storage: Pick<TextStore, 'keys'>, key: string): Promise<string> {
  const first = `${key}.unreadable`
  const taken = await storage.keys(first)
  return taken.length ? `${first}.${taken.length + 1}` : first
}

/** The same for an item and for what the cloud has made of it. */
export const textOf = remember((item: object) => storable(JSON.stringify(item)))

/** The items as one text. An item is written out once, however often its neighbours change. */
export const savedText = (items: readonly object[]): string => `[${items.map(textOf).join()}]`
