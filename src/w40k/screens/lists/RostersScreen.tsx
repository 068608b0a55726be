import { memo, useCallback, useDeferredValue, useMemo, useRef } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { trn } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { hideUnfinished, useRosterSort } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'
import { Factions } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { CollapsibleGroup, useCollapsedGroups } from '@/ui/Collapsible'
import { ListScreen } from '@/ui/ListScreen'
import { type SheetController, SheetHost, useSheetController } from '@/ui/sheetController'
import { useOpenGroups } from '@/ui/useOpenGroups'
import { folderOf, foldersOf, groupRostersByFolder } from '@/w40k/lists/folders'
import { groupRostersByFaction } from '@/w40k/lists/listItems'
import { listUnfinished } from '@/w40k/lists/listUnfinished'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { ListFolderSheet } from './ListFolderSheet'
import { type ListActions, useListActions } from './listActions'
import { RosterCard } from './RosterCard'
import { RostersHead } from './RostersHead'

interface GroupRow {
  type: 'group'
  id: string
  label: string
  count: number
  open: boolean
  tint: string | undefined
  toggle: () => void
}

interface CardRow {
  type: 'card'
  roster: Roster
  active: boolean
  showDisposition: boolean
}

type Row = GroupRow | CardRow

/** The player's army lists of the edition, by folder and by faction. */
export function RostersScreen() {
  const { rosters, activeRoster } = useRosters(({ rosters, activeRoster }) => ({ rosters, activeRoster }))
  // The sort order and the filter are deferred, so that their controls respond at once even if there are many lists.
  const [chosenSort] = useRosterSort()
  const [hides] = usePref(hideUnfinished)
  const rosterSort = useDeferredValue(chosenSort)
  const finishedOnly = useDeferredValue(hides)
  const actions = useListActions()
  const folds = useCollapsedGroups()
  const factions = useOpenGroups(activeRoster?.factionId)
  const filing = useSheetController<string>()

  const shown = useMemo(
    () => (finishedOnly ? rosters.filter((roster) => !listUnfinished(roster)) : rosters),
    [rosters, finishedOnly],
  )
  const groups = useMemo(() => {
    const { folders, unfiled } = groupRostersByFolder(shown, rosterSort)
    return { folders, factions: groupRostersByFaction(unfiled, activeRoster?.factionId, rosterSort) }
  }, [shown, rosterSort, activeRoster?.factionId])

  const rows = useMemo(() => {
    const cards = (lists: readonly Roster[]) =>
      lists.map(
        (roster): CardRow => ({
          type: 'card',
          roster,
          active: roster.id === activeRoster?.id,
          showDisposition: rosterSort === 'disposition',
        }),
      )
    const group = (head: Omit<GroupRow, 'type' | 'count'>, lists: readonly Roster[]): Row[] => [
      { ...head, type: 'group', count: lists.length },
      ...(head.open ? cards(lists) : []),
    ]
    return [
      ...groups.folders.flatMap(({ folder, rosters: lists }) =>
        group(
          {
            id: `folder ${folder}`,
            label: folder,
            open: folds.isOpen(folder),
            tint: undefined,
            toggle: () => folds.toggle(folder),
          },
          lists,
        ),
      ),
      ...groups.factions.flatMap(({ factionId, factionName, rosters: lists }) =>
        group(
          {
            id: `faction ${factionId}`,
            label: tg(factionName),
            open: factions.isOpen(factionId),
            tint: Factions[factionId]?.accent ?? 'theme',
            toggle: () => factions.toggle(factionId),
          },
          lists,
        ),
      ),
    ]
  }, [groups, activeRoster?.id, rosterSort, folds.isOpen, folds.toggle, factions])

  const renderRow = useCallback(
    (row: Row) =>
      row.type === 'group' ? <Group {...row} /> : <Card {...row} actions={actions} filing={filing} />,
    [actions, filing],
  )

  return (
    <ListScreen
      rows={rows}
      renderRow={renderRow}
      keyOf={keyOf}
      typeOf={typeOf}
      head={<RostersHead count={rosters.length} hidden={rosters.length - shown.length} />}
      overlays={
        <SheetHost of={filing}>
          {(id, isOpen) => <FolderDialog id={id} visible={isOpen} onClose={filing.close} />}
        </SheetHost>
      }
    />
  )
}

const keyOf = (row: Row) => (row.type === 'card' ? row.roster.id : row.id)
/** Cards are only reused for lists of the same faction, so that they can keep their picture. */
const typeOf = (row: Row) => (row.type === 'card' ? row.roster.factionId : row.type)

const Group = memo(function Group({ label, count, open, tint, toggle }: GroupRow) {
  const { accent } = useFactionTheme().faction
  return (
    <CollapsibleGroup
      label={label}
      count={count}
      noun={trn(count, 'list', 'lists')}
      open={open}
      onToggle={toggle}
      tint={tint === 'theme' ? accent : (tint ?? Palette.textSecondary)}
    />
  )
})

interface CardProps extends CardRow {
  actions: ListActions
  /** Sheet for choosing a list's folder. Opened with the list's id. */
  filing: SheetController<string>
}

const Card = memo(function Card({ roster, active, showDisposition, actions, filing }: CardProps) {
  // The handlers read the list from a ref, so they stay the same when scrolling reuses the card for another list. This
  // keeps the card's chips from re-rendering.
  const latest = useRef(roster)
  latest.current = roster
  const handlers = useMemo(() => {
    const withList = (action: (roster: Roster) => void) => () => action(latest.current)
    return {
      onSetActive: withList(actions.setActive),
      onDuplicate: withList(actions.duplicate),
      onRename: withList(actions.rename),
      onFolder: withList(({ id }) => filing.way(id).onPress()),
      onToggleLock: withList(actions.toggleLock),
      onDelete: withList(actions.remove),
    }
  }, [actions, filing])
  return (
    <View style={styles.card}>
      <RosterCard
        roster={roster}
        active={active}
        showDisposition={showDisposition}
        locked={isLocked(roster)}
        inFolder={folderOf(roster) !== undefined}
        {...handlers}
        {...actions.wayOf(roster)}
      />
    </View>
  )
})

interface FolderDialogProps {
  /** Id of the list to move into a folder. */
  id: string
  visible: boolean
  onClose: () => void
}

function FolderDialog({ id, visible, onClose }: FolderDialogProps) {
  const { rosters, setRosterFolder } = useRosters(({ rosters, setRosterFolder }) => ({
    rosters,
    setRosterFolder,
  }))
  const roster = rosters.find((list) => list.id === id)
  if (!roster) return null
  return (
    <ListFolderSheet
      visible={visible}
      listName={tg(roster.name)}
      current={folderOf(roster)}
      folders={foldersOf(rosters)}
      onPick={(folder) => setRosterFolder(roster.id, folder)}
      onClose={onClose}
    />
  )
}

const styles = themedSheet(() => ({ card: { paddingBottom: Spacing.two } }))
