import {
  createContext,
  type ReactNode,
  type Ref,
  type RefObject,
  use,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import {
  Animated,
  Easing,
  type GestureResponderHandlers,
  type LayoutChangeEvent,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  PanResponder,
  ScrollView,
  type ScrollViewProps,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'
import { tr } from '@/i18n/tr'
import { nativeDriver } from '@/platform/nativeDriver'
import { Pressable } from '@/platform/Pressable'
import { dragAreaStyle, scrollAreaStyle } from '@/platform/touchArea'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { FADE_MS, OverlayLeavingContext } from './FadingLayer'
import { ASSUMED_HEIGHT, closeDuration, closesSheet, isScrolled, onceCloser, startsDrag } from './sheetDrag'

const FALLBACK_MS = 80
const LEAVE_MS = FADE_MS + 60
const FADED = 0.35

type ScrolledFlag = RefObject<boolean>

/** The flag that a sheet shares with the list inside it: true while the list is not at its top. */
const ScrolledContext = createContext<ScrolledFlag | undefined>(undefined)

const slideTo = (offset: Animated.Value, toValue: number, duration: number) =>
  Animated.timing(offset, {
    toValue,
    duration,
    easing: Easing.out(Easing.quad),
    useNativeDriver: nativeDriver,
  })

/** Runs the close action once: when the slide ends, or soon after it should have. */
function slideAway(offset: Animated.Value, height: number, duration: number, close: () => void) {
  const closeOnce = onceCloser(close)
  slideTo(offset, height, duration).start(closeOnce)
  setTimeout(closeOnce, duration + FALLBACK_MS)
}

export interface SwipeDismiss {
  /** 0 at rest, growing downward. */
  translateY: Animated.Value
  panHandlers: GestureResponderHandlers
}

/** The drag that closes a sheet. */
function useSwipeDismiss(onClose: () => void, height: number, scrolled?: ScrolledFlag): SwipeDismiss {
  const latest = useRef({ onClose, height })
  latest.current = { onClose, height }
  const [translateY] = useState(() => new Animated.Value(0))
  const [responder] = useState(() => {
    const springBack = () =>
      Animated.spring(translateY, {
        toValue: 0,
        bounciness: 4,
        speed: 14,
        useNativeDriver: nativeDriver,
      }).start()
    return PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      onMoveShouldSetPanResponder: (_, drag) => !scrolled?.current && startsDrag(drag),
      onPanResponderMove(_, { dy }) {
        if (!scrolled?.current) translateY.setValue(Math.max(0, dy))
      },
      onPanResponderRelease(_, drag) {
        if (scrolled?.current || !closesSheet(drag)) return springBack()
        const { height } = latest.current
        slideAway(translateY, height, closeDuration(height, drag), () => latest.current.onClose())
      },
      onPanResponderTerminate: springBack,
      onPanResponderTerminationRequest: () => true,
      onShouldBlockNativeResponder: () => false,
    })
  })

  const leaving = use(OverlayLeavingContext)
  useEffect(() => {
    if (leaving) slideTo(translateY, latest.current.height, LEAVE_MS).start()
  }, [leaving, translateY])

  return { translateY, panHandlers: responder.panHandlers }
}

function useMeasuredHeight(initial: number) {
  const [height, setHeight] = useState(initial)
  const onLayout = ({ nativeEvent }: LayoutChangeEvent) => {
    const measured = nativeEvent.layout.height
    if (measured > 0 && Math.abs(measured - height) > 1) setHeight(measured)
  }
  return { height, onLayout }
}

/**
 * The drag that closes a sheet, for sheets that don't use `SwipeSheet`. Each time `reset` turns true, the sheet is back
 * at rest.
 */
export function useSwipeDismissHandlers(onClose: () => void, startHeight = ASSUMED_HEIGHT, reset = true) {
  const { height, onLayout } = useMeasuredHeight(startHeight)
  const { translateY, panHandlers } = useSwipeDismiss(onClose, height)
  const latest = useRef({ onClose, height })
  latest.current = { onClose, height }

  useEffect(() => {
    if (reset) translateY.setValue(0)
  }, [reset, translateY])

  const [dismiss] = useState(
    () => () => slideAway(translateY, latest.current.height, LEAVE_MS, () => latest.current.onClose()),
  )
  return { panHandlers, translateY, dismiss, onLayout }
}

