/*
 * Provides a foldable section and the stratagem card that can be placed in it. The section keeps
 * its own fold state and swaps its content for the summary. The card leaves layout and unfolding
 * to `StratagemFrame` and hands it the cost, a category tag and `stratagemText` as a function,
 * which the frame calls only while the card is open.
 */
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { Stratagem } from '@/w40k/data/records'
import { StratagemFrame } from './StratagemFrame'

interface StratSectionProps {
  title: string
  /** Leaves a gap above the section. */
  gap?: boolean
  /**
   * Read only when the section mounts; changing it later neither folds nor unfolds the section.
   */
  defaultCollapsed?: boolean
  /** Shown instead of the content while the section is folded. */
  summary?: ReactNode
  /**
   * Unmounted while the section is folded, so a card that was open in it comes back closed.
   */
  children?: ReactNode
}

/** A collapsible group of stratagems or rules. */
export function StratSection(props: StratSectionProps) {
  const { title, gap = false, defaultCollapsed = false, summary, children } = props
  const { accent } = useFactionTheme().faction
  const [folded, setFolded] = useState(defaultCollapsed)
  return (
    <View style={gap && styles.apart}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded: !folded }}
        hitSlop={4}
        onPress={() => setFolded(!folded)}
        style={styles.sectionHead}
      >
        <Text variant="label" tone="muted" style={styles.grow}>
          {title}
        </Text>
        <Icon name={folded ? 'chevron-right' : 'chevron-down'} size={16} color={accent} />
      </Pressable>
      {folded ? summary : children}
    </View>
  )
}

interface StratagemCardProps {
  strat: Stratagem
  /** Set for the first stratagem of a section, which has no line above it. */
  first: boolean
  /** The button that uses the stratagem, on the datasheet of a unit in battle. */
  control?: ReactNode
}

/** A stratagem on a datasheet. */
export function StratagemCard({ strat, first, control }: StratagemCardProps) {
  // No `fold` is passed, so the frame keeps the open state itself and several cards can be open at
  // once.
  return (
    <StratagemFrame
      strat={strat}
      first={first}
      cost={tr('{cost}CP', { cost: strat.cost })}
      tags={<Tag label={tg(strat.category)} accent={strat.category !== 'Core'} />}
      control={control}
      text={stratagemText}
    />
  )
}

/**
 * The effect gets a block of its own, while the other parts run on after their label. Its ternary
 * yields null for an empty string, where `&&` would put the string itself outside a `Text`.
 */
function stratagemText({ when, target, effect, restrictions }: Stratagem) {
  return (
    <>
      <Line label={tr('WHEN')} text={when} />
      <Line label={tr('TARGET')} text={target} />
      {effect ? (
        <View>
          <Text variant="label" tone="muted">
            {tr('EFFECT')}
          </Text>
          <RulesText text={effect} tone="primary" />
        </View>
      ) : null}
      <Line label={tr('LIMIT')} text={restrictions} />
    </>
  )
}

/**
 * Missing or empty text leaves no line behind, so the caller passes optional parts such as the
 * restrictions unchecked. The label is nested in the outer `Text` so that both wrap as one
 * paragraph.
 */
function Line({ label, text }: { label: string; text?: string }) {
  if (!text) return null
  return (
    <Text variant="bodySm" tone="secondary">
      <Text variant="label" tone="muted">
        {label}
      </Text>
      {`  ${tg(text)}`}
    </Text>
  )
}

const styles = themedSheet(() => ({
  apart: { marginTop: Spacing.three },
  grow: { flex: 1 },
  sectionHead: { flexDirection: 'row', alignItems: 'center', minHeight: 32 },
}))
