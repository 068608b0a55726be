import { memo, type ReactNode } from 'react'
import { View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme, useTextScale } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { useLayout } from '@/ui/windowLayout'
import type { SearchHitTexts } from './searchHitTexts'
import { searchRowStyle } from './searchRowStyle'
import type { SearchHitRowData } from './searchRows'

export type FoundUnit = NonNullable<SearchHitTexts['opens']>

interface HitRowProps {
  row: SearchHitRowData
  open: boolean
  onToggle: (id: string) => void
  wayOf: (unit: FoundUnit) => PressHandlers
}

/** A search result. A unit opens its datasheet, everything else unfolds its rules. */
export const SearchHitRow = memo(function HitRow({ row, open, onToggle, wayOf }: HitRowProps) {
  const { faction } = useFactionTheme()
  const textScale = useTextScale()
  const { title, caption, chips, opens, body } = row.texts()
  return (
    <View style={[searchRowStyle(row), styles.row]}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={opens ? undefined : { expanded: open }}
        {...(opens ? wayOf(opens) : { onPress: () => onToggle(row.key) })}
        style={styles.head}
      >
        <View style={styles.texts}>
          <Text variant="subheading" tone="accent" numberOfLines={2}>
            {title}
          </Text>
          {caption ? (
            // Leaves room for the detachment, which comes last and distinguishes rows with the same name.
            <Text variant="caption" tone="muted" numberOfLines={textScale === 'default' ? 2 : 3}>
              {caption}
            </Text>
          ) : null}
        </View>
        {chips && <Chips>{chips}</Chips>}
        <Icon name={open ? 'chevron-down' : 'chevron-right'} size={16} color={faction.accent} />
      </Pressable>
      {open && body && <View style={styles.body}>{body()}</View>}
    </View>
  )
})

/** Stacked on a phone, so that the names have enough room. */
function Chips({ children }: { children: ReactNode }) {
  const { isWide } = useLayout()
  return <View style={[styles.chips, isWide && styles.abreast]}>{children}</View>
}

const styles = themedSheet(() => ({
  row: { paddingHorizontal: Spacing.twoAndHalf },
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 48,
    paddingVertical: Spacing.two,
  },
  texts: { flex: 1, minWidth: 0 },
  chips: { flexShrink: 1, maxWidth: '43%', gap: Spacing.one },
  abreast: { flexDirection: 'row' },
  body: { gap: Spacing.two, paddingBottom: Spacing.three },
}))
