import { memo, useRef, useState } from 'react'
import { type GestureResponderEvent, PanResponder, StyleSheet, View } from 'react-native'
import Svg, { Circle, Defs, Path, RadialGradient, Stop } from 'react-native-svg'
import { tr } from '@/i18n/tr'
import { dragArea } from '@/platform/touchArea'
import { type Hsv, hexToHsv, hsvToHex } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { barFraction, barValue, LEAST_VALUE, wheelColour } from './colourWheelRules'
import { Text } from './Text'
import { ThemedGradient } from './ThemedGradient'

const MARKER = 24
const THUMB = 14
const WEDGES = 120

interface ColorWheelProps {
  color: string
  /** Gets "#" and six upper-case hexadecimal digits. */
  onChange: (color: string) => void
  size?: number
  /** A page stops scrolling between the two. */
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
    // A grey or a black has no hue: the wheel keeps its own for the colour that it gave out itself.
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
      if (barWidth > 0) emit({ v: barValue(x, barWidth) })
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
        accessibilityValue={{ text: shown }}
        style={[dragArea, { width: size, height: size }]}
        testID="colour-wheel"
        {...wheel.panHandlers}
      >
        <Wheel size={size} value={v} ring={Palette.lineStrong} />
        <View style={[styles.marker, marker]} />
      </View>
      <View
        ref={bar.ref}
        accessible
        accessibilityLabel={tr('Brightness')}
        accessibilityValue={{ min: 0, max: 100, now: Math.round(v * 100) }}
        onLayout={({ nativeEvent }) => setBarWidth(nativeEvent.layout.width)}
        style={[styles.bar, dragArea]}
        testID="brightness-bar"
        {...bar.panHandlers}
      >
        <ThemedGradient
          colors={[hsvToHex(h, s, LEAST_VALUE), hsvToHex(h, s, 1)]}
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 0 }}
          style={StyleSheet.absoluteFill}
        />
        {barWidth > 0 && <View style={[styles.thumb, { left: barFraction(v) * (barWidth - THUMB) }]} />}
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

/** Reports the points of a touch, counted from the top left of the view as it lay when the touch began. */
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

/** The wedges overlap by a degree, so that no seam shows between them. */
function wedgePath(index: number, size: number): string {
  const centre = size / 2
  const point = (degrees: number) => {
    const angle = (degrees * Math.PI) / 180
    return `${centre + (centre - 1) * Math.cos(angle)} ${centre + (centre - 1) * Math.sin(angle)}`
  }
  const start = index * 3
  return `M${centre} ${centre}L${point(start - 0.5)}A${centre - 1} ${centre - 1} 0 0 1 ${point(start + 3.5)}Z`
}

const Hues = memo(function Hues({ size }: { size: number }) {
  return Array.from({ length: WEDGES }, (_, index) => (
    <Path key={index} d={wedgePath(index, size)} fill={hsvToHex(index * 3, 1, 1)} />
  ))
})

const Wheel = memo(function Wheel({ size, value, ring }: { size: number; value: number; ring: string }) {
  const centre = size / 2
  const disc = { cx: centre, cy: centre, r: centre - 1 }
  return (
    <Svg width={size} height={size} pointerEvents="none">
      <Defs>
        <RadialGradient id="whiteness" cx="50%" cy="50%" r="50%">
          <Stop offset="0" stopColor="#FFFFFF" stopOpacity={1} />
          <Stop offset="1" stopColor="#FFFFFF" stopOpacity={0} />
        </RadialGradient>
      </Defs>
      <Hues size={size} />
      <Circle {...disc} fill="url(#whiteness)" />
      <Circle {...disc} fill="#000000" fillOpacity={1 - value} />
      <Circle {...disc} r={centre - 0.5} fill="none" stroke={ring} strokeWidth={1} />
    </Svg>
  )
})

const styles = themedSheet(() => ({
  column: { alignItems: 'center', gap: Spacing.three },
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
