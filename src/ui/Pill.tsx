import { Radius, themedSheet } from '@/theme/tokens'
import { Chip } from './Chip'

interface PillProps {
  label: string
  on: boolean
  onPress: () => void
  disabled?: boolean
  /** A muted second line. */
  sub?: string
}

/** One of the rounded chips in a sheet. */
export const Pill = (props: PillProps) => (
  <Chip small lines={1} variant="bodySm" {...props} style={styles.pill} />
)

const styles = themedSheet(() => ({ pill: { borderRadius: Radius.xl, paddingVertical: 6 } }))
