import { View } from 'react-native'
import { steadySection } from '@/battle/steadySection'
import { useTrackerFold } from '@/battle/trackerFold'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { hh3ThemeForMode } from '@/theme/hh3Banners'
import { Chip } from '@/ui/Chip'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { missionOf } from '../../battle/missions'
import type { HH3Side } from '../../battle/records'
import { setMarkerControl } from '../../battle/session'
import { hh3Battle } from '../../battle/useHH3Battle'
import { Caption } from './parts'
import type { RoundView } from './view'

const SIDES = [0, 1] as const

/** Who holds which marker. */
export const ObjectivesSection = steadySection(
  ({ data, session, forces, acting }: RoundView) => ({
    data,
    mission: session.mission,
    isLinked: session.linkCode !== undefined,
    forces,
    acting,
  }),
  function Objectives({ view, hold }) {
    const { data, isLinked, forces, acting } = view
    const [folded, toggle] = useTrackerFold('hh3Objectives')
    const { markers, control } = view.mission
    const mission = tg(missionOf(data, view.mission)?.name ?? '')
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
            <View key={id} style={rowStyles.row}>
              <Text style={rowStyles.name}>{tr('Marker {v} · value {value}', { v: at + 1, value })}</Text>
              {SIDES.map((side) => (
                <Chip
                  key={side}
                  small
                  role="switch"
                  // On the reactive player's own phone, the foe would be the other one.
                  label={side === acting ? tr('Acting') : isLinked ? tr('Reactive') : tr('Foe')}
                  accessibilityLabel={tr('{name} holds marker {v}', {
                    name: tg(forces[side].name),
                    v: at + 1,
                  })}
                  on={control[id] === side}
                  accent={hh3ThemeForMode(forces[side].legion).accent}
                  onPress={() => give(id, side)}
                />
              ))}
            </View>
          ))}
        </View>
      </Panel>
    )
  },
)
