import { type ReactNode, useState } from 'react'
import { KeyboardAvoidingView, type StyleProp, StyleSheet, type ViewStyle } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, SheetMaxWidth, Spacing, themedSheet } from '@/theme/tokens'
import { SheetScrollView, SwipeSheet, WholeSheetScrollsContext } from './SwipeSheet'
import { useShortScreen } from './useLargeText'

interface BottomSheetProps {
  /** Runs on a press on the darkened page and on a drag of the sheet. */
  onClose: () => void
  children?: ReactNode
  /** Whether the player can close the sheet by dragging it. Also the default for `closesBeside`. */
  dismissible?: boolean
  /** Whether a press beside the sheet closes it; off for a question that an accidental tap must not dismiss. */
  closesBeside?: boolean
  /** Scrolls the whole sheet if a low screen leaves no room for the list between head and buttons. */
  scrollsWhole?: boolean
  style?: StyleProp<ViewStyle>
  testID?: string
}

/** A sheet at the lower edge of a darkened page; usually the content of an `Overlay` or a `Modal`. */
export function BottomSheet(props: BottomSheetProps) {
  const { onClose, children, dismissible = true, closesBeside = dismissible, style, testID } = props
  useThemeRepaint()
  // Whether the whole sheet scrolls, decided only when it opens. The keyboard shortens the screen, and switching then
  // would remount a text field and take its focus.
  const [isWhole] = useState(useShortScreen() && props.scrollsWhole)
  const { top, bottom } = useSafeAreaInsets()
  const below = { paddingBottom: Spacing.six + bottom }
  return (
    <KeyboardAvoidingView behavior="padding" style={[styles.page, { paddingTop: top + Spacing.four }]}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={tr('Close')}
        disabled={!closesBeside}
        tabIndex={-1}
        onPress={onClose}
        style={[StyleSheet.absoluteFill, styles.backdrop]}
        testID="sheet-backdrop"
      />
      <SwipeSheet
        onClose={onClose}
        dismissible={dismissible}
        style={[styles.sheet, isWhole ? styles.toEdge : below, style]}
        testID={testID}
      >
        {isWhole ? (
          <SheetScrollView contentContainerStyle={[styles.whole, below]}>
            <WholeSheetScrollsContext value={true}>{children}</WholeSheetScrollsContext>
          </SheetScrollView>
        ) : (
          children
        )}
      </SwipeSheet>
    </KeyboardAvoidingView>
  )
}

const styles = themedSheet(() => ({
  page: { flex: 1, justifyContent: 'flex-end' },
  backdrop: { backgroundColor: hexToRgba('#000000', 0.6) },
  sheet: {
    alignSelf: 'center',
    width: '100%',
    maxWidth: SheetMaxWidth,
    flexShrink: 1,
    gap: Spacing.two,
    padding: Spacing.four,
    backgroundColor: Palette.surface,
    borderTopLeftRadius: Radius.lg,
    borderTopRightRadius: Radius.lg,
    borderWidth: 1,
    borderColor: Palette.line,
  },
  // The content runs to the screen's edge and is cut off there, which shows that there is more.
  toEdge: { paddingBottom: 0 },
  whole: { gap: Spacing.two },
}))
