/*
 * Shows a game's collection as one flat list of rows, with the wish list and the shelves in the
 * order the caller gives. `useShelves` derives the groups, the sorted wishes and the section keys
 * from the collection, and its result is passed to `ShelfList` along with the summaries of what
 * each shelf can field. There each section becomes a run of typed rows, which `renderRow` draws by
 * their type. What is open or folded is held by the list and copied into the rows, so a row's
 * component needn't remember it.
 */
import { type ReactElement, useCallback, useDeferredValue, useMemo, useState } from 'react'
import { View } from 'react-native'
import { groupBy } from '@/basics/grouping'
import { toggled } from '@/basics/toggled'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { WISHLIST_SECTION } from '@/prefs/sectionOrder'
import { Spacing, themedSheet } from '@/theme/tokens'
import { CollapsibleGroup, useCollapsedGroups } from '@/ui/Collapsible'
import { ListPageRows } from '@/ui/ListScreen'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { useCollection, useLiveCollectionSync } from './CollectionProvider'
import { EntryRow } from './EntryRow'
import { FieldableBlock, type FieldableLine } from './FieldableBlock'
import type { CollectionGameAdapter } from './game'
import { groupCollectionByShelf, type ShelfGroup, wishEntries } from './queries'
import { type CollectionEntry, entryKey, shelfTitle } from './records'
import { WishRow } from './WishRow'

/**
 * The collection as a game's page shows it. Deferred, so that the tapped row shows its change at once and the rest
 * follows.
 */
export function useShelves(game: CollectionGameAdapter) {
  const collection = useDeferredValue(useCollection((state) => state.collection))
  return useMemo(() => {
    const groups = groupCollectionByShelf(collection, game.factionName, game.edition)
    const titleOf = (shelf: string) => shelfTitle(collection, shelf, (id) => tg(game.factionName(id)))
    // Sorted by the shelf's title as shown, then by the entry's name. `map` has already made a new
    // array, so sorting in place changes nothing that others hold.
    const wishes = wishEntries(collection, game.edition)
      .map((entry) => ({ entry, shelf: titleOf(entry.factionId) }))
      .sort((a, b) => a.shelf.localeCompare(b.shelf) || a.entry.name.localeCompare(b.entry.name))
    // An empty wish list gets no section. Its constant key stands among the shelf keys, so that
    // one list can hold the order of both.
    const sections = [...(wishes.length ? [WISHLIST_SECTION] : []), ...groups.map(({ shelf }) => shelf)]
    // `ofFaction` tells how many shelves a faction has, which decides whether an entry can be
    // moved.
    return { collection, groups, ofFaction: groupBy(groups, (group) => group.factionId), wishes, sections }
  }, [collection, game])
}

export type Shelves = ReturnType<typeof useShelves>

/** The units that can be fielded with the models on a shelf. */
export interface FieldableSummary {
  lines: readonly FieldableLine[]
  points: number
  /** "3 datasheets" */
  count: string
}

interface ShelfListProps {
  game: CollectionGameAdapter
  /**
   * Pass the result of `useShelves` as a whole: the rows rely on `groups` and `ofFaction` coming
   * from the same collection.
   */
  shelves: Shelves
  /** The keys of the shelves and of the wish list, in the order shown. */
  sections: readonly string[]
  /**
   * By shelf key. A shelf that is missing or undefined here gets no block of fieldable units.
   */
  fields: ReadonlyMap<string, FieldableSummary | undefined>
  /**
   * Also keeps the block on a shelf when it has no lines to show.
   */
  paintedOnly: boolean
  onPaintedOnly: (on: boolean) => void
  /** Title of the button under the units that a shelf can field. */
  start: string
  wayToStart: (shelf: string) => PressHandlers
  /** Shown at the end of a shelf. */
  tools?: (group: ShelfGroup) => ReactElement
  /** Asks which of the faction's other shelves to move the entry to. */
  onMove?: (entry: CollectionEntry) => void
  head: ReactElement
}

/**
 * Keys have to differ across the whole list, hence the additions to them: a shelf's key is also
 * the base for its block and its tools, and an entry that is both owned and wished for would
 * otherwise have the same key twice.
 */
type Row =
  | { type: 'wishes'; key: string; count: number }
  | { type: 'wish'; key: string; entry: CollectionEntry; shelf: string }
  | { type: 'shelf'; key: string; group: ShelfGroup; open: boolean }
  | { type: 'fields'; key: string; group: ShelfGroup; fields: FieldableSummary; open: boolean }
  | { type: 'entry'; key: string; entry: CollectionEntry; open: boolean; canMove: boolean }
  | { type: 'tools'; key: string; group: ShelfGroup }

/**
 * The start of both sets below. It is shared, so it must never be changed in place; toggling puts
 * a new set in the state instead.
 */
const NONE: ReadonlySet<string> = new Set()

