/*
 * Shows the page on which units are added to a roster, and keeps it quick to respond while the
 * long catalog is rebuilt. The points in the sticky header come straight from the store, whereas
 * the catalog works from a deferred copy of the roster. `Catalog` holds the filters and the open
 * rows as state. It passes them with the roster through `buildCatalog` and `catalogRows`, then
 * compares the result with the rows drawn before, so that memoised rows can be skipped. Taps in
 * the rows and filter changes in the head come back as callbacks that update this state.
 */
import { useLocalSearchParams } from 'expo-router'
import { memo, useCallback, useDeferredValue, useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { normalizeSearch } from '@/basics/searching'
import { toggled } from '@/basics/toggled'
import { useHasCollection } from '@/collection/ArmyShelfPanel'
import { useCollection } from '@/collection/CollectionProvider'
import { tr } from '@/i18n/tr'
import { ownedOnly, useLegendsShown, useUnitSort } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { CollapsibleGroup, useCollapsedGroups } from '@/ui/Collapsible'
import { ListPage, ListPageRows } from '@/ui/ListScreen'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { usePageFaction } from '@/ui/usePageFaction'
import type { Faction } from '@/w40k/data/records'
import { rosterFaction } from '@/w40k/data/registry'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { defaultLoadouts } from '@/w40k/lists/loadout/savedLoadouts'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { AddRow } from './AddRow'
import { ArchetypeRow } from './ArchetypeRow'
import { buildCatalog } from './addCatalog'
import { type CatalogRow, catalogRows, reuseEqualRows } from './addRows'
import { CatalogHead, NO_FILTERS } from './CatalogHead'
import { SynergyProvider } from './SynergyChips'

/** The catalog of everything that a list may take. One tap adds a unit. */
export function AddUnitScreen() {
  const { id } = useLocalSearchParams<{ id?: string }>()
  const { factionId, colour, known, loaded } = useRosters((state) => {
    const roster = id === undefined ? undefined : state.getRoster(id)
    return {
      factionId: roster?.factionId,
      colour: roster?.colour,
      known: roster !== undefined && rosterFaction(roster) !== undefined,
      loaded: state.loaded,
    }
  })
  // Has to stay above the early return, since hooks must run in the same order on each render.
  // Both values are undefined if the roster isn't found.
  usePageFaction(factionId, colour)
  // The key gives another roster a fresh page: filters, open rows and the remembered rows all
  // start anew.
  if (id !== undefined && known) return <UnitsToAdd key={id} id={id} />
  // Also reached if the roster exists but its faction isn't found. The message waits for `loaded`,
  // so that it doesn't flash up while the lists are still being read.
  return (
    <Screen>
      <ScreenHeader title={tr('Add Unit')} />
      {loaded && <Text tone="muted">{tr('List not found.')}</Text>}
    </Screen>
  )
}

/** Memoised, because `AddUnitScreen` re-renders whenever the theme changes. */
const UnitsToAdd = memo(function UnitsToAdd({ id }: { id: string }) {
  // The head is a sibling of the catalog, not its parent, so new points don't make the catalog
  // render.
  return (
    <ListPage stickyHeader={<Head id={id} />}>
      <SettledCatalog id={id} />
    </ListPage>
  )
})

/**
 * Renders the catalog from a deferred copy of the list, so that a tap updates the page's head and the tapped row first.
 */
function SettledCatalog({ id }: { id: string }) {
  // The initial value `null` leaves the catalog out of the first render. The page and its head
  // appear first, and the rows follow in a deferred render.
  const roster = useDeferredValue(
    useRosters((state) => state.getRoster(id)),
    null,
  )
  const faction = roster && rosterFaction(roster)
  // While the deferred roster is the same object, the memo on `Catalog` skips all the work below.
  // Nothing is drawn if the roster is gone.
  return faction && <Catalog roster={roster} faction={faction} />
}

const NONE: ReadonlySet<string> = new Set()

const Catalog = memo(function Catalog({ roster, faction }: { roster: Roster; faction: Faction }) {
  const { id } = roster
  const [unitSort] = useUnitSort()
  const [legendsShown] = useLegendsShown()
  const [defaults] = usePref(defaultLoadouts)
  const [onlyOwned] = usePref(ownedOnly)
  const isCollector = useHasCollection()
  const collection = useCollection((state) => state.collection)
  // Undefined means that the catalog isn't limited to owned units. The preference is ignored
  // without a collection, because the chip that turns it off is then hidden too and the player
  // would be stuck with it.
  const shelf = isCollector && onlyOwned ? collection : undefined
  // `CatalogHead` reports just the fields that changed. `onFilter` below merges them into the
  // current filters, so a new search text keeps the hidden roles.
  const [filters, setFilters] = useState(NO_FILTERS)
  const [openUnits, setOpenUnits] = useState(NONE)
  const { isOpen, toggle } = useCollapsedGroups()
  // The functional update needs no dependencies, so the callback stays the same and doesn't make
  // each memoised `Row` render again.
  const toggleUnit = useCallback((key: string) => setOpenUnits((open) => toggled(open, key)), [])

  const { sought, codexView, hiddenRoles, fitsOnly } = filters
  // Judged by the trimmed text, so typing nothing but spaces doesn't count as a search.
  const searching = sought.trim() !== ''
  const query = normalizeSearch(sought)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the saved defaults decide what a unit costs
  const catalog = useMemo(
    () =>
      buildCatalog(roster, faction, {
        query,
        sort: unitSort,
        codexView,
        hiddenRoles,
        fitsOnly,
        legendsShown,
        shelf,
      }),
    [roster, faction, query, unitSort, codexView, hiddenRoles, fitsOnly, legendsShown, shelf, defaults],
  )
  // The rows of the previous render, which `reuseEqualRows` compares with the new ones. A row that
  // keeps its object lets the memo on `Row` skip it.
  const drawn = useRef<CatalogRow[]>([])
  const rows = useMemo(
    () =>
      reuseEqualRows(
        drawn.current,
        catalogRows(roster, catalog, { codexView, searching, isGroupOpen: isOpen, openUnits }),
      ),
    [roster, catalog, codexView, searching, isOpen, openUnits],
  )
  // Must come after `rows` is computed; otherwise the new rows would be compared with themselves.
  drawn.current = rows

  // Forget that a row was open once it has disappeared, so that it comes back collapsed.
  usePageEffect(() => {
    const left = rows.flatMap((row) => (row.type === 'unit' && row.open ? [row.key] : []))
    // Comparing sizes is enough, as the open rows still present are a subset of the open keys.
    // With three open and one filtered out, 2 differs from 3 and a smaller set is stored. With
    // equal sizes the same set is returned, so React has nothing to update.
    setOpenUnits((open) => (left.length === open.size ? open : new Set(left)))
  }, [rows])

  const renderRow = useCallback(
    (row: CatalogRow) => <Row row={row} rosterId={id} onToggleGroup={toggle} onToggleUnit={toggleUnit} />,
    [id, toggle, toggleUnit],
  )
  // The synergy chips get the same deferred roster as the rows.
  return (
    <SynergyProvider roster={roster}>
      <ListPageRows
        belowHeader
        rows={rows}
        renderRow={renderRow}
        keyOf={keyOf}
        typeOf={typeOf}
        head={
          <CatalogHead
            roster={roster}
            faction={faction}
            catalog={catalog}
            filters={filters}
            isCollector={isCollector}
            onFilter={(changed) => setFilters((now) => ({ ...now, ...changed }))}
          />
        }
      />
    </SynergyProvider>
  )
})

/**
 * These two are declared outside the component, so the list gets the same functions on each
 * render.
 */
const keyOf = (row: CatalogRow) => row.key
const typeOf = (row: CatalogRow) => row.type

interface RowProps {
  row: CatalogRow
  rosterId: string
  onToggleGroup: (key: string) => void
  onToggleUnit: (key: string) => void
}

const Row = memo(function Row({ row, rosterId, onToggleGroup, onToggleUnit }: RowProps) {
  if (row.type === 'note') {
    return (
      <Text variant="caption" tone="secondary" style={styles.note}>
        {row.text}
      </Text>
    )
  }
  if (row.type === 'group') {
    return (
      <CollapsibleGroup
        label={row.label}
        count={row.count}
        open={row.open}
        tint={row.tint && Palette[row.tint]}
        onToggle={() => onToggleGroup(row.key)}
      />
    )
  }
  if (row.type === 'archetype') return <ArchetypeRow row={row} rosterId={rosterId} />
  // `type` is of no use to `AddRow`, and a `key` in the spread would be taken by React as the
  // element's own key. The rest are the props of `AddRow`.
  const { type, key, ...unit } = row
  // This arrow is new on each render, so it is the memo on `Row`, not the one on `AddRow`, that
  // spares an unchanged row.
  return <AddRow {...unit} rosterId={rosterId} onToggle={() => onToggleUnit(key)} />
})

/** Shows the points of the list, and how far they are from its limit. */
function Head({ id }: { id: string }) {
  // Reads the live roster, so the points change right after a tap, before the catalog catches up.
  const { used, limit, boxed } = useRosters((state) => {
    const roster = state.getRoster(id)
    return {
      used: roster ? rosterPoints(roster) : 0,
      limit: roster?.pointsLimit ?? 0,
      boxed: isPatrol(roster),
    }
  })
  // Negative once the list is over its limit: 2015 of 2000 gives -15 and shows "+15 OVER" in the
  // danger tone. Exactly 2000 gives "0 LEFT" and still counts as within the limit. Patrol lists
  // show neither.
  const left = limit - used
  const points = (
    <View style={styles.points} testID="add-points">
      <View style={styles.used}>
        <Text variant="stat" tone="accent">
          {used}
        </Text>
        <Text variant="caption" tone="secondary">
          {`/ ${limit}`}
        </Text>
      </View>
      {!boxed && (
        <Text variant="label" tone={left < 0 ? 'danger' : 'secondary'} numberOfLines={1}>
          {left < 0 ? tr('+{v} OVER', { v: -left }) : tr('{v} LEFT', { v: left })}
        </Text>
      )}
    </View>
  )
  return <ScreenHeader title={tr('Add Unit')} right={points} />
}

const styles = themedSheet(() => ({
  note: { marginBottom: Spacing.two },
  points: { alignItems: 'flex-end' },
  used: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.one },
}))
