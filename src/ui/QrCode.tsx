import { type Ref, useMemo } from 'react'
import { type ColorValue, View } from 'react-native'
import Svg, { Path } from 'react-native-svg'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { darkModules, type QrLevel, qrModules } from './qr'
import { Text } from './Text'

/**
 * Width of the white border, in modules. Without a border, a picture of the code can't be scanned on a dark background.
 */
const QUIET_ZONE = 4

interface SafeQRCodeProps {
  value: string
  /** Error-correction level. */
  ecl?: QrLevel
  size?: number
  /** Shown instead of a code when the text does not fit. */
  tooLong: string
  backgroundColor?: ColorValue
  color?: ColorValue
  /** Receives the drawing, to be captured as a picture. */
  getRef?: Ref<Svg>
}

export function SafeQRCode(props: SafeQRCodeProps) {
  const {
    value,
    ecl = 'M',
    size = 200,
    tooLong,
    backgroundColor = '#FFFFFF',
    color = Palette.void,
    getRef,
  } = props
  useThemeRepaint()
  const symbol = useMemo(() => qrModules(value, ecl), [value, ecl])
  const square = { width: size, height: size }
  if (!symbol) {
    return (
      <View style={[square, { padding: 12, alignItems: 'center', justifyContent: 'center' }]}>
        <Text color={Palette.void} style={{ textAlign: 'center' }}>
          {tooLong}
        </Text>
      </View>
    )
  }
  const side = symbol.size + 2 * QUIET_ZONE
  return (
    <Svg ref={getRef} {...square} viewBox={`0 0 ${side} ${side}`} testID="qr-code">
      {/* Drawn as a wide stroke: browser extensions for dark pages darken fills, but leave strokes light. */}
      <Path d={`M0 ${side / 2}h${side}`} stroke={backgroundColor} strokeWidth={side} />
      <Path d={darkModules(symbol, QUIET_ZONE)} fill={color} />
    </Svg>
  )
}
