/*
 * Shows a count such as 3/5 with a minus button before it and a plus button after it. It keeps no
 * count of its own: the buttons call `onLose` and `onRestore`, and the figures change when the
 * caller passes a new `left`. A callback that is left out takes its button with it, so without
 * both the row only displays.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

interface ModelCountProps {
  /** Models still on the table, of those the unit started with. */
  left: number
  /**
   * The upper limit: the plus button is disabled once `left` reaches it, as the minus button is at
   * 0.
   */
  total: number
  /**
   * Without this and `head` the space is still laid out, and keeps the count at the right edge.
   */
  label?: string
  /** Stands in the label's place. */
  head?: ReactNode
  /** What one of them is called, for the spoken labels. */
  name?: string
  onLose?: () => void
  onRestore?: () => void
}

/** How many models of a unit still stand; each step takes one off the table or brings it back. */
export function ModelCount({ left, total, label, head, name, onLose, onRestore }: ModelCountProps) {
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
        <Step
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
        <Step
          sign="+"
          label={tr('Bring back one {name}', { name: model })}
          disabled={left >= total}
          onPress={onRestore}
        />
      )}
    </View>
  )
}

interface StepProps {
  sign: string
  label: string
  disabled: boolean
  onPress: () => void
}

/**
 * `disabled` stops the press, and `accessibilityState` tells a screen reader about it. The box is
 * 28 wide and `hitSlop` adds 8 on each side, which makes 44 to touch.
 */
function Step({ sign, label, disabled, onPress }: StepProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      hitSlop={8}
      onPress={onPress}
      style={[
        styles.step,
        { borderColor: disabled ? Palette.lineStrong : hexToRgba(accent, 0.6) },
        disabled && styles.disabled,
      ]}
    >
      <Text variant="heading" color={accent}>
        {sign}
      </Text>
    </Pressable>
  )
}

/**
 * The minimum width of `count` keeps the minus button from moving when the figures get shorter, as
 * from 10/10 to 9/10.
 */
const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  apart: { marginTop: Spacing.two },
  head: { flex: 1 },
  count: { minWidth: 44, textAlign: 'center' },
  step: {
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
  disabled: { opacity: 0.4 },
}))
