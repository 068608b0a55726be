/*
 * Stacks a small label above its children with an even gap between them, and `danger` switches the
 * label from the secondary tone to the danger tone.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

interface LabelledProps {
  label: string
  danger?: boolean
  children: ReactNode
}

/** One part of an open unit under its name. */
export function Labelled({ label, danger, children }: LabelledProps) {
  return (
    <View style={styles.part}>
      <Text variant="label" tone={danger ? 'danger' : 'secondary'}>
        {label}
      </Text>
      {children}
    </View>
  )
}

const styles = themedSheet(() => ({ part: { gap: Spacing.two } }))
