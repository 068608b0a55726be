import { Image, StyleSheet, View } from 'react-native'
import { hexToRgba, mixOver } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import type { BandedImageSource } from './coverFit'
import { ThemedGradient } from './ThemedGradient'

/** On a light page the row's colour lies over the picture, so that the dark text stays readable. */
const LIGHT_VEIL = 0.45

interface RowArtProps {
  picture: BandedImageSource | undefined
  /** The row is chosen, or being pressed: the picture fades into another colour then. */
  active?: boolean
  pressed?: boolean
  /** Replaces the page's accent. */
  tint?: string
}

/** The picture of a unit behind the right part of its row. */
export const RowArt = ({ picture, ...props }: RowArtProps) =>
  picture ? <DrawnArt picture={picture} {...props} /> : null

function DrawnArt({ picture, active, pressed, tint }: RowArtProps & { picture: BandedImageSource }) {
  const { faction, mode } = useFactionTheme()
  const fade = active
    ? mixOver(Palette.surface, tint ?? faction.accent, 0.1)
    : pressed
      ? Palette.surfaceElevated
      : Palette.surface
  return (
    <View style={[StyleSheet.absoluteFill, styles.row, { backgroundColor: fade }]} testID="row-art">
      <View style={styles.box}>
        <Image
          source={{ uri: picture.uri }}
          resizeMode="cover"
          style={StyleSheet.absoluteFill}
          onError={picture.onError}
        />
        {mode === 'light' && (
          <View style={[StyleSheet.absoluteFill, { backgroundColor: hexToRgba(fade, LIGHT_VEIL) }]} />
        )}
        <ThemedGradient
          style={StyleSheet.absoluteFill}
          start={{ x: 0, y: 0 }}
          end={{ x: 0.6, y: 1 }}
          colors={[hexToRgba(tint ?? faction.accentBright, 0.12), 'transparent']}
        />
        <ThemedGradient
          style={StyleSheet.absoluteFill}
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 0 }}
          // Keep the left 70% of the picture faint: long lines of text run across it.
          locations={[0, 0.7, 1]}
          colors={[fade, hexToRgba(fade, 0.75), hexToRgba(fade, 0.1)]}
        />
      </View>
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { pointerEvents: 'none' },
  box: { position: 'absolute', top: 0, bottom: 0, right: 0, width: '56%', overflow: 'hidden' },
}))

/** The background of numbers that are shown on top of the picture. */
export const overArtStyles = themedSheet(() => ({
  ground: {
    paddingHorizontal: Spacing.one,
    borderRadius: Radius.sm,
    backgroundColor: hexToRgba(Palette.surface, 0.75),
  },
}))
