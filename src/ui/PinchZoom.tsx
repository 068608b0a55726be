import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import {
  Animated,
  type GestureResponderEvent,
  type LayoutChangeEvent,
  PanResponder,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'
import { nativeDriver } from '@/platform/nativeDriver'
import { dragAreaStyle } from '@/platform/touchArea'
import {
  DOUBLE_TAP_MS,
  FITTED_VIEW,
  type FrameSize,
  moveView,
  nearestAllowedView,
  type PinchGrip,
  pinchGripOf,
  renderScaleFor,
  type ZoomView,
} from './pinch'

interface PinchZoomProps {
  children: ReactNode
  style?: StyleProp<ViewStyle>
}

/**
 * Lets the player zoom the content with two fingers and move it with one or two; a double tap shows all of it again.
 */
export function PinchZoom({ children, style }: PinchZoomProps) {
  const [frame, setFrame] = useState<FrameSize>()
  const [renderScale, setRenderScale] = useState(1)
  const [shown] = useState(() => ({
    scale: new Animated.Value(1),
    x: new Animated.Value(0),
    y: new Animated.Value(0),
  }))
  const view = useRef<ZoomView>(FITTED_VIEW)
  const grip = useRef<PinchGrip>(pinchGripOf([], FITTED_VIEW))
  const lastTapAt = useRef(0)
  const latest = useRef({ frame, renderScale })
  latest.current = { frame, renderScale }

  // Reduce the magnification in the same frame in which the content grows, so that the picture doesn't jump.
  useLayoutEffect(() => shown.scale.setValue(view.current.scale / renderScale), [shown, renderScale])

  const [{ responder, settle }] = useState(() => {
    function show({ scale, x, y }: ZoomView) {
      view.current = { scale, x, y }
      shown.scale.setValue(scale / latest.current.renderScale)
      shown.x.setValue(x)
      shown.y.setValue(y)
    }

    function settle() {
      grip.current = pinchGripOf([], view.current)
      const target = nearestAllowedView(view.current, latest.current.frame ?? { width: 0, height: 0 })
      view.current = target
      const spring = (value: Animated.Value, toValue: number) =>
        Animated.spring(value, { toValue, bounciness: 0, useNativeDriver: nativeDriver })
      Animated.parallel([
        spring(shown.scale, target.scale / latest.current.renderScale),
        spring(shown.x, target.x),
        spring(shown.y, target.y),
      ]).start(({ finished }) => {
        if (finished && grip.current.fingers === 0) {
          setRenderScale((current) => renderScaleFor(view.current.scale, current))
        }
      })
    }

    function begin({ nativeEvent }: GestureResponderEvent) {
      const now = Date.now()
      if (now - lastTapAt.current < DOUBLE_TAP_MS) {
        lastTapAt.current = 0
        view.current = FITTED_VIEW
        settle()
        return
      }
      lastTapAt.current = now
      grip.current = pinchGripOf(nativeEvent.touches, view.current)
    }

    function move({ nativeEvent: { touches } }: GestureResponderEvent) {
      if (touches.length !== grip.current.fingers) grip.current = pinchGripOf(touches, view.current)
      const next = moveView(grip.current, touches, view.current)
      if (next !== view.current) show(next)
    }

    const responder = PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      onMoveShouldSetPanResponder: () => true,
      onPanResponderTerminationRequest: () => false,
      onPanResponderGrant: begin,
      onPanResponderMove: move,
      onPanResponderRelease: settle,
      onPanResponderTerminate: settle,
    })
    return { responder, settle }
  })

  // After a resize, such as turning the phone, bring the picture back into the frame.
  useLayoutEffect(() => {
    if (frame && view.current !== FITTED_VIEW) settle()
  }, [frame, settle])

  const measure = ({ nativeEvent }: LayoutChangeEvent) => {
    const { width, height } = nativeEvent.layout
    if (width !== frame?.width || height !== frame.height) setFrame({ width, height })
  }

  const transform = [{ translateX: shown.x }, { translateY: shown.y }, { scale: shown.scale }]
  const box = frame
    ? { width: frame.width * renderScale, height: frame.height * renderScale }
    : StyleSheet.absoluteFill
  return (
    <View style={[styles.frame, dragAreaStyle, style]} onLayout={measure} {...responder.panHandlers}>
      <Animated.View style={[StyleSheet.absoluteFill, styles.stage, { transform }]}>
        <View style={box}>{children}</View>
      </Animated.View>
    </View>
  )
}

const styles = StyleSheet.create({
  frame: { flex: 1, overflow: 'hidden' },
  stage: { alignItems: 'center', justifyContent: 'center' },
})
