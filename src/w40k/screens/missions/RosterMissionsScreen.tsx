/*
 * Chooses the mission page for the list named in the route. A list that `rosterPatrol` recognises
 * gets the single mission of its box, and any other gets the full matrix.
 */
import { useLocalSearchParams } from 'expo-router'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { PATROL_SETUP_LINES } from '@/w40k/battle/rules/formats/patrolBattle'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import type { CombatPatrol } from '@/w40k/lists/formats/patrols'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { MissionScoring } from './MissionScoring'
import { PrimaryMissionMatrix } from './PrimaryMissionMatrix'

export function RosterMissionsScreen() {
  const { id } = useLocalSearchParams<{ id?: string }>()
  // Without an `id` there is no roster, and the matrix then appears as a general reference.
  const roster = useRosters((state) => (id ? state.getRoster(id) : undefined))
  // Falsy both without a roster and for a roster that isn't a Combat Patrol. Both cases lead to
  // the matrix.
  const box = roster && rosterPatrol(roster)
  // A `box` can only come from a roster, so `roster.name` can be read here without a check.
  return box ? <BoxMission list={roster.name} box={box} /> : <PrimaryMissionMatrix roster={roster} />
}

/** A Combat Patrol plays the mission of its box, whatever the opponent has. */
function BoxMission({ list, box: { mission } }: { list: string; box: CombatPatrol }) {
  const { accent } = useFactionTheme().faction
  return (
    <Screen>
      <ScreenHeader overline={tg(list)} title={tr('Primary Mission')} />
      <Panel accent title={tg(mission.name)}>
        <MissionScoring info={mission.info} tint={accent} />
      </Panel>
      <Text variant="caption" tone="muted">
        {`${tr(PATROL_SETUP_LINES.ownMission)} ${tr(PATROL_SETUP_LINES.noSecondaries)}`}
      </Text>
    </Screen>
  )
}
