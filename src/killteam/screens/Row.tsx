import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { openLink } from '@/platform/openLink'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { KT_FREE_RULES_URL } from '../data/teams'

interface RowProps {
  title: string
  lines?: number
  caption: string
  onPress: () => void
  /** A bar at its left, for what is the player's own. */
  accent?: boolean
  /** Between the texts and the arrow. */
  children?: ReactNode
}

/** A row of a list that opens a page. */
export function Row({ title, lines = 1, caption, onPress, accent, children }: RowProps) {
  const { faction } = useFactionTheme()
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        accent && { borderLeftWidth: 3, borderLeftColor: faction.accent },
        pressed && styles.pressed,
      ]}
    >
      <View style={styles.texts}>
        <Text variant="subheading" numberOfLines={lines}>
          {title}
        </Text>
        <Text variant="caption" tone="muted">
          {caption}
        </Text>
      </View>
      {children}
      <Icon name="chevron-right" size={16} color={Palette.textMuted} />
    </Pressable>
  )
}

/** Leads to the publisher's own rules, outside the app. */
export function FreeRulesLink() {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="link"
      onPress={() => void openLink(KT_FREE_RULES_URL)}
      style={({ pressed }) => [
        styles.row,
        { borderColor: hexToRgba(accent, 0.4) },
        pressed && styles.pressed,
      ]}
    >
      <Icon name="patch-notes" size={20} color={accent} />
      <View style={styles.texts}>
        <Text variant="subheading">{tr('Team Rules')}</Text>
        <Text variant="caption" tone="muted">
          {tr('Every rule, ploy and piece of equipment is GW’s, free on Warhammer Community.')}
        </Text>
      </View>
      <Icon name="chevron-right" size={16} color={Palette.textMuted} />
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.twoAndHalf,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  pressed: { backgroundColor: Palette.surfaceHigh },
  texts: { flex: 1, minWidth: 0 },
}))
