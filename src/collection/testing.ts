/*
 * Builds entries and collections with a fixed time, so that tests can compare results exactly.
 */
import { type Collection, type CollectionEntry, EMPTY_COLLECTION } from './records'

// Helpers that build collections for tests.

export const TEST_TIME = '2026-01-01T00:00:00.000Z'

/**
 * `more` is spread last, so it can replace any default, even the faction.
 */
export const owned = (
  unitId: string,
  models: number,
  more: Partial<CollectionEntry> = {},
): CollectionEntry => ({
  factionId: 'orks',
  unitId,
  name: unitId,
  models,
  updatedAt: TEST_TIME,
  ...more,
})

export const collectionOf = (...entries: CollectionEntry[]): Collection => ({
  ...EMPTY_COLLECTION,
  entries,
  updatedAt: entries.length ? TEST_TIME : '',
})
