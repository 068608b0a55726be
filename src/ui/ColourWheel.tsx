import { useRef, useState } from 'react'
import { type GestureResponderEvent, PanResponder, StyleSheet, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { arrowKeys } from '@/platform/arrowKeys'
import { SvgPicture } from '@/platform/SvgPicture'
import { dragAreaStyle } from '@/platform/touchArea'
import { type Hsv, hexToHsv, hsvToHex } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import {
  brightnessAfterSteps,
  brightnessAt,
  brightnessBarFraction,
  LEAST_BRIGHTNESS,
  wheelColour,
  wheelStep,
} from './colourWheelRules'
import { Text } from './Text'
import { ThemedGradient } from './ThemedGradient'

const MARKER = 24
const THUMB = 14
/** Width of a wedge of the wheel, in degrees. */
const WEDGE = 3

interface ColorWheelProps {
  color: string
  /** Gets "#" and six upper-case hexadecimal digits. */
  onChange: (color: string) => void
  size?: number
  /** The page should stop scrolling between `onDragStart` and `onDragEnd`. */
  onDragStart?: () => void
  onDragEnd?: () => void
}

/** Picks a colour: hue and saturation on the wheel, brightness on the bar below it. */
export function ColorWheel({ color, onChange, size = 232, onDragStart, onDragEnd }: ColorWheelProps) {
  useThemeRepaint()
  const [hsv, setHsv] = useState(() => hexToHsv(color))
  const [last, setLast] = useState(() => color.toUpperCase())
  const [given, setGiven] = useState(color)
  const [barWidth, setBarWidth] = useState(0)

  if (color !== given) {
    setGiven(color)
    // Skip a colour that the wheel itself has just reported: reading a grey back would lose the chosen hue.
    if (color.toUpperCase() !== last) {
      setLast(color.toUpperCase())
      setHsv(hexToHsv(color))
    }
  }

  const latest = useRef(hsv)
  latest.current = hsv
  function emit(change: Partial<Hsv>) {
    const next = { ...latest.current, ...change }
    latest.current = next
    const hex = hsvToHex(next.h, next.s, next.v)
    setHsv(next)
    setLast(hex)
    onChange(hex)
  }

  const drag = { onStart: onDragStart, onEnd: onDragEnd }
  const wheel = useDragPoints({ ...drag, onPoint: (x, y) => emit(wheelColour(x, y, size)) })
  const bar = useDragPoints({
    ...drag,
    onPoint: (x) => {
      if (barWidth > 0) emit({ v: brightnessAt(x, barWidth) })
    },
  })

  const { h, s, v } = hsv
  const shown = hsvToHex(h, s, v)
  const reach = s * (size / 2 - MARKER / 2)
  const angle = (h * Math.PI) / 180
  const marker = {
    left: size / 2 + reach * Math.cos(angle) - MARKER / 2,
    top: size / 2 + reach * Math.sin(angle) - MARKER / 2,
    backgroundColor: shown,
  }
  return (
    <View style={styles.column}>
      <View
        ref={wheel.ref}
        accessible
        accessibilityLabel={tr('Colour')}
        aria-valuemin={0}
        aria-valuemax={360}
        aria-valuenow={Math.round(h)}
        aria-valuetext={shown}
        style={[dragAreaStyle, { width: size, height: size }]}
        testID="colour-wheel"
        {...wheel.panHandlers}
        {...arrowKeys((right, up) => emit(wheelStep(latest.current, right, up)))}
      >
        <Wheel value={v} />
        <View style={[styles.marker, marker]} />
      </View>
      <View
        ref={bar.ref}
        accessible
        accessibilityLabel={tr('Brightness')}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round(v * 100)}
        onLayout={({ nativeEvent }) => setBarWidth(nativeEvent.layout.width)}
        style={[styles.bar, dragAreaStyle]}
        testID="brightness-bar"
        {...bar.panHandlers}
        {...arrowKeys((right, up) => emit({ v: brightnessAfterSteps(latest.current.v, right + up) }))}
      >
        <ThemedGradient
          colors={[hsvToHex(h, s, LEAST_BRIGHTNESS), hsvToHex(h, s, 1)]}
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 0 }}
          style={StyleSheet.absoluteFill}
        />
        {barWidth > 0 && (
          <View style={[styles.thumb, { left: brightnessBarFraction(v) * (barWidth - THUMB) }]} />
        )}
      </View>
      <View style={styles.readout}>
        <View style={[styles.swatch, { backgroundColor: shown }]} />
        <Text variant="mono" tone="secondary">
          {shown}
        </Text>
      </View>
    </View>
  )
}

