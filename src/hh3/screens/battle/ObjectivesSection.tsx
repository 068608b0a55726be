/*
 * Draws the panel of objective markers, with a switch for each side to say who holds a marker. The
 * first function narrows the round view to the four values that the second one draws from, so
 * anything more the panel needs has to be picked there first. A press goes through `give` to the
 * battle store, and the changed `control` comes back as part of the session's mission.
 */
import { View } from 'react-native'
import { memoizedSection } from '@/battle/memoizedSection'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { missionOf } from '../../battle/missions'
import type { HH3Side } from '../../battle/records'
import { setMarkerControl } from '../../battle/session'
import { hh3Battle } from '../../battle/useHH3Battle'
import { Caption, SwitchForEachSide } from './parts'
import type { RoundView } from './view'

/** Shows who holds which marker. */
export const ObjectivesSection = memoizedSection(
  ({ data, session, forces, themes }: RoundView) => ({
    data,
    mission: session.mission,
    forces,
    themes,
  }),
  function Objectives({ view, hold }) {
    const { data, forces, themes } = view
    const [folded, toggle] = usePanelCollapsed('hh3Objectives')
    // Markers are numbered by their place in the list (index 0 shows as 1), but `control` is
    // looked up by marker id. An entry that equals neither side leaves both switches off.
    const { markers, control } = view.mission
    const mission = tg(missionOf(data, view.mission)?.name ?? '')
    // Pressing the side that already holds the marker releases it. If side 1 holds it, a press for
    // 1 stores null, and a press for 0 moves it straight to side 0. The test is `===` because side
    // 0 is falsy.
    const give = (id: string, side: HH3Side) =>
      hh3Battle.change(setMarkerControl(id, control[id] === side ? null : side))
    return (
      <Panel
        title={tr('Objectives')}
        hold={hold}
        collapsible
        collapsed={folded}
        onCollapsedChange={toggle}
        collapsedSummary={<Caption>{mission}</Caption>}
      >
        <View style={rowStyles.roomy}>
          <Caption>{mission}</Caption>
          <Caption>
            {markers.length
              ? tr('Control needs a clean unit within 3"; ties go to Tactical Strength.')
              : tr('Every objective is spent and removed from play.')}
          </Caption>
          {markers.map(({ id, value }, at) => (
            <View key={id} style={styles.marker}>
              <Text>{tr('Marker {v} · value {value}', { v: at + 1, value })}</Text>
              <SwitchForEachSide
                forces={forces}
                themes={themes}
                isOn={(side) => control[id] === side}
                tells={(name) => tr('{name} holds marker {v}', { name, v: at + 1 })}
                onPress={(side) => give(id, side)}
              />
            </View>
          ))}
        </View>
      </Panel>
    )
  },
)

const styles = themedSheet(() => ({ marker: { gap: Spacing.one } }))
