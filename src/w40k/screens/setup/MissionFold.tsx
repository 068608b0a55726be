/*
 * Shows a primary mission as a heading that folds its scoring rules in and out. The mission name
 * is looked up in the rules data, and what is found there fills the body. A name without such data
 * becomes a plain row that can't be opened.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { DataRow } from '@/ui/DataRow'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { primaryInfo } from '@/w40k/battle/rules/cards/primaryMissions'
import { PrimaryBlocks } from '../missions/PrimaryBlocks'

interface MissionFoldProps {
  label: string
  /** Name of the mission; empty if it isn't settled yet. */
  mission: string
  tint: string
  openAtFirst?: boolean
}

/** A primary mission that expands to show how it scores. */
export function MissionFold({ label, mission, tint, openAtFirst = false }: MissionFoldProps) {
  useThemeRepaint()
  // `openAtFirst` counts on the first render only. After that the player's taps decide, even if
  // the prop changes.
  const [open, setOpen] = useState(openAtFirst)
  const info = primaryInfo(mission)
  // An empty name is passed on as it is and not translated, so the row has no mission to show yet.
  if (!info) return <DataRow label={label} value={mission && tg(mission)} />
  return (
    <View style={styles.mission}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded: open }}
        onPress={() => setOpen(!open)}
        style={({ pressed }) => [styles.head, pressed && styles.pressed]}
      >
        <View style={styles.texts}>
          <Text variant="label" tone="muted">
            {label}
          </Text>
          <Text variant="subheading" color={tint} numberOfLines={2}>
            {tg(mission)}
          </Text>
        </View>
        <Icon name={open ? 'chevron-down' : 'chevron-right'} size={16} color={tint} />
      </Pressable>
      {open && (
        <View style={[styles.body, { borderColor: hexToRgba(tint, 0.45) }]}>
          <PrimaryBlocks info={info} tint={tint} />
        </View>
      )}
    </View>
  )
}

/**
 * `minWidth: 0` lets the text column shrink beside the chevron, so a long name wraps within its
 * two lines and doesn't push the icon out. `minHeight` keeps the heading tall enough to tap,
 * however short its text is.
 */
const styles = themedSheet(() => ({
  mission: { gap: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: 44 },
  pressed: { opacity: 0.7 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  body: { paddingLeft: Spacing.three, borderLeftWidth: 2 },
}))
