import { useRouter } from 'expo-router'
import { useCallback, useMemo, useRef } from 'react'
import { useWindowDimensions } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { keepPlace } from '@/platform/keyboardFocus'
import { whenAnswered } from '@/platform/whenAnswered'
import { useRosterSort } from '@/prefs/commonPrefs'
import { Factions, listAccentOf } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Labelled } from '@/ui/Labelled'
import { type PickerProps, PickerRow, PickerSheet } from '@/ui/PickerSheet'
import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'
import { useFocusEffect } from '@/ui/useFocusEffect'
import { useInView } from '@/ui/useInView'
import { withList, withOpponentArmy } from '@/w40k/battle/setup/choices'
import { playedGameType } from '@/w40k/battle/setup/setup'
import { onRosterEvent } from '@/w40k/lists/events'
import { groupRostersByFolder } from '@/w40k/lists/folders'
import { isPatrol, PATROL } from '@/w40k/lists/formats/patrolLists'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import { groupRostersByFaction } from '@/w40k/lists/listItems'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { useChangeSetup, useSetup } from '../SetupProvider'

const sizeOf = (roster: Roster) =>
  isPatrol(roster) ? tr(PATROL.name) : tr('{points} pts', { points: rosterPoints(roster) })

interface ListRowsProps {
  lists: readonly Roster[]
  onPick: (roster: Roster) => void
}

interface Group {
  id: string
  label: string
  rosters: Roster[]
}

/** A row has two lines. */
const ROW_HEIGHT = 60

function firstOf(groups: readonly Group[], count: number): Group[] {
  const first: Group[] = []
  for (const group of groups) {
    if (count <= 0) break
    first.push({ ...group, rosters: group.rosters.slice(0, count) })
    count -= group.rosters.length
  }
  return first
}

/** By folder and by faction, as on the page of the lists. */
function ListRows({ lists, onPick }: ListRowsProps) {
  const [sort] = useRosterSort()
  const activeFaction = useRosters((state) => state.activeRoster?.factionId)
  const groups = useMemo(() => {
    const { folders, unfiled } = groupRostersByFolder(lists, sort)
    return [
      ...folders.map(({ folder, rosters }) => ({ id: `folder ${folder}`, label: folder, rosters })),
      ...groupRostersByFaction(unfiled, activeFaction, sort).map(({ factionId, factionName, rosters }) => ({
        id: `faction ${factionId}`,
        label: tg(factionName),
        rosters,
      })),
    ]
  }, [lists, sort, activeFaction])
  const complete = useInView()
  const filling = Math.ceil(useWindowDimensions().height / ROW_HEIGHT)
  if (!lists.length) return <Text tone="muted">{tr('No lists yet. Forge a list first.')}</Text>
  return (complete ? groups : firstOf(groups, filling)).map(({ id, label, rosters }) => (
    <Labelled key={id} label={label}>
      {rosters.map((roster) => (
        <PickerRow
          key={roster.id}
          label={tg(roster.name)}
          sub={`${tg(Factions[roster.factionId]?.name ?? roster.factionName)} · ${sizeOf(roster)}`}
          colour={listAccentOf(roster) ?? Palette.text}
          onPress={() => onPick(roster)}
        />
      ))}
    </Labelled>
  ))
}

/** The list that the player brings. It sets the size of the game, and the app takes its colours. */
export function MyListPicker(props: PickerProps) {
  const { setFaction } = useFactionTheme()
  const change = useChangeSetup()
  const pick = (roster: Roster) => {
    change(({ choices }) => withList(choices, roster))
    setFaction(roster.factionId, roster.colour)
  }
  const make = useMakeList(pick)
  return (
    <PickerSheet {...props} eyebrow={tr('BATTLE SETUP · YOU')} title={tr('Your Army')}>
      <MyLists onPick={pick} onMake={make} onClose={props.onClose} />
    </PickerSheet>
  )
}

/** Leads to a new list. The one that the player makes there is picked once they are back. */
function useMakeList(pick: (roster: Roster) => void): (forPatrol: boolean) => void {
  const router = useRouter()
  const getRoster = useRosters((state) => state.getRoster)
  const latest = useRef(pick)
  latest.current = pick
  const made = useRef<string>(undefined)
  const wantsPatrol = useRef(false)
  const stopListening = useRef(() => {})
  usePageEffect(() => () => stopListening.current(), [])
  useFocusEffect(
    useCallback(() => {
      stopListening.current()
      const roster = made.current && getRoster(made.current)
      made.current = undefined
      if (roster && (isPatrol(roster) || !wantsPatrol.current)) latest.current(roster)
    }, [getRoster]),
  )
  return (forPatrol) => {
    wantsPatrol.current = forPatrol
    stopListening.current = onRosterEvent((event) => {
      if (event.type === 'created') made.current = event.roster.id
    })
    router.push({ pathname: '/roster/new', params: forPatrol ? { size: PATROL_TYPE } : {} })
  }
}

/** The page lies behind the sheet, which begins to move with its second frame. */
const onceItMoves = (change: () => void) => whenAnswered(() => whenAnswered(change))

interface MyListsProps extends Pick<PickerProps, 'onClose'> {
  onPick: (roster: Roster) => void
  onMake: (forPatrol: boolean) => void
}

function MyLists({ onPick, onMake, onClose }: MyListsProps) {
  const forPatrol = useSetup((setup) => playedGameType(setup) === 'combat-patrol')
  const rosters = useRosters((state) => state.rosters)
  const lists = forPatrol ? rosters.filter(isPatrol) : rosters
  if (!lists.length)
    return (
      <>
        <Text tone="muted">
          {forPatrol ? tr('No Combat Patrol lists yet.') : tr('No lists yet. Forge a list first.')}
        </Text>
        <AccentButton
          variant="outline"
          size="sm"
          title={forPatrol ? tr('New Combat Patrol List') : tr('New List')}
          onPress={() => {
            onClose()
            onMake(forPatrol)
          }}
        />
      </>
    )
  return (
    <ListRows
      lists={lists}
      onPick={(roster) => {
        onClose()
        onceItMoves(() => onPick(roster))
      }}
    />
  )
}

/** The opponent plays one of the user's own lists. */
export function TheirListPicker(props: PickerProps) {
  return (
    <PickerSheet {...props} eyebrow={tr('BATTLE SETUP · OPPONENT')} title={tr('Their Army')}>
      <TheirLists onClose={props.onClose} />
    </PickerSheet>
  )
}

function TheirLists({ onClose }: Pick<PickerProps, 'onClose'>) {
  const change = useChangeSetup()
  const rosters = useRosters((state) => state.rosters)
  return (
    <ListRows
      lists={rosters}
      onPick={(roster) => {
        onClose()
        onceItMoves(() => {
          // The button that opened the sheet gives way to the army.
          const giveBack = keepPlace()
          change(({ choices }) =>
            withOpponentArmy(choices, rosterToShared(roster, choices.opponentName.trim())),
          )
          whenAnswered(giveBack)
        })
      }}
    />
  )
}
