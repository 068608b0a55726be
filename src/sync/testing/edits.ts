import type { Courses } from '@/platform/testing/courses'
import type { SyncedItem } from '../records'
import { moveOnRandomDevice, type TestAccount } from './devices'

// Random moves that create, edit and delete items, and record which edits must still exist at the end of the test.

export interface EditedAccount<Store> extends TestAccount<Store> {
  made: number
  /** Names of the edits that must still exist, since no later edit or deletion has replaced them. */
  wanted: Set<string>
  /** Names of edits that a later edit of the same item has replaced. */
  former: Set<string>
}

export const noEdits = () => ({ made: 0, wanted: new Set<string>(), former: new Set<string>() })

/** Functions that read, add, rename and delete items in the store under test. */
interface ItemStore<Store, Table> {
  items(store: Store): readonly SyncedItem[]
  add(store: Store, id: string, name: string): void
  rename(store: Store, id: string, name: string): void
  remove(store: Store, id: string, table: Table): void
}

/** Name of the edit that made this version: it is part of the item's name, even in a separate copy. */
export const editNameOf = ({ name }: SyncedItem): string => /\be\d+\b/.exec(name ?? '')![0]

/** The next edit's name. All have the same length, so that none is part of another. */
export const nextEdit = (table: { made: number }): string => `e${1000 + table.made++}`

export function editMovesOf<Store, Table extends EditedAccount<Store>>({
  items,
  add,
  rename,
  remove,
}: ItemStore<Store, Table>): Courses<Table>['moves'] {
  const makes = moveOnRandomDevice<Store, Table>(({ store }, table) => {
    if (items(store).length > 1) return
    const edit = nextEdit(table)
    add(store, `item-${edit}`, edit)
    table.wanted.add(edit)
    return `makes ${edit}`
  })
  const edits = moveOnRandomDevice<Store, Table>(({ store }, table, chance) => {
    const item = chance.oneOf(items(store))
    if (!item) return
    const edit = nextEdit(table)
    rename(store, item.id, edit)
    table.wanted.delete(editNameOf(item))
    table.former.add(editNameOf(item))
    table.wanted.add(edit)
    return `edits ${editNameOf(item)} to ${edit}`
  })
  const deletes = moveOnRandomDevice<Store, Table>(({ store }, table, chance) => {
    const item = chance.oneOf(items(store))
    if (!item) return
    remove(store, item.id, table)
    table.wanted.delete(editNameOf(item))
    return `deletes ${editNameOf(item)}`
  })
  return [
    [4, makes],
    [8, edits],
    [2, deletes],
  ]
}
