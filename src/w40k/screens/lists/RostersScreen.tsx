import { useRouter } from 'expo-router'
import { memo, useCallback, useDeferredValue, useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { View } from 'react-native'
import { pageExists } from '@/basics/pages'
import { tg } from '@/i18n/content'
import { tr, trk, trn } from '@/i18n/tr'
import { hideUnfinished, useRosterSort } from '@/prefs/commonPrefs'
import { GAME_SYSTEMS, gameSystem, rememberSystem } from '@/prefs/gameSystems'
import { usePref } from '@/prefs/usePref'
import { Factions } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CheckboxRow } from '@/ui/CheckboxRow'
import { CollapsibleGroup, useCollapsedGroups } from '@/ui/Collapsible'
import { Icon } from '@/ui/Icon'
import { ListScreen } from '@/ui/ListScreen'
import { Panel } from '@/ui/Panel'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { ChoiceToggle } from '@/ui/Toggle'
import { useEdition } from '@/w40k/data/edition'
import type { EditionId } from '@/w40k/data/records'
import { folderOf, foldersOf, groupRostersByFolder } from '@/w40k/lists/folders'
import { groupRostersByFaction } from '@/w40k/lists/listItems'
import { ROSTER_SORTS_40K } from '@/w40k/lists/listSort'
import { listUnfinished } from '@/w40k/lists/listUnfinished'
import { isLocked } from '@/w40k/lists/locks'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { refusedLists, subscribeRefused } from '@/w40k/lists/rosterSync'
import { NewListsActiveToggle } from '../shared/NewListsActiveToggle'
import { COLLECTION_EDITION, CollectionPanel } from './CollectionPanel'
import { ListFolderSheet } from './ListFolderSheet'
import { type ListActions, useListActions } from './listActions'
import { RosterCard } from './RosterCard'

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
  const { edition } = useEdition()
  const { rosters, activeRoster, loaded, trouble } = useRosters(
    ({ rosters, activeRoster, loaded, trouble }) => ({
      rosters,
      activeRoster,
      loaded,
      trouble,
    }),
  )
  // A pressed control answers at once, also where sorting or checking many lists takes longer.
  const [chosenSort] = useRosterSort()
  const [hides] = usePref(hideUnfinished)
  const rosterSort = useDeferredValue(chosenSort)
  const finishedOnly = useDeferredValue(hides)
  const actions = useListActions()
  const folds = useCollapsedGroups()
  const factions = useOpenFactions(activeRoster?.factionId)
  const [filing, setFiling] = useState<string>()
  const [choosingFolder, setChoosingFolder] = useState(false)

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

  const file = useCallback(({ id }: Roster) => {
    setFiling(id)
    setChoosingFolder(true)
  }, [])
  const renderRow = useCallback(
    (row: Row) =>
      row.type === 'group' ? <Group {...row} /> : <Card {...row} actions={actions} onFolder={file} />,
    [actions, file],
  )

  return (
    <ListScreen
      rows={rows}
      renderRow={renderRow}
      keyOf={keyOf}
      typeOf={typeOf}
      head={
        <View style={styles.head}>
          <ScreenHeader showBack={false} title={tr('Lists')} />
          <NewListButtons />
          {/* The collection has no store yet, so nobody owns a model. */}
          {edition === COLLECTION_EDITION && pageExists('/collection') && (
            <CollectionPanel models={0} factions={0} />
          )}
          {trouble && <StoreTrouble trouble={trouble} />}
          <RefusedLists />
          {rosters.length ? (
            <Controls count={rosters.length} hidden={rosters.length - shown.length} />
          ) : (
            loaded && trouble !== 'unread' && <NoLists />
          )}
        </View>
      }
      overlays={
        <FolderDialog id={filing} visible={choosingFolder} onClose={() => setChoosingFolder(false)} />
      }
    />
  )
}

const keyOf = (row: Row) => (row.type === 'card' ? row.roster.id : row.id)
/** A card that shows another list of the same faction keeps its picture. */
const typeOf = (row: Row) => (row.type === 'card' ? row.roster.factionId : row.type)

/** The factions whose lists are shown: the active list's and those that the player opens. */
function useOpenFactions(active: string | undefined) {
  const [open, setOpen] = useState<ReadonlySet<string>>(() => new Set(active ? [active] : []))
  const [lastActive, setLastActive] = useState(active)
  if (active !== lastActive) {
    setLastActive(active)
    if (active) setOpen(new Set([...open, active]))
  }
  return useMemo(
    () => ({
      isOpen: (id: string) => open.has(id),
      toggle: (id: string) =>
        setOpen((now) => new Set(now.has(id) ? [...now].filter((other) => other !== id) : [...now, id])),
    }),
    [open],
  )
}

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
  onFolder: (roster: Roster) => void
}

