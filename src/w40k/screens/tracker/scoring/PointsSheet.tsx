/*
 * Draws a bottom sheet on which a number of points is stepped up or down, with room for extra
 * content such as a scoring form. It keeps no score itself: each press passes a new value to
 * `onSet`, and the number on screen changes once the caller renders the sheet with that value. As
 * every step is reported at once, the "Done" button has nothing to save and calls the same
 * `onClose` as the sheet itself.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHeader } from '@/ui/SheetHeader'
import { StepControl } from '@/ui/StepControl'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'

/**
 * Step of a long press; a plain press changes the value by 1.
 */
const BIG_STEP = 5

interface PointsSheetProps {
  eyebrow: string
  title: string
  value: number
  /**
   * Used just for the "of {cap} VP" text and doesn't stop the steps here. The text shows the
   * larger of the two numbers, so a value of 12 with a cap of 10 reads "of 12 VP".
   */
  cap: number
  /**
   * Gets the whole new value, not the difference, and it can be negative: a long press on minus at
   * 3 passes -2. The receiver has to deal with that, as `scoringActions` does by raising primary
   * points to 0.
   */
  onSet: (vp: number) => void
  onClose: () => void
  children?: ReactNode
  /** Shown beside the "Done" button. */
  action?: ReactNode
}

/** Sheet for entering the points of a mission or card. */
export function PointsSheet(props: PointsSheetProps) {
  const { eyebrow, title, value, cap, onSet, onClose, children, action } = props
  return (
    <BottomSheet scrollsWhole onClose={onClose} testID="points-sheet">
      <SheetHeader eyebrow={eyebrow} title={title} />
      <View style={styles.score}>
        <View>
          <Text variant="hero" tone="accent">
            {value}
          </Text>
          <Text variant="caption" tone="muted">
            {tr('of {cap} VP', { cap: Math.max(cap, value) })}
          </Text>
        </View>
        <View style={styles.steps}>
          <StepControl
            value={value}
            label={tr('VP')}
            onMinus={() => onSet(value - 1)}
            onPlus={() => onSet(value + 1)}
            onLongMinus={() => onSet(value - BIG_STEP)}
            onLongPlus={() => onSet(value + BIG_STEP)}
          />
        </View>
      </View>
      {children && (
        <SheetScrollView style={styles.body} contentContainerStyle={styles.content}>
          {children}
        </SheetScrollView>
      )}
      <View style={[rowStyles.buttons, styles.actions]}>
        {action}
        <AccentButton title={tr('Done')} onPress={onClose} style={rowStyles.half} />
      </View>
    </BottomSheet>
  )
}

const styles = themedSheet(() => ({
  score: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: Spacing.three },
  steps: { width: 160 },
  body: { maxHeight: 420 },
  content: { gap: Spacing.three },
  actions: { marginTop: Spacing.two },
}))
