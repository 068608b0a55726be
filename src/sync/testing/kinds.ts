/*
 * Pairs each kind of item with its cloud table and a `make` function that fills in whatever the
 * given fields leave out, so that the same tests can run against both.
 */
import { LIST_ITEM_KIND } from '@/w40k/lists/savedLists'
import { list } from '@/w40k/lists/testing'
import { type ItemKind, userItemStorageKeys } from '../itemKind'
import type { SyncedItem } from '../records'

/** A minimal item. */
interface Note extends SyncedItem {
  name: string
  updatedAt: string
}

/**
 * `Object(value)` turns null and undefined into an empty object, so reading `id` doesn't throw.
 */
const isNote = (value: unknown): value is Note => typeof Object(value).id === 'string'

const NOTES: ItemKind<Note, 'active'> = {
  name: 'test.notes',
  read: (value) => (isNote(value) ? value : undefined),
  setApart: (note, id) => ({ ...note, id, name: `${note.name} (other version)` }),
  keys: userItemStorageKeys('test.notes', 'active'),
}

type NoteFields = Pick<Note, 'id'> & Partial<Note>

/** The kinds of items with which the stores are tested: a real one and a minimal one. */
export const ITEM_KINDS = [
  {
    title: 'army lists',
    kind: LIST_ITEM_KIND as unknown as ItemKind<Note, string>,
    table: { table: 'rosters' },
    make: (fields: NoteFields): Note => list([], { name: fields.id, ...fields } as object),
  },
  {
    title: 'notes',
    kind: NOTES as ItemKind<Note, string>,
    table: { table: 'system_shelves', key: 'user_id,system,id', columns: { system: 'notes' } },
    // The given fields come last and so replace the defaults; an `id` alone gives an item named
    // after it.
    make: (fields: NoteFields): Note => ({
      name: fields.id,
      updatedAt: '2026-01-01T00:00:00.000Z',
      ...fields,
    }),
  },
]
