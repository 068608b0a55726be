/*
 * Draws one line of the score list: a name with an optional subtitle and total, then the points.
 * `way` decides the form of the points: with it they are a button, without it plain text. The row
 * stores nothing and changes nothing itself; presses go to the handlers that it was given.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { LinkButton } from '@/ui/LinkButton'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'

interface ScoreRowProps {
  name: string
  sub?: string
  /**
   * Points of the round. 0 is shown too, as "+0 VP", but in the outlined or muted style, so that
   * scored rows stand out.
   */
  vp: number
  /** The card's score and maximum, such as "3/5". */
  total?: string
  /** Opens the sheet for entering the points. Absent if they are entered on the other phone. */
  way?: PressHandlers
  /**
   * Strikes the name through and hides the points, whether they would be a button or text. It
   * doesn't bring up the undo link, which depends on `onUndo` alone.
   */
  discarded?: boolean
  /** Brings a discarded card back. */
  onUndo?: () => void
}

/** A mission or card, with its points in the round. */
export function ScoreRow(props: ScoreRowProps) {
  const { name, sub, vp, total, way, discarded = false, onUndo } = props
  useThemeRepaint()
  const points = tr('+{vp} VP', { vp })
  // The name area takes the same press handlers as the button, which gives touch a larger target.
  // It is kept out of the accessibility tree and the tab order, so that screen readers and
  // keyboards meet one control per row, the labelled button, and not two that do the same.
  return (
    <View style={styles.row}>
      <Pressable accessible={false} tabIndex={-1} disabled={!way} {...way} style={styles.texts}>
        <Text variant="subheading" numberOfLines={2} style={discarded && styles.discarded}>
          {name}
        </Text>
        {sub && (
          <Text variant="caption" tone="muted" numberOfLines={1}>
            {sub}
          </Text>
        )}
      </Pressable>
      {total && (
        <Text variant="caption" tone="muted">
          {total}
        </Text>
      )}
      {!discarded &&
        (way ? (
          <AccentButton
            variant={vp > 0 ? 'solid' : 'outline'}
            size="sm"
            title={points}
            accessibilityLabel={tr('{name}: score this round', { name })}
            {...way}
            style={styles.points}
          />
        ) : (
          <Text variant="mono" tone={vp > 0 ? 'accent' : 'muted'}>
            {points}
          </Text>
        ))}
      {onUndo && <LinkButton small label={tr('UNDO')} onPress={onUndo} />}
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: 44 },
  texts: { flex: 1, minWidth: 0 },
  discarded: { opacity: 0.5, textDecorationLine: 'line-through' },
  points: { minWidth: 72, minHeight: 34 },
}))
