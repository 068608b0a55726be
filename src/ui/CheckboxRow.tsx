import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from './Text'
import { Tick } from './Tick'

interface CheckboxRowProps {
  on: boolean
  onToggle: () => void
  label: string
  /** Describes the checkbox to screen readers, if its label doesn't say enough. */
  accessibilityLabel?: string
  role?: 'checkbox' | 'switch'
  accent?: string
}

/** A setting in a list or form: a checkbox with its label beside it. */
export function CheckboxRow(props: CheckboxRowProps) {
  const { on, onToggle, label, accessibilityLabel = label, role = 'checkbox', accent } = props
  useThemeRepaint()
  return (
    <Pressable
      accessibilityRole={role}
      accessibilityState={{ checked: on }}
      accessibilityLabel={accessibilityLabel}
      hitSlop={HIT_SLOP}
      onPress={onToggle}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Tick on={on} colour={accent} offColour={Palette.lineStrong} />
      <Text variant="bodySm" tone="secondary" style={styles.label}>
        {label}
      </Text>
    </Pressable>
  )
}

const HIT_SLOP = { top: 13, bottom: 13, left: 6, right: 6 }

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, maxWidth: '100%' },
  pressed: { opacity: 0.7 },
  label: { flexShrink: 1 },
}))