/** All shelves of a game with their units. Only the visible rows are rendered. */
export function ShelfList(props: ShelfListProps) {
  const { game, shelves, sections, fields, paintedOnly, onPaintedOnly, start, wayToStart, tools, onMove } =
    props
  const { groups, ofFaction, wishes } = shelves
  const { isOpen, toggle } = useCollapsedGroups()
  useLiveCollectionSync()
  // Keys of the unfolded entries. These and the blocks of fieldable units start folded, and
  // closing their shelf doesn't forget them.
  const [openEntries, setOpenEntries] = useState(NONE)
  const [openFields, setOpenFields] = useState(NONE)

  const rows = useMemo(() => {
    // The order of the rows is fixed: header, fieldable units, entries, tools. An open shelf with
    // all of these and 2 entries gives 5 rows; a closed one gives only its header, and the rest
    // isn't even worked out.
    const shelfRows = (group: ShelfGroup): Row[] => {
      const { shelf, factionId, entries } = group
      const open = isOpen(shelf)
      const head: Row = { type: 'shelf', key: shelf, group, open }
      if (!open) return [head]
      const fielded = fields.get(shelf)
      // The `!` holds because `ofFaction` is built from the same groups, so a shelf's faction has
      // at least that shelf. More than one means that there is another to move to.
      const canMove = ofFaction.get(factionId)!.length > 1
      const rows: Row[] = [head]
      // Keep the block if nothing is painted, so that "Painted only" can be switched off again.
      if (fielded && (fielded.lines.length || paintedOnly)) {
        const isUnfolded = openFields.has(shelf)
        rows.push({ type: 'fields', key: `${shelf} fields`, group, fields: fielded, open: isUnfolded })
      }
      for (const entry of entries) {
        const key = entryKey(entry)
        rows.push({ type: 'entry', key, entry, open: openEntries.has(key), canMove })
      }
      if (tools) rows.push({ type: 'tools', key: `${shelf} tools`, group })
      return rows
    }
    const wishRows = (): Row[] => [
      { type: 'wishes', key: WISHLIST_SECTION, count: wishes.length },
      ...wishes.map((wish): Row => ({ type: 'wish', key: `wish ${entryKey(wish.entry)}`, ...wish })),
    ]
    const shelfOf = new Map(groups.map((group) => [group.shelf, group]))
    // Any key that isn't a shelf is taken for the wish list. `sections` must therefore hold
    // nothing but the keys of present shelves and the wish list's own, each once, or rows would
    // appear twice.
    return sections.flatMap((id) => {
      const group = shelfOf.get(id)
      return group ? shelfRows(group) : wishRows()
    })
  }, [sections, groups, ofFaction, fields, wishes, paintedOnly, tools, isOpen, openEntries, openFields])

  // Receives the entry as an argument and updates from the previous set, so it needs no
  // dependencies and one unchanging function serves all entry rows.
  const toggleEntry = useCallback(
    (entry: CollectionEntry) => setOpenEntries((open) => toggled(open, entryKey(entry))),
    [],
  )
  // The sets of open rows aren't dependencies, because each row carries its own `open`. Unfolding
  // one entry thus leaves this function as it is and only changes the rows.
  const renderRow = useCallback(
    (row: Row) => {
      switch (row.type) {
        case 'wishes':
          return <WishlistHead count={row.count} />
        case 'wish':
          return <WishRow key={row.key} entry={row.entry} game={game} shelf={row.shelf} />
        case 'shelf':
          return (
            <CollapsibleGroup
              label={shelfLabel(row.group, game)}
              count={row.group.models}
              noun={trn(row.group.models, 'model', 'models')}
              tint={game.accent(row.group.factionId)}
              open={row.open}
              onToggle={() => toggle(row.key)}
            />
          )
        // Folded by the shelf's key and not by the row's, since `openFields` is looked up by shelf
        // when the rows are built.
        case 'fields':
          return (
            <FieldableBlock
              {...row.fields}
              accent={game.accent(row.group.factionId)}
              open={row.open}
              onToggle={() => setOpenFields((open) => toggled(open, row.group.shelf))}
              paintedOnly={paintedOnly}
              onPaintedOnly={onPaintedOnly}
              start={start}
              wayToStart={wayToStart(row.group.shelf)}
            />
          )
        // `onMove` is withheld if the faction has no other shelf, so the row has no move to offer.
        case 'entry':
          return (
            <EntryRow
              key={row.key}
              entry={row.entry}
              game={game}
              open={row.open}
              onToggle={toggleEntry}
              onMove={row.canMove ? onMove : undefined}
            />
          )
        // Such rows exist only if `tools` was given; the `?.` is there for the type.
        case 'tools':
          return <View key={row.key}>{tools?.(row.group)}</View>
      }
    },
    [game, paintedOnly, onPaintedOnly, start, wayToStart, tools, onMove, toggle, toggleEntry],
  )
  return (
    <ListPageRows
      belowHeader
      rows={rows}
      renderRow={renderRow}
      keyOf={keyOf}
      typeOf={typeOf}
      head={props.head}
    />
  )
}

const keyOf = (row: Row) => row.key
const typeOf = (row: Row) => row.type

/** The player's name for a shelf, or the faction's name if there is none. */
export const shelfLabel = ({ name, factionId }: ShelfGroup, game: CollectionGameAdapter): string =>
  name ?? tg(game.factionName(factionId))

/**
 * Unlike a shelf's header it has no toggle, so the wishes below it are always listed.
 */
const WishlistHead = ({ count }: { count: number }) => (
  <View style={styles.wishes}>
    <Text variant="label" tone="secondary" accessibilityRole="header">
      {tr('Wishlist')}
    </Text>
    <Text variant="label" tone="muted">
      {`${count} ${trn(count, 'unit', 'units')}`}
    </Text>
  </View>
)

const styles = themedSheet(() => ({
  wishes: { flexDirection: 'row', justifyContent: 'space-between', paddingVertical: Spacing.two },
}))
