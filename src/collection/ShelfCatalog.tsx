/*
 * Lists the datasheets that can be put on a shelf, with a search box, collapsible groups and the
 * counting switch. The caller owns the search text, the groups and the drawing of a unit; the
 * groups are flattened here into one array of heading, group and unit rows for a single list to
 * draw. Units aren't filtered here: the search text only forces the groups open and fills the
 * message for no matches, so the caller has to pass the groups already narrowed down. The total of
 * models on the shelf is a component of its own that reads the collection directly.
 */
import { type ReactElement, type ReactNode, useCallback, useMemo } from 'react'
import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { CollapsibleGroup, useCollapsedGroups } from '@/ui/Collapsible'
import { EmptyState } from '@/ui/EmptyState'
import { ListPage, ListPageRows } from '@/ui/ListScreen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SearchBox } from '@/ui/SearchField'
import { Text } from '@/ui/Text'
import { useCollection, useLiveCollectionSync } from './CollectionProvider'
import type { CollectionEdition } from './records'
import { type Collection, editionOf } from './records'
import { CountByBar } from './ShelfCount'

/** Datasheets under one heading. */
export interface CatalogGroup<Unit> {
  /**
   * Must differ between groups, since it identifies the row as well as the collapsed state.
   */
  key: string
  /** Without a label, the units are listed without a group header. */
  label?: string
  /**
   * What is left after the search; an empty list in each group brings up the message for no
   * matches.
   */
  units: readonly Unit[]
  tint?: string
  /** Collapsed until the player opens it. */
  startsClosed?: boolean
  /** Heading above the group, if a new part of the list begins with it. */
  heading?: { text: string; colour?: string }
}

interface ShelfCatalogProps<Unit> {
  /** Name of the faction or shelf. */
  title: string
  total: ReactNode
  groups: readonly CatalogGroup<Unit>[]
  /**
   * Must give different keys for units of different groups too, as all of them end up in one list.
   * Pass a stable function, because a new one builds all rows again.
   */
  keyOf: (unit: Unit) => string
  /** A unit is only rendered again when this function changes. */
  renderUnit: (unit: Unit) => ReactElement
  sought: string
  onSearch: (text: string) => void
  placeholder: string
  /** Control for sorting the units. */
  sorts?: ReactNode
}

/**
 * `open` is stored in the group's row, so `renderRow` needn't depend on `isOpen` and stays the
 * same when a group is toggled.
 */
type Row<Unit> =
  | { type: 'heading'; key: string; text: string; colour?: string }
  | { type: 'group'; key: string; group: CatalogGroup<Unit>; open: boolean }
  | { type: 'unit'; key: string; unit: Unit }

/** The page on which a shelf is filled: lists all datasheets whose models can be put there. */
export function ShelfCatalog<Unit>(props: ShelfCatalogProps<Unit>) {
  const { title, total, groups, keyOf, renderUnit, sought, onSearch, placeholder, sorts } = props
  const { isOpen, toggle } = useCollapsedGroups()
  useLiveCollectionSync()
  // Blanks alone are no search and leave closed groups closed.
  const searching = sought.trim() !== ''
  // Includes units in collapsed groups, so the number stays the same when a group is opened or
  // closed.
  const shown = groups.reduce((sum, { units }) => sum + units.length, 0)

  // A group with a heading, a label and 3 units gives 5 rows when open and 2 when closed. With
  // neither heading nor label it gives just its 3 units.
  const rows = useMemo(
    () =>
      groups.flatMap((group): Row<Unit>[] => {
        const { key, label, units, heading, startsClosed } = group
        // A group without a label has no header to open it with, so it is never closed. A search
        // opens all groups, as a match could otherwise stay hidden, but doesn't touch the player's
        // own choices, which apply again once the box is cleared.
        const open = label === undefined || searching || isOpen(key, !startsClosed)
        return [
          ...(heading ? [{ type: 'heading' as const, key: `${key} heading`, ...heading }] : []),
          ...(label === undefined ? [] : [{ type: 'group' as const, key, group, open }]),
          ...(open ? units.map((unit) => ({ type: 'unit' as const, key: keyOf(unit), unit })) : []),
        ]
      }),
    [groups, keyOf, searching, isOpen],
  )
  const renderRow = useCallback(
    (row: Row<Unit>) => {
      if (row.type === 'unit') return renderUnit(row.unit)
      if (row.type === 'heading') {
        return (
          <Text variant="label" tone="secondary" color={row.colour} style={styles.heading}>
            {row.text}
          </Text>
        )
      }
      // `toggle` gets the same default as `isOpen` above, so that both agree on the state of a
      // group the player hasn't touched yet.
      const { key, label = '', units, tint, startsClosed } = row.group
      return (
        <CollapsibleGroup
          label={label}
          count={units.length}
          open={row.open}
          tint={tint}
          onToggle={() => toggle(key, !startsClosed)}
        />
      )
    },
    [renderUnit, toggle],
  )
  return (
    <ListPage
      stickyHeader={
        <View style={styles.head}>
          <ScreenHeader overline={title} title={tr('Add Models')} right={total} />
          <CountByBar />
        </View>
      }
    >
      <ListPageRows
        belowHeader
        rows={rows}
        renderRow={renderRow}
        keyOf={rowKey}
        typeOf={rowType}
        head={
          <View style={styles.controls}>
            <SearchBox sought={sought} onSearch={onSearch} placeholder={placeholder} />
            <View style={styles.line}>
              <Text variant="label" tone="secondary">
                {trn(shown, '{n} unit', '{n} units')}
              </Text>
              {sorts}
            </View>
            {!shown && (
              <EmptyState
                title={tr('No matches')}
                text={tr('No units match “{query}”.', { query: sought })}
              />
            )}
          </View>
        }
      />
    </ListPage>
  )
}

/**
 * Kept outside the component, like `rowType`, so that the list receives the same function on each
 * render.
 */
const rowKey = (row: { key: string }) => row.key
const rowType = (row: { type: string }) => row.type

/**
 * Adds up the entries that match both the edition and one of the shelves. With 10 and 5 models on
 * the given shelves and 3 under the same faction id in the other game, the total is 15. It is 0 if
 * nothing matches.
 */
const modelsOn = ({ entries }: Collection, shelves: readonly string[], edition: CollectionEdition): number =>
  entries.reduce(
    (sum, entry) =>
      editionOf(entry) === edition && shelves.includes(entry.factionId) ? sum + entry.models : sum,
    0,
  )

interface ShelfTotalProps {
  shelves: readonly string[]
  /** Needed since some faction ids exist in both games. */
  edition: CollectionEdition
}

export function ShelfTotal({ shelves, edition }: ShelfTotalProps) {
  const models = useCollection(({ collection }) => modelsOn(collection, shelves, edition))
  return (
    <View style={styles.total} testID="shelf-total">
      <Text variant="stat" tone="accent">
        {models}
      </Text>
      <Text variant="caption" tone="secondary">
        {trn(models, 'model', 'models')}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  controls: { gap: Spacing.twoAndHalf },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: Spacing.two },
  head: { gap: Spacing.two },
  heading: { paddingTop: Spacing.three },
  total: { alignItems: 'flex-end' },
}))
