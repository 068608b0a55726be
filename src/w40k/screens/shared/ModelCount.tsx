import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { StepButton } from '@/ui/StepButton'
import { Text } from '@/ui/Text'

interface ModelCountProps {
  /** Models still on the table, of those the unit started with. */
  left: number
  total: number
  label?: string
  /** Replaces the label. */
  head?: ReactNode
  /** Name of a single model, for the accessibility labels. */
  name?: string
  onLose?: () => void
  onRestore?: () => void
}

/** The number of a unit's models that are left, with buttons to remove one or bring it back. */
export function ModelCount({ left, total, label, head, name, onLose, onRestore }: ModelCountProps) {
  useThemeRepaint()
  const model = name ?? tr('model')
  return (
    <View style={[styles.row, !head && styles.apart]}>
      <View style={styles.head}>
        {head ??
          (label !== undefined && (
            <Text variant="caption" tone="muted">
              {label}
            </Text>
          ))}
      </View>
      {onLose && (
        <StepButton
          size={28}
          sign="−"
          label={tr('One {name} destroyed', { name: model })}
          disabled={left <= 0}
          onPress={onLose}
        />
      )}
      <Text variant="label" tone={left ? 'accent' : 'muted'} style={styles.count}>
        {`${left}/${total}`}
      </Text>
      {onRestore && (
        <StepButton
          size={28}
          sign="+"
          label={tr('Bring back one {name}', { name: model })}
          disabled={left >= total}
          onPress={onRestore}
        />
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  apart: { marginTop: Spacing.two },
  head: { flex: 1 },
  count: { minWidth: 44, textAlign: 'center' },
}))
