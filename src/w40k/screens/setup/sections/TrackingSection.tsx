/*
 * Offers the choice between automatic and manual tracking, which stays open during a battle. The
 * value shown comes from the setup, while a change may have to reach two places: the setup and the
 * battle engine.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { TRACKING_LABEL, type TrackingMode } from '@/prefs/trackingMode'
import { Panel } from '@/ui/Panel'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { trackingModeOf } from '@/w40k/battle/setup/setup'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'
import { sectionStyle } from './sectionStyle'

const MODES: readonly TrackingMode[] = ['automatic', 'manual']

export function TrackingSection() {
  const change = useChangeSetup()
  const { accent } = useSideColours().me
  const setTracking = useBattleEngine((engine) => engine.setTracking)
  const tracking = useSetup(trackingModeOf)
  const isRunning = useSetup(({ battle }) => battle !== null)
  // The setup is updated in either case, since the switch reads its value from there. The engine
  // is told only if a battle exists; without that second call, the switch would move but this
  // handler would pass nothing on to the running battle.
  const choose = (mode: TrackingMode) => {
    change({ tracking: mode })
    if (isRunning) setTracking(mode)
  }
  return (
    <Panel title={tr('Tracking')}>
      <View style={sectionStyle}>
        <Segments
          options={MODES.map((value) => ({ value, label: tr(TRACKING_LABEL[value]) }))}
          value={tracking}
          accent={accent}
          onChange={choose}
        />
        {isRunning && (
          <Text variant="caption" tone="muted">
            {tr('Switching applies to this device at once; the scores stay as they are.')}
          </Text>
        )}
      </View>
    </Panel>
  )
}
