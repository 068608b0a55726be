import type { ReactNode } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { AccentScope, useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { BottomSheet } from '@/ui/BottomSheet'
import { LinkButton } from '@/ui/LinkButton'
import { SheetHeader } from '@/ui/SheetHeader'
import type { TrackerView } from '../../view'

interface SideSheetProps {
  side: Side
  view: TrackerView
  eyebrow: string
  title: string
  caption?: string
  /** Label of the button that closes the sheet without a choice. */
  leave?: string
  /** Whether a press beside the sheet also closes it. */
  closesBeside?: boolean
  onClose: () => void
  /** Shown beside the `leave` button. */
  action?: ReactNode
  children?: ReactNode
}

/** A sheet in the colours of the side that it is about. */
export function SheetInSideColours(props: SideSheetProps) {
  const {
    side,
    view,
    eyebrow,
    title,
    caption,
    leave,
    closesBeside = false,
    onClose,
    action,
    children,
  } = props
  const { accent, bright } = view.sides[side]
  useThemeRepaint()
  return (
    <AccentScope accent={accent} bright={bright}>
      <BottomSheet scrollsWhole onClose={onClose} closesBeside={closesBeside} testID="side-sheet">
        <SheetHeader eyebrow={eyebrow} title={title} caption={caption} />
        {children}
        {(leave || action) && (
          <View style={styles.actions}>
            {leave && <LinkButton small quiet label={leave} onPress={onClose} />}
            <View style={styles.action}>{action}</View>
          </View>
        )}
      </BottomSheet>
    </AccentScope>
  )
}

/** Prefix such as "BO · " for sheets about the opponent's cards. */
export const opponentNamePrefix = (side: Side, { opponentName }: TrackerView): string =>
  side === 'me' ? '' : `${opponentName.toUpperCase()} · `

const styles = themedSheet(() => ({
  // The `leave` button goes above the action if both don't fit on one line.
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: Spacing.four,
    rowGap: Spacing.three,
    marginTop: Spacing.two,
  },
  action: {
    flexGrow: 1,
    flexShrink: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    gap: Spacing.two,
  },
}))