const Card = memo(function Card({ roster, active, showDisposition, actions, onFolder }: CardProps) {
  // Scrolling shows other lists in the same card. With handlers that stay, its chips need not be drawn again.
  const latest = useRef(roster)
  latest.current = roster
  const handlers = useMemo(() => {
    const withList = (action: (roster: Roster) => void) => () => action(latest.current)
    return {
      onSetActive: withList(actions.setActive),
      onPress: withList(actions.open),
      onDuplicate: withList(actions.duplicate),
      onRename: withList(actions.rename),
      onFolder: withList(onFolder),
      onToggleLock: withList(actions.toggleLock),
      onDelete: withList(actions.remove),
    }
  }, [actions, onFolder])
  return (
    <View style={styles.card}>
      <RosterCard
        roster={roster}
        active={active}
        showDisposition={showDisposition}
        locked={isLocked(roster)}
        inFolder={folderOf(roster) !== undefined}
        {...handlers}
      />
    </View>
  )
})

function NewListButtons() {
  const router = useRouter()
  const { accent } = useFactionTheme().faction
  return (
    <View style={styles.buttons}>
      <AccentButton
        fullWidth
        title={tr('New List')}
        left={<Icon name="spark" size={16} color={inkOn(accent)} />}
        onPress={() => router.push('/roster/new')}
      />
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Import List')}
        left={<Icon name="share" size={16} color={accent} />}
        onPress={() => router.push('/roster/import')}
      />
    </View>
  )
}

function StoreTrouble({ trouble }: { trouble: 'unread' | 'unsaved' }) {
  return (
    <Text tone="danger">
      {trouble === 'unread'
        ? tr("Your saved lists can't be read right now. They are kept, and the app tries again.")
        : tr(
            'Your last changes are not saved yet: this device refuses to store them. Free some space and keep the app open; it tries again.',
          )}
    </Text>
  )
}

function RefusedLists() {
  const refused = useSyncExternalStore(subscribeRefused, refusedLists, refusedLists)
  if (!refused.length) return null
  return (
    <Text>
      {trn(
        refused.length,
        "This list can't be sent to your account, so it stays on this device: {names}. Duplicate it and delete the original; the copy reaches your other devices.",
        "{n} lists can't be sent to your account, so they stay on this device: {names}. Duplicate each one and delete the original; the copies reach your other devices.",
        { names: refused.map(({ id, name }) => name || id).join(', ') },
      )}
    </Text>
  )
}

function Controls({ count, hidden }: { count: number; hidden: number }) {
  const [rosterSort, setRosterSort] = useRosterSort()
  const [finishedOnly, setFinishedOnly] = usePref(hideUnfinished)
  return (
    <>
      <View style={styles.controls}>
        <NewListsActiveToggle />
        {(count > 1 || hidden > 0) && (
          <CheckboxRow
            on={finishedOnly}
            onToggle={() => setFinishedOnly(!finishedOnly)}
            label={tr('Hide unfinished lists')}
          />
        )}
        {count > 1 && <ChoiceToggle options={ROSTER_SORTS_40K} value={rosterSort} onChange={setRosterSort} />}
      </View>
      {hidden > 0 && (
        <Text variant="caption" tone="secondary">
          {trn(
            hidden,
            '{n} unfinished list hidden: no units yet, or a rule it breaks.',
            '{n} unfinished lists hidden: no units yet, or a rule they break.',
          )}
        </Text>
      )}
    </>
  )
}

function NoLists() {
  const { setEdition } = useEdition()
  const elsewhere = useRosters((state) => state.listsElsewhere)
  const goTo = (edition: EditionId) => {
    rememberSystem(systemOf(edition).id)
    setEdition(edition)
  }
  return (
    <Panel accent title={tr('No lists yet')}>
      <View style={styles.buttons}>
        {elsewhere && (
          <>
            <Text>
              {trn(elsewhere.count, 'Your {n} list is in {edition}.', 'Your {n} lists are in {edition}.', {
                edition: tr(systemOf(elsewhere.edition).title),
              })}
            </Text>
            <AccentButton
              fullWidth
              variant="outline"
              title={tr(GO_TO[elsewhere.edition])}
              onPress={() => goTo(elsewhere.edition)}
            />
          </>
        )}
        <Text tone="secondary">
          {tr('Pick a faction and a points limit, then add units. The total updates as you go.')}
        </Text>
      </View>
    </Panel>
  )
}

const GO_TO: Readonly<Record<EditionId, string>> = {
  '11e': trk('Back to 11th Edition'),
  '10e': trk('Go to 10th Edition'),
}

const systemOf = (edition: EditionId) =>
  gameSystem(GAME_SYSTEMS.find((system) => system.edition === edition)?.id)

interface FolderDialogProps {
  /** The list to be filed; it stays while the dialog fades out. */
  id: string | undefined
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

const styles = themedSheet(() => ({
  head: { gap: Spacing.three },
  buttons: { gap: Spacing.two },
  controls: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: Spacing.three,
    rowGap: Spacing.twoAndHalf,
  },
  card: { paddingBottom: Spacing.two },
}))
