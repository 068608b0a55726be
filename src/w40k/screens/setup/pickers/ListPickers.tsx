import { useMemo } from 'react'
import { useWindowDimensions } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { CreateFirstItem, useCreateFirstItem } from '@/lists/CreateFirstItem'
import { afterNextPaint } from '@/platform/afterNextPaint'
import { saveFocus } from '@/platform/keyboardFocus'
import { useRosterSort } from '@/prefs/commonPrefs'
import { EDITION_IDS, EDITION_NAMES } from '@/prefs/editions'
import { Factions, listAccentOf } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { Labelled } from '@/ui/Labelled'
import { PickerRow, PickerSheet, type SheetProps } from '@/ui/PickerSheet'
import { useHasBeenShown } from '@/ui/useHasBeenShown'
import { withList, withOpponentArmy } from '@/w40k/battle/setup/choices'
import { playableLists, playedGameType } from '@/w40k/battle/setup/setup'
import { listsInOtherEditionText, useEditionId } from '@/w40k/data/edition'
import type { EditionId } from '@/w40k/data/records'
import { listsElsewhere, listsOf, rosterEdition } from '@/w40k/data/registry'
import { groupRostersByFolder } from '@/w40k/lists/folders'
import { isPatrol, PATROL } from '@/w40k/lists/formats/patrolLists'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import { groupRostersByFaction } from '@/w40k/lists/listItems'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { useListPick } from '../../shared/useListPick'
import { useChangeSetup, useSetup } from '../SetupProvider'

const sizeOf = (roster: Roster) =>
  isPatrol(roster) ? tr(PATROL.name) : tr('{points} pts', { points: rosterPoints(roster) })

interface ListRowsProps {
  lists: readonly Roster[]
  awaited?: Roster
  onPick: (roster: Roster) => void
}

interface Group {
  id: string
  label: string
  rosters: Roster[]
}

/** Height of a row, which has two lines of text. */
const ROW_HEIGHT = 60

function firstLists(groups: readonly Group[], count: number): Group[] {
  const first: Group[] = []
  for (const group of groups) {
    if (count <= 0) break
    first.push({ ...group, rosters: group.rosters.slice(0, count) })
    count -= group.rosters.length
  }
  return first
}

/** Lists grouped by folder and faction, as on the page with all lists, and after them those of other editions. */
function ListRows({ lists, awaited, onPick }: ListRowsProps) {
  const [sort] = useRosterSort()
  const edition = useEditionId()
  const activeFaction = useRosters((state) => state.activeRoster?.factionId)
  const groups = useMemo(() => {
    const { folders, unfiled } = groupRostersByFolder(listsOf(lists, edition), sort)
    const others = EDITION_IDS.filter((id) => id !== edition && listsOf(lists, id).length > 0)
    return [
      ...folders.map(({ folder, rosters }) => ({ id: `folder ${folder}`, label: folder, rosters })),
      ...groupRostersByFaction(unfiled, activeFaction, sort).map(({ factionId, factionName, rosters }) => ({
        id: `faction ${factionId}`,
        label: tg(factionName),
        rosters,
      })),
      ...others.map((id) => ({
        id: `edition ${id}`,
        label: tr(EDITION_NAMES[id]),
        rosters: listsOf(lists, id),
      })),
    ]
  }, [lists, sort, edition, activeFaction])
  const complete = useHasBeenShown()
  const filling = Math.ceil(useWindowDimensions().height / ROW_HEIGHT)
  return (complete ? groups : firstLists(groups, filling)).map(({ id, label, rosters }) => (
    <Labelled key={id} label={label}>
      {rosters.map((roster) => (
        <PickerRow
          key={roster.id}
          label={tg(roster.name)}
          sub={
            roster === awaited
              ? tr('Loading…')
              : `${tg(Factions[roster.factionId]?.name ?? roster.factionName)} · ${sizeOf(roster)}`
          }
          colour={listAccentOf(roster) ?? Palette.text}
          chosen={roster === awaited}
          onPress={() => onPick(roster)}
        />
      ))}
    </Labelled>
  ))
}

/** Waits for two frames: the page behind the sheet changes only once the sheet has begun to close. */
const afterSheetStartsClosing = (change: () => void) => afterNextPaint(() => afterNextPaint(change))

interface ListPickerProps extends SheetProps {
  eyebrow: string
  title: string
  lists: readonly Roster[]
  /** Edition of the battle. If the player has no list for it, the sheet offers to make one. */
  edition: EditionId
  forPatrol?: boolean
  onPick: (roster: Roster) => void
}

function ListPicker({ lists, edition, forPatrol, onPick, ...sheet }: ListPickerProps) {
  const elsewhere = listsElsewhere(lists, edition)
  const ofEdition = listsOf(lists, edition)
  const make = useCreateFirstItem(ofEdition, onPick)
  const { awaited, pick } = useListPick(sheet, (roster) => afterSheetStartsClosing(() => onPick(roster)))
  const none = forPatrol ? tr('No Combat Patrol lists yet.') : tr('No lists yet. Forge a list first.')
  return (
    <PickerSheet {...sheet}>
      <ListRows lists={lists} awaited={awaited} onPick={pick} />
      {!ofEdition.length && (
        <CreateFirstItem
          text={elsewhere ? listsInOtherEditionText(elsewhere) : none}
          title={forPatrol ? tr('New Combat Patrol List') : tr('New List')}
          onMake={() => {
            sheet.onClose()
            make({ pathname: '/roster/new', params: forPatrol ? { size: PATROL_TYPE } : {} })
          }}
        />
      )}
    </PickerSheet>
  )
}

/** Picks the player's list, which also decides the size of the game and the app's colours. */
export function MyListPicker(props: SheetProps) {
  const { setFaction } = useFactionTheme()
  const change = useChangeSetup()
  const forPatrol = useSetup((setup) => playedGameType(setup) === PATROL_TYPE)
  const battle = useSetup((setup) => setup.battle)
  const allLists = useRosters((state) => state.allRosters)
  const lists = useMemo(() => playableLists(allLists, battle), [allLists, battle])
  const shown = useEditionId()
  return (
    <ListPicker
      {...props}
      edition={battle ? rosterEdition(battle) : shown}
      lists={forPatrol ? lists.filter(isPatrol) : lists}
      eyebrow={tr('BATTLE SETUP · YOU')}
      title={tr('Your Army')}
      forPatrol={forPatrol}
      onPick={(roster) => {
        change(({ choices }) => withList(choices, roster))
        setFaction(roster.factionId, roster.colour)
      }}
    />
  )
}

/** Picks one of the user's own lists, of the same edition, for the opponent. */
export function OpponentListPicker(props: SheetProps) {
  const change = useChangeSetup()
  const shown = useEditionId()
  const edition = useSetup(({ list }) => (list ? rosterEdition(list) : shown))
  const lists = useRosters((state) => state.allRosters)
  return (
    <ListPicker
      {...props}
      edition={edition}
      lists={listsOf(lists, edition)}
      eyebrow={tr('BATTLE SETUP · OPPONENT')}
      title={tr('Their Army')}
      onPick={(roster) => {
        // The button that opened this sheet disappears now. Keep the keyboard focus near it.
        const giveBack = saveFocus()
        change(({ choices }) =>
          withOpponentArmy(choices, rosterToShared(roster, choices.opponentName.trim())),
        )
        afterNextPaint(giveBack)
      }}
    />
  )
}
