import { singleTap } from '@/platform/doubleTap'
import { Radius, themedSheet } from '@/theme/tokens'
import { Chip, type ChipProps } from './Chip'

type PillProps = Omit<ChipProps, 'small' | 'variant' | 'style'>

/** One of the rounded chips in a sheet. Pressed again, it mostly gives up what it has chosen: a double tap only chooses it. */
export const Pill = ({ onPress, ...props }: PillProps) => (
  <Chip small lines={1} variant="bodySm" {...props} onPress={singleTap(onPress)} style={styles.pill} />
)

const styles = themedSheet(() => ({ pill: { borderRadius: Radius.xl, paddingVertical: 6 } }))
