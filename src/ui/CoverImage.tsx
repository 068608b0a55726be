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
import { type BandedImageSource, coverFit } from './coverFit'

export type CoverSource = ImageSourcePropType | BandedImageSource

interface CoverImageProps {
  source: CoverSource
  style?: StyleProp<ViewStyle>
  /** Called when the picture cannot be loaded. */
  onError?: () => void
}

function isBanded(source: CoverSource): source is BandedImageSource {
  if (typeof source !== 'object' || !source) return false
  const { uri, width, height, band } = source as Partial<BandedImageSource>
  return band !== undefined && !!width && !!height && !!uri
}

/** A picture that fills its box, moved to the band that the user chose, if any. */
export function CoverImage({ source, style, onError }: CoverImageProps) {
  if (isBanded(source)) return <BandedImage source={source} style={style} onError={onError} />
  return (
    <Image
      source={source}
      style={[styles.boxSize, style as StyleProp<ImageStyle>]}
      resizeMode="cover"
      onError={onError}
    />
  )
}

function BandedImage({ source, style, onError }: CoverImageProps & { source: BandedImageSource }) {
  const { size, onLayout } = useSize()
  const fit = size && coverFit(source.width, source.height, size.width, size.height, source.band)
  return (
    <View style={[style, styles.clip]} onLayout={onLayout}>
      {fit && (
        <Image
          source={{ uri: source.uri }}
          style={{
            position: 'absolute',
            left: fit.left,
            top: fit.top,
            width: fit.width,
            height: fit.height,
          }}
          onError={onError}
        />
      )}
    </View>
  )
}

/** The last measured size of a view. */
export function useSize() {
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
  // A picture that comes with the app would else keep its own size, whatever the box.
  boxSize: { width: 'auto', height: 'auto' },
})
