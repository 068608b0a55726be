import { View } from 'react-native'
import { joinWithColon, tr, trc } from '@/i18n/tr'
import { D6Picker } from '@/ui/D6Picker'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { injuryBand } from '../data/injuries'
import type { D66 } from '../lists/records'

/** The number that the roll shows; undefined until both dice are entered. */
export const d66Of = ({ tens, units }: D66): number | undefined =>
  tens === undefined || units === undefined ? undefined : tens * 10 + units

interface D66PickerProps {
  value: D66
  onChange: (dice: D66) => void
  /** Name of the fighter who rolls, for screen readers. */
  who?: string
}

/** Lets the player enter a roll for a lasting injury, and shows the result. */
export function D66Picker({ value, onChange, who }: D66PickerProps) {
  const spoken = (dice: string) => (who ? joinWithColon(who, dice) : dice)
  const d66 = d66Of(value)
  const band = d66 === undefined ? undefined : injuryBand(d66)
  return (
    <View style={rowStyles.column}>
      <Labelled tone="muted" label={tr('Tens')}>
        <D6Picker
          label={spoken(tr('Tens'))}
          value={value.tens}
          onChange={(tens) => onChange({ ...value, tens })}
        />
      </Labelled>
      <Labelled tone="muted" label={trc('dice', 'Units')}>
        <D6Picker
          label={spoken(trc('dice', 'Units'))}
          value={value.units}
          onChange={(units) => onChange({ ...value, units })}
        />
      </Labelled>
      {band && (
        <View accessibilityLiveRegion="polite">
          <Text variant="subheading">{`${d66} · ${tr(band.name)}`}</Text>
          <Text variant="bodySm" tone="secondary">
            {tr(band.text)}
          </Text>
          {band.byHand && <Text variant="bodySm">{tr(band.byHand)}</Text>}
        </View>
      )}
    </View>
  )
}
