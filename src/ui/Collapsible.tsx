import { type ReactNode, useCallback, useState } from 'react'
import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { isFoldOpen, type ToggledGroups, toggleFold } from './folds'
import { Icon } from './Icon'
import { Text } from './Text'

interface CollapsibleGroupProps {
  label: string
  count: number
  open: boolean
  onToggle: () => void
  tint?: string
  /** What screen readers call the items; "units" when absent. */
  noun?: string
  children?: ReactNode
}

export function CollapsibleGroup({
  label,
  count,
  open,
  onToggle,
  tint,
  noun,
  children,
}: CollapsibleGroupProps) {
  const { faction } = useFactionTheme()
  const items = noun ?? trn(count, 'unit', 'units')
  return (
    <View style={styles.group}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={`${label}, ${count} ${items}, ${open ? tr('expanded') : tr('collapsed')}`}
        accessibilityState={{ expanded: open }}
        hitSlop={6}
        onPress={onToggle}
        style={styles.heading}
      >
        <View style={[styles.tick, { backgroundColor: accentOnPage(tint ?? faction.accent) }]} />
        <Text variant="label" tone="secondary" style={styles.label}>
          {`${label} · ${count}`}
        </Text>
        <Icon name={open ? 'chevron-down' : 'chevron-right'} size={14} color={Palette.textMuted} />
      </Pressable>
      {open && children}
    </View>
  )
}

/** Remembers for one screen which groups were opened or closed against their default. */
export function useCollapsedGroups() {
  const [folds, setFolds] = useState<ToggledGroups>(() => new Map())
  const isOpen = useCallback(
    (key: string, openByDefault = true) => isFoldOpen(folds, key, openByDefault),
    [folds],
  )
  const toggle = useCallback(
    (key: string, openByDefault = true) => setFolds((now) => toggleFold(now, key, openByDefault)),
    [],
  )
  return { isOpen, toggle }
}

const styles = themedSheet(() => ({
  group: { gap: Spacing.two },
  heading: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, paddingVertical: Spacing.two },
  tick: { width: 3, height: 12, borderRadius: 2 },
  label: { flex: 1 },
}))
