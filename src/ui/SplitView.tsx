import { type ReactNode, type Ref, useEffect, useMemo, useRef } from 'react'
import { ScrollView, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import { dismissKeyboard, moveFocusIntoPane, noFocusRing } from '@/platform/keyboardFocus'
import { splitLayout } from '@/theme/appearance'
import { hexToRgba } from '@/theme/colour'
import { useAppearance, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { FillsPageContext } from './FadingLayer'
import { useLayout } from './windowLayout'

/** Whether list and detail stand side by side. */
export const useSplit = (): boolean => useLayout().isTablet

interface SplitViewProps {
  list: ReactNode
  /** Set this if `list` brings its own scrolling pane, so that it isn't wrapped in another one. */
  ownListPane?: boolean
  /** Has to contain its own `SplitPane`. */
  detail?: ReactNode
  /** Shown while nothing is chosen. */
  placeholder?: ReactNode
  listScrollEnabled?: boolean
}

/** A list beside the chosen item's detail; on a phone the list alone. */
export function SplitView(props: SplitViewProps) {
  const { list, ownListPane = false, detail, placeholder, listScrollEnabled } = props
  const { density } = useAppearance()
  const { width } = useLayout()
  // The gutters follow the density.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `splitLayout` reads the density itself
  const { split, listWidth, detailWidth } = useMemo(() => splitLayout(width), [width, density])
  if (!split) return list
  return (
    <View style={styles.row}>
      <View style={[styles.column, { width: listWidth }]}>
        {ownListPane ? list : <SplitPane scrollEnabled={listScrollEnabled}>{list}</SplitPane>}
      </View>
      <View style={styles.seam} />
      <View style={[styles.column, styles.detail, { width: detailWidth }]}>
        {detail ?? (placeholder ? <SplitPane>{placeholder}</SplitPane> : null)}
      </View>
    </View>
  )
}

/**
 * Wraps the detail of a row, and moves the keyboard focus into it when it opens. Needs a `key` of its own for each row.
 */
export function FocusedDetail({ label, children }: { label: string; children: ReactNode }) {
  const pane = useRef<View>(null)
  useEffect(() => moveFocusIntoPane(pane.current), [])
  return (
    <View ref={pane} role="group" aria-label={label} tabIndex={-1} style={[styles.pane, noFocusRing]}>
      {children}
    </View>
  )
}

interface SplitPaneProps {
  children?: ReactNode
  contentStyle?: StyleProp<ViewStyle>
  /** Drawn over the content, not scrolled with it. */
  overlays?: ReactNode
  scrollEnabled?: boolean
  scrollViewRef?: Ref<ScrollView>
}

/** A column that scrolls on its own. It has the same props as a `Screen`, for screens that are shown in a column. */
export function SplitPane(props: SplitPaneProps) {
  const { children, contentStyle, overlays, scrollEnabled, scrollViewRef } = props
  useThemeRepaint()
  return (
    <View style={styles.pane}>
      <ScrollView
        ref={scrollViewRef}
        style={styles.pane}
        contentContainerStyle={[styles.content, contentStyle]}
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode={dismissKeyboard}
        scrollEnabled={scrollEnabled}
        showsVerticalScrollIndicator={false}
      >
        {children}
      </ScrollView>
      <FillsPageContext value={false}>{overlays}</FillsPageContext>
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flex: 1, flexDirection: 'row', alignItems: 'stretch', minHeight: 0 },
  column: { flexGrow: 0, flexShrink: 0 },
  seam: {
    width: StyleSheet.hairlineWidth,
    marginLeft: Spacing.three,
    backgroundColor: hexToRgba(Palette.text, 0.12),
  },
  detail: { paddingLeft: Spacing.three },
  pane: { flex: 1, minHeight: 0 },
  content: { gap: Spacing.three, paddingBottom: Spacing.six },
}))
