import { useState } from 'react'
import {
  Image,
  type ImageSourcePropType,
  type ImageStyle,
  type LayoutChangeEvent,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'
import { hexToRgba } from '@/theme/colour'
import { Palette } from '@/theme/tokens'
import { type BandedImageSource, coverFit, coverStyleOf } from './coverFit'
import { ThemedGradient } from './ThemedGradient'

export type CoverSource = ImageSourcePropType | BandedImageSource

interface CoverImageProps {
  source: CoverSource
  style?: StyleProp<ViewStyle>
}

/** Only the player's own pictures have an `onError`. */
const isOwn = (source: CoverSource): source is BandedImageSource =>
  typeof source === 'object' && 'onError' in source

/**
 * A picture that fills its box. If it is cropped, the part that the player chose (`band`) is visible, or else the
 * middle.
 */
export function CoverImage({ source, style }: CoverImageProps) {
  if (isOwn(source)) return <OwnImage source={source} style={style} />
  return <Image source={source} style={[styles.boxSize, style as StyleProp<ImageStyle>]} resizeMode="cover" />
}

function OwnImage({ source, style }: CoverImageProps & { source: BandedImageSource }) {
  const { uri, width, height, band, onError } = source
  const { size, onLayout } = useMeasuredSize()
  const fit = size && coverFit(width, height, size.width, size.height, band)
  return (
    <View style={[style, styles.clip]} onLayout={onLayout}>
      {fit && <Image source={{ uri }} resizeMode="cover" style={coverStyleOf(fit)} onError={onError} />}
      {/* Darkens the left side, where the texts are: the player's picture may be too bright. */}
      <ThemedGradient
        colors={SHADE.map((opacity) => hexToRgba(Palette.scrim, opacity))}
        locations={[0, Math.min(0.65, TEXTS_REACH / (size?.width || TEXTS_REACH)), 1]}
        start={LEFT}
        end={RIGHT}
        style={StyleSheet.absoluteFill}
      />
    </View>
  )
}

const SHADE = [0.6, 0.55, 0.1]
/** How far texts reach from the left, in points: past the middle on a phone. */
const TEXTS_REACH = 300
const LEFT = { x: 0, y: 0 }
const RIGHT = { x: 1, y: 0 }

/** The last measured size of a view. */
export function useMeasuredSize() {
  const [size, setSize] = useState<{ width: number; height: number }>()
  const onLayout = ({ nativeEvent: { layout } }: LayoutChangeEvent) =>
    setSize((last) =>
      last?.width === layout.width && last.height === layout.height
        ? last
        : { width: layout.width, height: layout.height },
    )
  return { size, onLayout }
}

const styles = StyleSheet.create({
  clip: { overflow: 'hidden' },
  // Let the box decide the size: a picture that comes with the app would otherwise keep its own.
  boxSize: { width: 'auto', height: 'auto' },
})