interface SwipeSheetProps {
  onClose: () => void
  children?: ReactNode
  style?: StyleProp<ViewStyle>
  /** Draws the grip. */
  handle?: boolean
  /** Whether dragging closes the sheet. */
  dismissible?: boolean
  testID?: string
}

/** A sheet that closes when it is dragged down. */
export function SwipeSheet(props: SwipeSheetProps) {
  const { onClose, children, style, handle = true, dismissible = true, testID } = props
  useThemeRepaint()
  const scrolled = useRef(false)
  const { height, onLayout } = useMeasuredHeight(ASSUMED_HEIGHT)
  const { translateY, panHandlers } = useSwipeDismiss(onClose, height, scrolled)
  const opacity = useMemo(
    () =>
      translateY.interpolate({
        inputRange: [0, Math.max(1, height)],
        outputRange: [1, FADED],
        extrapolate: 'clamp',
      }),
    [translateY, height],
  )
  return (
    <Animated.View
      {...(dismissible ? panHandlers : KEEPS_TOUCHES)}
      onLayout={onLayout}
      style={[dismissible && dragAreaStyle, style, { transform: [{ translateY }], opacity }]}
      testID={testID}
    >
      {handle && dismissible && (
        <View accessible accessibilityLabel={tr('Drag down to close')} style={styles.grip}>
          <View style={styles.gripBar} />
        </View>
      )}
      <ScrolledContext value={scrolled}>{children}</ScrolledContext>
    </Animated.View>
  )
}

/** Stops touches on an empty part of the sheet from reaching the backdrop behind it. */
const KEEPS_TOUCHES = {
  onStartShouldSetResponder: () => true,
  onResponderTerminationRequest: () => true,
}

/** True inside a sheet that scrolls as a whole: its lists are then shown in full length. */
export const WholeSheetScrollsContext = createContext(false)

/** For a list that scrolls by itself inside a `SwipeSheet`: call the returned function with its scroll offset. */
export function useScrollInSheet(): (offset: number) => void {
  const scrolled = use(ScrolledContext)
  return (offset) => {
    if (scrolled) scrolled.current = isScrolled(offset)
  }
}

/** A list inside a `SwipeSheet`: it scrolls, and only at its top does a drag close the sheet. */
export function SheetScrollView({
  onScroll,
  scrollEventThrottle = 16,
  style,
  contentContainerStyle,
  children,
  ...props
}: ScrollViewProps & { ref?: Ref<ScrollView> }) {
  const scrolled = use(ScrolledContext)
  if (use(WholeSheetScrollsContext)) return <View style={contentContainerStyle}>{children}</View>
  const scroll = (event: NativeSyntheticEvent<NativeScrollEvent>) => {
    if (scrolled) scrolled.current = isScrolled(event.nativeEvent.contentOffset.y)
    onScroll?.(event)
  }
  return (
    <View style={[styles.list, style]}>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        {...props}
        style={scrollAreaStyle}
        contentContainerStyle={styles.growing}
        scrollEventThrottle={scrollEventThrottle}
        onScroll={scroll}
      >
        <View style={[styles.growing, contentContainerStyle]} {...KEEPS_TOUCHES}>
          {children}
        </View>
      </ScrollView>
    </View>
  )
}

/** The backdrop behind a sheet; a press on it closes the sheet. */
export function SheetBackdrop({ onPress }: { onPress: () => void }) {
  useThemeRepaint()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={tr('Close')}
      tabIndex={-1}
      onPress={onPress}
      style={[StyleSheet.absoluteFill, styles.veil]}
      testID="sheet-backdrop"
    />
  )
}

const styles = themedSheet(() => ({
  grip: { alignItems: 'center', paddingTop: Spacing.two, paddingBottom: Spacing.one },
  gripBar: { width: 40, height: 4, borderRadius: Radius.pill, backgroundColor: Palette.lineStrong },
  list: { flexShrink: 1 },
  growing: { flexGrow: 1 },
  veil: { backgroundColor: Palette.veil },
}))
