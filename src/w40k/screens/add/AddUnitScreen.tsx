import { useLocalSearchParams } from 'expo-router'
import {
  memo,
  type RefObject,
  useCallback,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { ScrollView, View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { pageChanged } from '@/platform/doubleTap'
import { useLegendsShown, useUnitSort } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { CollapsibleGroup, useCollapsedGroups } from '@/ui/Collapsible'
import { EmptyState } from '@/ui/EmptyState'
import { ListPage, PageList } from '@/ui/ListScreen'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SearchBox } from '@/ui/SearchField'
import { Text } from '@/ui/Text'
import { SortToggle } from '@/ui/Toggle'
import { usePageFaction } from '@/ui/usePageFaction'
import { type CodexView, codexViewLabel } from '@/w40k/data/codex'
import type { Faction } from '@/w40k/data/records'
import { rosterFaction } from '@/w40k/data/registry'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { defaultLoadouts } from '@/w40k/lists/loadout/savedLoadouts'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { normalizeSearch } from '@/w40k/lists/unitSearch'
import { CodexViewPicker } from '../shared/CodexViewPicker'
import { AddRow } from './AddRow'
import { ArchetypeRow } from './ArchetypeRow'
import { addCatalog } from './addCatalog'
import { type AddListRow, addRows, keepRows } from './addRows'
import { SynergyList } from './SynergyChips'

/** Everything that a list may take, each datasheet one tap away from it. */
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
  usePageFaction(factionId, colour)
  if (id !== undefined && known) return <UnitsToAdd key={id} id={id} />
  return (
    <Screen>
      <ScreenHeader title={tr('Add Unit')} />
      {loaded && <Text tone="muted">{tr('List not found.')}</Text>}
    </Screen>
  )
}

/** The page itself stands still, whatever changes in the list or comes in front. */
const UnitsToAdd = memo(function UnitsToAdd({ id }: { id: string }) {
  return (
    <ListPage stickyHeader={<Head id={id} />}>
      <SettledCatalog id={id} />
    </ListPage>
  )
})

/** A tap shows at once in the head and in the tapped row; the rest of the catalog follows. */
function SettledCatalog({ id }: { id: string }) {
  const roster = useDeferredValue(
    useRosters((state) => state.getRoster(id)),
    null,
  )
  const faction = roster && rosterFaction(roster)
  return faction && <Catalog roster={roster} faction={faction} />
}

function toggled<T>(set: ReadonlySet<T>, value: T): ReadonlySet<T> {
  const next = new Set(set)
  if (!next.delete(value)) next.add(value)
  return next
}

const NONE: ReadonlySet<string> = new Set()

