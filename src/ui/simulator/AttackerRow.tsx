import type { ReactNode } from 'react'
import { View } from 'react-native'
import { MAX_ATTACKERS } from '@/basics/attackerSlots'
import { joinWithColon, tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '../AccentButton'
import { Icon, type IconName } from '../Icon'
import { ProportionBar } from '../ProportionBar'
import { Text } from '../Text'

interface AttackerRowProps {
  /** From 1; absent for the row that stands for all attackers together. */
  number?: number
  label: string
  accent: string
  selected: boolean
  /** The attacker has nothing to attack with, or no target. */
  muted?: boolean
  figure?: string
  /** How much of the bar below the row's texts is filled, from 0 to 1. Without it, there is no bar. */
  share?: number
  onPress: () => void
  /** Small buttons at the end of the row. */
  children?: ReactNode
}

/** One of several attackers against the same target. */
export function AttackerRow(props: AttackerRowProps) {
  const { number, label, accent, selected, muted = false, figure, share, onPress, children } = props
  useThemeRepaint()
  const name = number === undefined ? label : joinWithColon(tr('Attacker {n}', { n: number }), label)
  return (
    <View
      style={[
        styles.row,
        selected && { borderColor: hexToRgba(accent, 0.6), backgroundColor: hexToRgba(accent, 0.1) },
      ]}
    >
      <Pressable
        accessibilityRole="radio"
        accessibilityState={{ checked: selected }}
        accessibilityLabel={figure ? `${name}, ${figure}` : name}
        onPress={onPress}
        style={({ pressed }) => [styles.press, pressed && styles.pressed]}
      >
        <View style={styles.line}>
          <View style={[styles.tick, { backgroundColor: accent }]} />
          {number !== undefined && (
            <Text variant="label" tone="muted">
              {number}
            </Text>
          )}
          <Text variant="bodySm" tone={muted ? 'muted' : 'primary'} numberOfLines={2} style={styles.label}>
            {label}
          </Text>
          <Text variant="mono" tone={muted ? 'muted' : 'primary'}>
            {figure ?? ''}
          </Text>
        </View>
        {share !== undefined && <ProportionBar share={share} colour={accent} />}
      </Pressable>
      {children}
    </View>
  )
}

interface AttackerRowButtonProps {
  icon: IconName
  upsideDown?: boolean
  label: string
  onPress: () => void
}

export function AttackerRowButton({ icon, upsideDown, label, onPress }: AttackerRowButtonProps) {
  useThemeRepaint()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={4}
      // Ignore a second tap: after the first one, the next attacker may be in this place.
      onPress={singleTap(onPress)}
      style={({ pressed }) => [styles.button, upsideDown && styles.upsideDown, pressed && styles.pressed]}
    >
      <Icon name={icon} size={13} color={Palette.textSecondary} />
    </Pressable>
  )
}

/** The button that adds an attacker, below the one that is being edited. */
export function AddAttackerButton({ count, onPress }: { count: number; onPress: () => void }) {
  const { accentBright } = useFactionTheme().faction
  const full = count >= MAX_ATTACKERS
  return (
    <View style={styles.add}>
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Add Attacker')}
        left={<Icon name="plus" size={14} color={accentBright} />}
        disabled={full}
        onPress={onPress}
      />
      {full && (
        <Text variant="caption" tone="muted" style={styles.full}>
          {tr('Up to {n} attackers.', { n: MAX_ATTACKERS })}
        </Text>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.one,
    paddingHorizontal: Spacing.one,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: 'transparent',
  },
  press: { flex: 1, minWidth: 0, justifyContent: 'center', gap: Spacing.one, minHeight: 44 },
  pressed: { opacity: 0.7 },
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  tick: { width: 3, height: 14, borderRadius: 2 },
  label: { flex: 1, minWidth: 0 },
  button: { width: 34, minHeight: 36, alignItems: 'center', justifyContent: 'center' },
  upsideDown: { transform: [{ rotate: '180deg' }] },
  add: { gap: Spacing.one },
  full: { textAlign: 'center' },
}))
