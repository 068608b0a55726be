import { useCallback, useMemo } from 'react'
import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { ROSTER_SORTS } from '@/lists/listSort'
import { NewAndImport } from '@/lists/NewAndImport'
import { NewListsActiveToggle } from '@/lists/NewListsActiveToggle'
import { UnreadableListsNotice } from '@/lists/UnreadableListsNotice'
import { useRosterSort } from '@/prefs/commonPrefs'
import { hh3ThemeForMode } from '@/theme/hh3Banners'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { CollapsibleGroup } from '@/ui/Collapsible'
import { EmptyState } from '@/ui/EmptyState'
import { ListScreen } from '@/ui/ListScreen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { ChoiceToggle } from '@/ui/Toggle'
import { useOpenGroups } from '@/ui/useOpenGroups'
import { useHH3Data } from '../../data/pack'
import { armyListOf, type ForceGroup, groupForces, sortOrderForForces } from '../../lists/forceGroups'
import type { HH3Roster } from '../../lists/records'
import { useHH3Rosters } from '../../lists/useHH3Rosters'
import { CollectionPanel } from '../collection/CollectionPanel'
import { ForceCard } from './ForceCard'

type Row = { group: ForceGroup; open: boolean } | { force: HH3Roster; active: boolean }

/** The player's forces, by army list. */
export function HH3RostersScreen() {
  const { data } = useHH3Data()
  const { rosters, active } = useHH3Rosters(({ rosters, active }) => ({ rosters, active }))
  const [sort] = useRosterSort()
  const { isOpen, toggle } = useOpenGroups(active && armyListOf(active))

  const groups = useMemo(() => groupForces(data, rosters, active, sort), [data, rosters, active, sort])
  const rows = useMemo(
    () =>
      groups.flatMap((group): Row[] => {
        const open = isOpen(group.id)
        const cards = open ? group.forces.map((force) => ({ force, active: force === active })) : []
        return [{ group, open }, ...cards]
      }),
    [groups, active, isOpen],
  )
  const renderRow = useCallback(
    (row: Row) =>
      'force' in row ? (
        <View style={styles.card}>
          <ForceCard data={data} {...row} />
        </View>
      ) : (
        <GroupHead {...row} onToggle={() => toggle(row.group.id)} />
      ),
    [data, toggle],
  )
  return (
    <ListScreen
      rows={rows}
      renderRow={renderRow}
      keyOf={(row) => ('force' in row ? row.force.id : `list ${row.group.id}`)}
      // Cards are only reused for forces of the same army list, so that they keep their picture.
      typeOf={(row) => ('force' in row ? armyListOf(row.force) : 'group')}
      head={<Head />}
    />
  )
}

interface GroupHeadProps {
  group: ForceGroup
  open: boolean
  onToggle: () => void
}

function GroupHead({ group: { id, label, forces }, open, onToggle }: GroupHeadProps) {
  useThemeRepaint()
  const count = forces.length
  return (
    <CollapsibleGroup
      label={label}
      count={count}
      noun={trn(count, 'force', 'forces')}
      open={open}
      onToggle={onToggle}
      tint={hh3ThemeForMode(id).accent}
    />
  )
}

function Head() {
  const { count, ready, trouble } = useHH3Rosters(({ rosters, ready, trouble }) => ({
    count: rosters.length,
    ready,
    trouble,
  }))
  return (
    <View style={styles.head}>
      <ScreenHeader showBack={false} title={tr('Forces')} />
      <NewAndImport title={tr('New Force')} newPage="/hh3/force/new" importPage="/hh3/force/import" />
      <CollectionPanel />
      <UnreadableListsNotice trouble={trouble} />
      {count > 0 ? (
        <Controls count={count} />
      ) : (
        ready &&
        trouble !== 'unread' && (
          <EmptyState
            accent
            title={tr('No forces yet')}
            text={tr(
              'Muster your first army. Pick an army list and a points limit, then start filling its detachments with a live points total.',
            )}
          />
        )
      )}
    </View>
  )
}

function Controls({ count }: { count: number }) {
  const [sort, setSort] = useRosterSort()
  return (
    <View style={styles.controls}>
      <NewListsActiveToggle label={tr('New forces become active')} />
      {count > 1 && (
        <ChoiceToggle options={ROSTER_SORTS} value={sortOrderForForces(sort)} onChange={setSort} />
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  head: { gap: Spacing.three },
  controls: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: Spacing.three,
    rowGap: Spacing.twoAndHalf,
  },
  card: { paddingBottom: Spacing.two },
}))
