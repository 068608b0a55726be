import { Radius, themedSheet } from '@/theme/tokens'
import { Chip, type ChipProps } from './Chip'

type PillProps = Omit<ChipProps, 'small' | 'variant' | 'style'>

/** One of the rounded chips in a sheet. */
export const Pill = (props: PillProps) => (
  <Chip small lines={1} variant="bodySm" {...props} style={styles.pill} />
)

const styles = themedSheet(() => ({ pill: { borderRadius: Radius.xl, paddingVertical: 6 } }))
