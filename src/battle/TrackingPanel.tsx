/*
 * Lets the player choose between the tracking modes and shows the caption of the chosen one; the
 * choice itself is held by the caller.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { TRACKING_LABEL, type TrackingMode } from '@/prefs/trackingMode'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'

/**
 * The options in the order they are offered. The type doesn't demand completeness, so a new mode
 * must be added here by hand.
 */
const MODES: readonly TrackingMode[] = ['automatic', 'manual']

interface TrackingPanelProps {
  /**
   * Selects both the highlighted option and the caption below it.
   */
  tracking: TrackingMode
  /** Explains what each way of tracking does. */
  captions: Record<TrackingMode, string>
  onChange: (tracking: TrackingMode) => void
}

/** Asks before a battle how the player wants to track it. */
export const TrackingPanel = ({ tracking, captions, onChange }: TrackingPanelProps) => (
  <Panel accent title={tr('Tracking')}>
    <View style={rowStyles.column}>
      <Segments
        options={MODES.map((value) => ({ value, label: tr(TRACKING_LABEL[value]) }))}
        value={tracking}
        onChange={onChange}
      />
      <Text variant="caption" tone="muted">
        {captions[tracking]}
      </Text>
    </View>
  </Panel>
)
