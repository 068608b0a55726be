import { useRouter } from 'expo-router'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useRosterSort } from '@/prefs/commonPrefs'
import { Factions, listAccentOf } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import { withList, withOpponentArmy } from '@/w40k/battle/setup/choices'
import { playedGameType } from '@/w40k/battle/setup/setup'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import { sortRosters } from '@/w40k/lists/listSort'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { type PickerProps, PickerRow, PickerSheet } from './PickerSheet'

interface ListRowsProps {
  lists: readonly Roster[]
  onPick: (roster: Roster) => void
}

function ListRows({ lists, onPick }: ListRowsProps) {
  if (!lists.length) return <Text tone="muted">{tr('No lists yet. Forge a list first.')}</Text>
  return lists.map((roster) => (
    <PickerRow
      key={roster.id}
      label={tg(roster.name)}
      sub={tg(Factions[roster.factionId]?.name ?? roster.factionName)}
      colour={listAccentOf(roster) ?? Palette.text}
      onPress={() => onPick(roster)}
    />
  ))
}

/** The list that the player brings. It sets the size of the game, and the app takes its colours. */
export function MyListPicker(props: PickerProps) {
  return (
    <PickerSheet {...props} eyebrow={tr('BATTLE SETUP · YOU')} title={tr('Your Army')}>
      <MyLists onClose={props.onClose} />
    </PickerSheet>
  )
}

function MyLists({ onClose }: Pick<PickerProps, 'onClose'>) {
  const router = useRouter()
  const { setFaction } = useFactionTheme()
  const change = useChangeSetup()
  const forPatrol = useSetup((setup) => playedGameType(setup) === 'combat-patrol')
  const rosters = useRosters((state) => state.rosters)
  const lists = forPatrol ? rosters.filter(isPatrol) : rosters
  if (forPatrol && !lists.length)
    return (
      <>
        <Text tone="muted">{tr('No Combat Patrol lists yet.')}</Text>
        <AccentButton
          variant="outline"
          size="sm"
          title={tr('New Combat Patrol List')}
          onPress={() => {
            onClose()
            router.push({ pathname: '/roster/new', params: { size: PATROL_TYPE } })
          }}
        />
      </>
    )
  return (
    <ListRows
      lists={lists}
      onPick={(roster) => {
        change(({ choices }) => withList(choices, roster))
        setFaction(roster.factionId, roster.colour)
        onClose()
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
  const [sort] = useRosterSort()
  const rosters = useRosters((state) => state.rosters)
  return (
    <ListRows
      lists={sortRosters(rosters, sort, rosterPoints)}
      onPick={(roster) => {
        change(({ choices }) =>
          withOpponentArmy(choices, rosterToShared(roster, choices.opponentName.trim())),
        )
        onClose()
      }}
    />
  )
}
