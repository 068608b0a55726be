/*
 * Draws the search box and the filter controls above the catalog, and explains an empty result. It
 * keeps no filter state of its own: the parent passes the filters in and gets changes through
 * `onFilter`, while the "Owned" switch is a stored preference. The counts in `catalog` say what
 * each filter has hidden, and from them the head picks at most one message. The conditions of the
 * messages exclude each other, so a change to one has to be checked against the other two.
 */
import { useMemo } from 'react'
import { View } from 'react-native'
import { toggled } from '@/basics/toggled'
import { tr, trn } from '@/i18n/tr'
import { ownedOnly } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { EmptyState } from '@/ui/EmptyState'
import { SearchBox } from '@/ui/SearchField'
import { SideScroll } from '@/ui/SideScroll'
import { Text } from '@/ui/Text'
import { SortToggle } from '@/ui/Toggle'
import { type CodexViewMode, codexViewLabel } from '@/w40k/data/codex'
import type { Faction } from '@/w40k/data/records'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import type { Roster } from '@/w40k/lists/records'
import { CodexViewPicker } from '../shared/CodexViewPicker'
import type { AddCatalog } from './addCatalog'

/** The search and the filters of the catalog. */
interface CatalogFilters {
  /**
   * The text as typed, which is also quoted in the "No matches" message. The parent normalises it
   * for the search.
   */
  sought: string
  codexView: CodexViewMode
  /**
   * Holds what is hidden rather than what is shown, so an empty set shows every role, and a role
   * that turns up later is visible from the start.
   */
  hiddenRoles: ReadonlySet<string>
  /** Hides units that the list has no points left for. */
  fitsOnly: boolean
}

/**
 * Shared by each visit to the page, so the set in it must never be changed in place; a change has
 * to replace it.
 */
export const NO_FILTERS: CatalogFilters = {
  sought: '',
  codexView: 'all',
  hiddenRoles: new Set(),
  fitsOnly: false,
}

interface CatalogHeadProps {
  roster: Roster
  faction: Faction
  catalog: AddCatalog
  filters: CatalogFilters
  onFilter: (filters: Partial<CatalogFilters>) => void
  /** Whether the player has recorded models, so that the catalog can be limited to them. */
  isCollector: boolean
}

/** The controls above the catalog, and the message shown if they filter everything out. */
export function CatalogHead(props: CatalogHeadProps) {
  const { roster, faction, catalog, filters, onFilter, isCollector } = props
  const [onlyOwned, setOnlyOwned] = usePref(ownedOnly)
  // Without a collection the stored preference has no effect, just as in the catalog itself.
  const ownedFilter = isCollector && onlyOwned
  const { sought, codexView, hiddenRoles, fitsOnly } = filters
  // `fitsHid` and `rolesHid` tell whether the points filter or the role filter has hidden
  // something, which decides the message below.
  const { shown, fitsHid, rolesHid, roles, doors, archetypes } = catalog
  const codexLabel = useMemo(() => codexViewLabel(faction.units, offeredDetachments(faction, {})), [faction])
  // Archetypes count as results, although the "units" figure leaves them out. A search that finds
  // just an archetype is therefore not empty.
  const nothing = shown === 0 && archetypes.length === 0
  // Role chips normally need two roles, since one leaves no choice. Once a role is hidden, a
  // single one is enough: 1 > 0 holds where 1 > 1 doesn't, so "Show all" stays within reach. For
  // the messages, take a search without results: with `fitsHid` 3 and `rolesHid` 0 the points
  // filter is named; with `rolesHid` 2 the role filter is, whatever `fitsHid` says.
  return (
    <View style={styles.controls}>
      <SearchBox
        sought={sought}
        onSearch={(next) => onFilter({ sought: next })}
        placeholder={tr('Search name, keyword or ability…')}
      />
      {codexLabel && (
        <CodexViewPicker
          label={codexLabel}
          view={codexView}
          onChange={(next) => onFilter({ codexView: next })}
        />
      )}
      <View style={styles.line}>
        <Text variant="label" tone="secondary" style={styles.count}>
          {trn(shown, '{n} unit', '{n} units')}
        </Text>
        {isCollector && (
          <Chip
            small
            role="switch"
            label={tr('Owned')}
            accessibilityLabel={tr('Only units in your collection')}
            on={onlyOwned}
            onPress={() => setOnlyOwned(!onlyOwned)}
          />
        )}
        {!isPatrol(roster) && (
          <Chip
            small
            role="switch"
            label={tr('Fits')}
            accessibilityLabel={tr('Only units that still fit in this list')}
            on={fitsOnly}
            onPress={() => onFilter({ fitsOnly: !fitsOnly })}
          />
        )}
      </View>
      {faction.hasDatasheets && <SortToggle withPoints />}
      {roles.length > (hiddenRoles.size > 0 ? 0 : 1) && (
        <RoleChips roles={roles} hidden={hiddenRoles} onChange={(next) => onFilter({ hiddenRoles: next })} />
      )}
      {fitsOnly && nothing && fitsHid > 0 && rolesHid === 0 && <NothingFits roster={roster} />}
      {ownedFilter && shown === 0 && sought.trim() === '' && fitsHid === 0 && rolesHid === 0 && (
        <EmptyState
          title={tr('Nothing Owned Here')}
          text={tr(
            "None of this army's datasheets are on your shelf yet. Turn Owned off to see every unit, or add models in the Collection.",
          )}
        />
      )}
      {sought.trim() !== '' && nothing && doors.length === 0 && (fitsHid === 0 || rolesHid > 0) && (
        <EmptyState
          title={tr('No matches')}
          text={
            rolesHid > 0
              ? tr('Units that match “{query}” are hidden by the role filter. Tap “Show all” to see them.', {
                  query: sought,
                })
              : tr('No units match “{query}”{v}.', {
                  query: sought,
                  v: ownedFilter ? tr(' on your shelf') : '',
                })
          }
        />
      )}
    </View>
  )
}

function NothingFits({ roster }: { roster: Roster }) {
  // Can be zero or negative, for which the text speaks of no points left instead of printing a
  // number such as -15. One point left takes the singular form.
  const left = roster.pointsLimit - rosterPoints(roster)
  return (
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
  )
}

interface RoleChipsProps {
  roles: readonly string[]
  hidden: ReadonlySet<string>
  onChange: (hidden: ReadonlySet<string>) => void
}

/** Chips that show or hide the section of each role. */
function RoleChips({ roles, hidden, onChange }: RoleChipsProps) {
  // A lit chip is a role that is not hidden, so tapping it adds the role to `hidden`. "Show all"
  // sits outside the scroller to stay visible however far the chips are scrolled.
  // `keyboardShouldPersistTaps` lets a chip react to the first tap while the search keyboard is
  // open, instead of that tap just closing the keyboard.
  return (
    <View style={styles.line}>
      <SideScroll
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
      </SideScroll>
      {hidden.size > 0 && (
        <Chip small role="switch" label={tr('Show all')} on={false} onPress={() => onChange(new Set())} />
      )}
    </View>
  )
}

/**
 * `count` takes up the free width, which pushes the switches to the end of the line.
 */
const styles = themedSheet(() => ({
  controls: { gap: Spacing.twoAndHalf },
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  count: { flex: 1 },
  roles: { flex: 1 },
  roleRow: { gap: Spacing.two, paddingVertical: 1 },
}))