interface DragPoints {
  onPoint: (x: number, y: number) => void
  onStart?: () => void
  onEnd?: () => void
}

/** Reports the points of a touch, relative to where the view's top left corner was when the touch began. */
function useDragPoints(handlers: DragPoints) {
  const ref = useRef<View>(null)
  const latest = useRef(handlers)
  latest.current = handlers
  const [responder] = useState(() => {
    let origin: { x: number; y: number } | undefined
    let finger = { pageX: 0, pageY: 0 }
    const apply = () => {
      if (origin) latest.current.onPoint(finger.pageX - origin.x, finger.pageY - origin.y)
    }
    const follow = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) => {
      finger = { pageX, pageY }
      apply()
    }
    const end = () => latest.current.onEnd?.()
    return PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      onMoveShouldSetPanResponder: () => true,
      onPanResponderTerminationRequest: () => false,
      onPanResponderGrant(event) {
        latest.current.onStart?.()
        origin = undefined
        follow(event)
        ref.current?.measureInWindow((x, y) => {
          origin = { x, y }
          apply()
        })
      },
      onPanResponderMove: follow,
      onPanResponderRelease: end,
      onPanResponderTerminate: end,
    })
  })
  return { ref, panHandlers: responder.panHandlers }
}

/** SVG path of one wedge of the wheel. Wedges overlap by a degree, so that no seam shows between them. */
function wedge(degrees: number): string {
  const point = (at: number) => {
    const angle = (at * Math.PI) / 180
    return `${(100 * Math.cos(angle)).toFixed(2)} ${(100 * Math.sin(angle)).toFixed(2)}`
  }
  const edge = `${point(degrees - 0.5)}A100 100 0 0 1 ${point(degrees + WEDGE + 0.5)}`
  return `<path d="M0 0L${edge}Z" fill="${hsvToHex(degrees, 1, 1)}"/>`
}

/** SVG picture of all hues, whiter towards the middle. Separate components for them would be slow on phones. */
const HUES = [
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="-100 -100 200 200"><defs><radialGradient id="whiteness">',
  '<stop offset="0" stop-color="#FFFFFF"/><stop offset="1" stop-color="#FFFFFF" stop-opacity="0"/>',
  '</radialGradient></defs>',
  ...Array.from({ length: 360 / WEDGE }, (_, at) => wedge(at * WEDGE)),
  '<circle r="100" fill="url(#whiteness)"/></svg>',
].join('')

function Wheel({ value }: { value: number }) {
  return (
    <View aria-hidden style={styles.wheel}>
      <SvgPicture svg={HUES} aspect={1} label="" />
      <View style={[StyleSheet.absoluteFill, styles.darkness, { opacity: 1 - value }]} />
    </View>
  )
}

const styles = themedSheet(() => ({
  column: { alignItems: 'center', gap: Spacing.three },
  wheel: {
    flex: 1,
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    borderRadius: 999,
    pointerEvents: 'none',
  },
  darkness: { backgroundColor: '#000000' },
  marker: {
    position: 'absolute',
    width: MARKER,
    height: MARKER,
    borderRadius: MARKER / 2,
    borderWidth: 3,
    borderColor: '#FFFFFF',
    boxShadow: '0 1px 3px rgba(0, 0, 0, 0.5)',
    pointerEvents: 'none',
  },
  bar: {
    alignSelf: 'stretch',
    height: 30,
    borderRadius: 15,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: Palette.lineStrong,
    overflow: 'hidden',
  },
  thumb: {
    position: 'absolute',
    top: 4,
    width: THUMB,
    height: 22,
    borderRadius: THUMB / 2,
    backgroundColor: '#FFFFFF',
    boxShadow: '0 1px 3px rgba(0, 0, 0, 0.5)',
    pointerEvents: 'none',
  },
  readout: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  swatch: {
    width: 18,
    height: 18,
    borderRadius: Radius.xs,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: Palette.lineStrong,
  },
}))
