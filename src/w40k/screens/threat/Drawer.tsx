/*
 * Shows a labelled header that opens and closes the content below it. The open state lives either
 * here or in the parent, depending on whether the open prop is given. The content is passed as a
 * function, so a closed drawer doesn't even build its elements.
 */
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'

interface DrawerProps {
  label: string
  /** If given, the parent keeps the state. */
  open?: boolean
  /**
   * Needed along with open: without it, a tap changes only the drawer's own state, which a given
   * open overrides.
   */
  onToggle?: () => void
  /** Called only while the drawer is open. */
  children: () => ReactNode
}

/** A collapsible part that most players leave closed. */
export function Drawer({ label, open: ownersState, onToggle, children }: DrawerProps) {
  const { accent } = useFactionTheme().faction
  const [ownState, setOwnState] = useState(false)
  // A parent's false counts as given, since ?? falls through only on null or undefined. An
  // uncontrolled drawer starts closed.
  const open = ownersState ?? ownState
  return (
    <View style={styles.drawer}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded: open }}
        onPress={onToggle ?? (() => setOwnState(!open))}
        style={({ pressed }) => [styles.head, pressed && styles.pressed]}
      >
        <Icon name={open ? 'chevron-down' : 'chevron-right'} size={16} color={accent} />
        <Text variant="label" tone="secondary">
          {label}
        </Text>
      </Pressable>
      {open && children()}
    </View>
  )
}

const styles = themedSheet(() => ({
  drawer: { gap: Spacing.one },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one + 2, minHeight: 36 },
  pressed: { opacity: 0.7 },
}))
