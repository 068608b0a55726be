/*
 * Lists the missions as a single choice, with a button below for rolling one instead. Both the
 * choice and the roll are left to the caller, which passes the result back as `chosen`.
 */
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import type { HH3Mission } from '../../../data/records'
import { PickRow } from '../../PickRow'

interface MissionPanelProps {
  missions: readonly HH3Mission[]
  /**
   * While this is undefined, no mission is marked.
   */
  chosen: string | undefined
  onChoose: (id: string) => void
  onRoll: () => void
}

/**
 * Objectives of count 2, value 3 and count 1, value 5 read "2 at value 3, 1 at value 5" in
 * English. A mission without objectives gives an empty string.
 */
const objectivesOf = ({ objectives }: HH3Mission): string =>
  objectives.map(({ count, value }) => tr('{count} at value {value}', { count, value })).join(', ')

export const MissionPanel = ({ missions, chosen, onChoose, onRoll }: MissionPanelProps) => (
  <Panel title={tr('Mission')}>
    <View style={rowStyles.column}>
      {missions.map((mission) => (
        <PickRow
          key={mission.id}
          single
          label={tg(mission.name)}
          caption={tr('Die {die} · {join}', { die: mission.die ?? '-', join: objectivesOf(mission) })}
          chosen={mission.id === chosen}
          onPress={() => onChoose(mission.id)}
        />
      ))}
      <AccentButton fullWidth variant="outline" title={tr('Roll The Mission Die')} onPress={onRoll} />
    </View>
  </Panel>
)
