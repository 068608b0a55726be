import { type ReactNode, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { STRAT_TURN } from '@/datasheets/turns'
import { tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { Stratagem } from '@/w40k/data/records'
import { stratagemPhaseTag } from '@/w40k/data/stratagemList'

interface StratagemFrameProps {
  strat: Stratagem
  /** Set for the first stratagem of a section, which has no line above it. */
  first: boolean
  cost: string
  /** Shown beside the tags for turn and phase. */
  tags?: ReactNode
  /** Shown below the head, whether the stratagem is open or not. */
  control?: ReactNode
  /** Set if the parent list controls which stratagem is open. */
  fold?: { open: boolean; toggle: () => void }
  /** Renders the text once the stratagem is opened. */
  text: (strat: Stratagem) => ReactNode
}

/** One stratagem with its timing and cost. A tap expands its full text. */
export function StratagemFrame({ strat, first, cost, tags, control, fold, text }: StratagemFrameProps) {
  const { accent } = useFactionTheme().faction
  const [opened, setOpened] = useState(false)
  const { open, toggle } = fold ?? { open: opened, toggle: () => setOpened(!opened) }
  const turn = strat.turn && STRAT_TURN[strat.turn]
  const phase = stratagemPhaseTag(strat)
  return (
    <View style={[styles.card, !first && styles.next]}>
      <View style={[styles.bar, { backgroundColor: turn?.bar ?? Palette.lineStrong }]} />
      <View style={styles.content}>
        <Pressable
          accessibilityRole="button"
          accessibilityState={{ expanded: open }}
          onPress={toggle}
          style={styles.head}
        >
          <View style={styles.names}>
            <Text variant="subheading" tone="accent" numberOfLines={2}>
              {tgRule(strat.name)}
            </Text>
            <View style={styles.tags}>
              {turn && <Tag label={tr(turn.label)} color={accentOnPage(turn.tag)} />}
              {phase && <Tag label={phase} />}
              {tags}
            </View>
          </View>
          <View style={[styles.cost, { borderColor: hexToRgba(accent, 0.5) }]}>
            <Text variant="stat" tone="accent">
              {cost}
            </Text>
          </View>
          <Icon name={open ? 'chevron-down' : 'chevron-right'} size={16} color={accent} />
        </Pressable>
        {control}
        {open && <View style={styles.body}>{text(strat)}</View>}
      </View>
    </View>
  )
}

const styles = themedSheet(() => ({
  card: { flexDirection: 'row', gap: Spacing.two + 2, paddingVertical: Spacing.two },
  next: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: Palette.lineStrong },
  bar: { width: 3, borderRadius: 2 },
  content: { flex: 1, minWidth: 0, gap: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: 44 },
  names: { flex: 1, minWidth: 0, gap: Spacing.one },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
  cost: {
    paddingHorizontal: Spacing.two,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: Radius.sm,
  },
  body: { gap: Spacing.two, paddingBottom: Spacing.one },
}))