const Catalog = memo(function Catalog({ roster, faction }: { roster: Roster; faction: Faction }) {
  const { id, pointsLimit } = roster
  const [unitSort] = useUnitSort()
  const [legendsShown] = useLegendsShown()
  const [defaults] = usePref(defaultLoadouts)
  const [sought, setSought] = useState('')
  const [codexView, setCodexView] = useState<CodexView>('all')
  const [hiddenRoles, setHiddenRoles] = useState(NONE)
  const [fitsOnly, setFitsOnly] = useState(false)
  const [openUnits, setOpenUnits] = useState(NONE)
  const { isOpen, toggle } = useCollapsedGroups()
  const toggleUnit = useCallback((key: string) => setOpenUnits((open) => toggled(open, key)), [])

  const searching = sought.trim() !== ''
  const query = normalizeSearch(sought)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the saved defaults decide what a unit costs
  const catalog = useMemo(
    () =>
      addCatalog(roster, faction, {
        query,
        sort: unitSort,
        codexView,
        hiddenRoles,
        fitsOnly,
        legendsShown,
      }),
    [roster, faction, query, unitSort, codexView, hiddenRoles, fitsOnly, legendsShown, defaults],
  )
  const drawn = useRef<AddListRow[]>([])
  const rows = useMemo(
    () =>
      keepRows(
        drawn.current,
        addRows(roster, catalog, { codexView, searching, isGroupOpen: isOpen, openUnits }),
      ),
    [roster, catalog, codexView, searching, isOpen, openUnits],
  )
  drawn.current = rows

  const added = useRef<string>(undefined)
  const before = useRef({ roster, rows })
  useLayoutEffect(() => {
    const placeIn = (list: AddListRow[]) => list.findIndex(({ key }) => key === added.current)
    // The next quick tap on "+" would add the unit that has moved there.
    if (roster !== before.current.roster && placeIn(before.current.rows) !== placeIn(rows)) pageChanged()
    before.current = { roster, rows }
  }, [roster, rows])

  // A row that has gone comes back closed.
  useEffect(() => {
    const left = rows.flatMap((row) => (row.type === 'unit' && row.open ? [row.key] : []))
    setOpenUnits((open) => (left.length === open.size ? open : new Set(left)))
  }, [rows])

  const renderRow = useCallback(
    (row: AddListRow) => (
      <Row row={row} rosterId={id} added={added} onToggleGroup={toggle} onToggleUnit={toggleUnit} />
    ),
    [id, toggle, toggleUnit],
  )

  const boxed = isPatrol(roster)
  const left = pointsLimit - rosterPoints(roster)
  const codexLabel = useMemo(() => codexViewLabel(faction.units, offeredDetachments(faction, {})), [faction])
  const { shown, fitsHid, roles, doors } = catalog
  const nothing = shown === 0 && catalog.archetypes.length === 0
  return (
    <SynergyList roster={roster}>
      <PageList
        belowHeader
        rows={rows}
        renderRow={renderRow}
        keyOf={keyOf}
        typeOf={typeOf}
        head={
          <View style={styles.controls}>
            <SearchBox
              sought={sought}
              onSearch={setSought}
              placeholder={tr('Search name, keyword or ability…')}
            />
            {codexLabel && <CodexViewPicker label={codexLabel} view={codexView} onChange={setCodexView} />}
            <View style={styles.line}>
              <Text variant="label" tone="secondary" style={styles.count}>
                {trn(shown, '{n} unit', '{n} units')}
              </Text>
              {!boxed && (
                <Chip
                  small
                  role="switch"
                  label={tr('Fits')}
                  accessibilityLabel={tr('Only units that still fit in this list')}
                  on={fitsOnly}
                  onPress={() => setFitsOnly(!fitsOnly)}
                />
              )}
            </View>
            {faction.hasDatasheets && <SortToggle withPoints />}
            {roles.length > 1 && <RoleChips roles={roles} hidden={hiddenRoles} onChange={setHiddenRoles} />}
            {fitsOnly && nothing && fitsHid > 0 && (
              <EmptyState
                title={tr('Nothing Fits')}
                text={
                  left > 0
                    ? trn(
                        left,
                        'No unit fits in the {n} point this list has left. Turn Fits off to see every unit.',
                        'No unit fits in the {n} points this list has left. Turn Fits off to see every unit.',
                      )
                    : tr('This list has no points left. Turn Fits off to see every unit.')
                }
              />
            )}
            {nothing && searching && doors.length === 0 && fitsHid === 0 && (
              <EmptyState
                title={tr('No matches')}
                text={tr('No units match “{query}”{v}.', { query: sought, v: '' })}
              />
            )}
          </View>
        }
      />
    </SynergyList>
  )
})

const keyOf = (row: AddListRow) => row.key
const typeOf = (row: AddListRow) => row.type

interface RowProps {
  row: AddListRow
  rosterId: string
  /** Holds the row that was tapped last to add its unit. */
  added: RefObject<string | undefined>
  onToggleGroup: (key: string) => void
  onToggleUnit: (key: string) => void
}

const Row = memo(function Row({ row, rosterId, added, onToggleGroup, onToggleUnit }: RowProps) {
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
  const { type, key, ...unit } = row
  return (
    <AddRow
      {...unit}
      rosterId={rosterId}
      onAdd={() => {
        added.current = key
      }}
      onToggle={() => onToggleUnit(key)}
    />
  )
})

/** Tells the points of the list, and how far they are from its limit. */
function Head({ id }: { id: string }) {
  const { used, limit, boxed } = useRosters((state) => {
    const roster = state.getRoster(id)
    return {
      used: roster ? rosterPoints(roster) : 0,
      limit: roster?.pointsLimit ?? 0,
      boxed: isPatrol(roster),
    }
  })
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

interface RoleChipsProps {
  roles: readonly string[]
  hidden: ReadonlySet<string>
  onChange: (hidden: ReadonlySet<string>) => void
}

/** Shows and hides the sections of the roles. */
function RoleChips({ roles, hidden, onChange }: RoleChipsProps) {
  return (
    <View style={styles.line}>
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        style={styles.roles}
        contentContainerStyle={styles.roleRow}
      >
        {roles.map((role) => (
          <Chip
            key={role}
            small
            role="switch"
            label={tr(role)}
            accessibilityLabel={tr('Show {r} units', { r: tr(role) })}
            on={!hidden.has(role)}
            onPress={() => onChange(toggled(hidden, role))}
          />
        ))}
      </ScrollView>
      {hidden.size > 0 && (
        <Chip small role="switch" label={tr('Show all')} on={false} onPress={() => onChange(NONE)} />
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  controls: { gap: Spacing.twoAndHalf },
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  count: { flex: 1 },
  note: { marginBottom: Spacing.two },
  points: { alignItems: 'flex-end' },
  used: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.one },
  roles: { flex: 1 },
  roleRow: { gap: Spacing.two, paddingVertical: 1 },
}))
