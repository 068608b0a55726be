import { toStorableJson } from '@/backend/toStorableJson'
import { memoize } from '@/basics/memoize'
import type { TextStore } from '@/platform/textStore'
import { intactEntries } from './tornText'

function readJson(text: string | null | undefined): unknown {
  try {
    return JSON.parse(text || '[]')
  } catch {
    return undefined
  }
}

/** The entries of a stored array; empty if the text holds anything else. */
export function readArray(text: string | null | undefined): unknown[] {
  const value = readJson(text)
  return Array.isArray(value) ? value : []
}

export interface SavedItems<T> {
  items: T[]
  text: string | null
  /** True if part of `text` couldn't be read into `items`. Keep a copy of the text then, before it is overwritten. */
  needsSideCopy: boolean
  /** True if the text already matches `items`, so it needn't be written again. */
  current: boolean
}

/**
 * Reads a stored array of items; `read` returns undefined for an entry that isn't one. If the text is damaged, the
 * intact items are still read.
 */
export function readSavedItems<T>(
  text: string | null,
  read: (value: unknown) => T | undefined,
): SavedItems<T> {
  const stored = readJson(text)
  const isWhole = Array.isArray(stored)
  const entries: unknown[] = isWhole ? stored : stored === undefined ? intactEntries(text ?? '') : []
  const found = entries.map(read)
  const items = found.filter((item) => item !== undefined)
  return {
    items,
    text,
    needsSideCopy: !isWhole || items.length < found.length,
    current: isWhole && found.every((item, index) => item === entries[index]),
  }
}

/** An unused key for a copy of a text that couldn't be fully read, so that earlier copies stay. */
export async function sideKey(storage: Pick<TextStore, 'keys'>, key: string): Promise<string> {
  const first = `${key}.unreadable`
  const taken = await storage.keys(first)
  return taken.length ? `${first}.${taken.length + 1}` : first
}

/**
 * An item as JSON, without characters that the cloud can't store, so that the text is the same for the cloud's copy.
 */
export const itemJson = memoize((item: object) => toStorableJson(JSON.stringify(item)))

/**
 * The items as one JSON array. Each item's text is cached, so that it isn't serialised again when only others change.
 */
export const serializeItems = (items: readonly object[]): string => `[${items.map(itemJson).join()}]`
