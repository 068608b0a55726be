/*
 * Draws the picture buttons that lead to an army's sheet or to another tool. `ArmyRefButton` and
 * `FeatureRefButton` choose the picture, height and padding, and pass the rest on to
 * `PictureButton`. That one holds the shared drawing: it stacks art, tints and text, and adapts
 * the text colours to whether there is art and to the theme's mode.
 */
import { StyleSheet, View, type ViewStyle } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { getFactionBanner } from '@/theme/banners'
import { hexToRgba } from '@/theme/colour'
import { accentForMode } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage, type CoverSource } from '@/ui/CoverImage'
import type { HoldHandlers } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { ThemedGradient } from '@/ui/ThemedGradient'
import type { PressHandlers } from '@/ui/wayTo'

interface Look {
  accent: string
  accentBright: string
  title: string
  sub?: string
}

interface ArmyRefButtonProps extends Look, PressHandlers {
  /**
   * Selects the banner that is used when no `image` is given.
   */
  factionId?: string
  /** A second line of text, if there is room for it. */
  sub2?: string
  disabled?: boolean
  /** Reduces the button's height, for a bar at the foot of a page. `dense` reduces it further. */
  compact?: boolean
  dense?: boolean
  /** Replaces the faction's art. */
  image?: CoverSource
}

/**
 * Minimum heights, not fixed ones: a button can still grow with its content.
 */
const HEIGHT = { full: 88, compact: 54, dense: 46 }

/** Button that opens an army's sheet. */
export function ArmyRefButton(props: ArmyRefButtonProps) {
  const { factionId, image, sub2, disabled = false, compact = false, dense = false, ...look } = props
  // `dense` wins over `compact`, so a button with both is at least 46 high. The narrower padding
  // and the loss of the second line depend on `compact` alone, so `dense` should be passed
  // together with it.
  const height = dense ? HEIGHT.dense : compact ? HEIGHT.compact : HEIGHT.full
  return (
    <PictureButton
      {...look}
      image={image ?? getFactionBanner(factionId)}
      disabled={disabled}
      sub2={compact ? undefined : sub2}
      style={{ flex: 1, minHeight: height, paddingHorizontal: compact ? Spacing.two + 2 : Spacing.three }}
    />
  )
}

interface FeatureRefButtonProps extends Look, PressHandlers {
  img?: CoverSource
  /** Handlers for the long press that lifts the button's section to move it. */
  hold?: HoldHandlers
}

/** A full-width button that opens another tool of the app, such as Threat Range. */
export const FeatureRefButton = ({ img, ...props }: FeatureRefButtonProps) => (
  <PictureButton {...props} image={img} style={{ minHeight: 96, paddingHorizontal: Spacing.three }} />
)

interface PictureButtonProps extends Look, PressHandlers {
  image?: CoverSource
  disabled?: boolean
  hold?: HoldHandlers
  sub2?: string
  /**
   * Applied after the shared button style, so it can override it. The border colour comes later
   * still and can't be changed from here.
   */
  style: ViewStyle
}

function PictureButton(props: PictureButtonProps) {
  const { accent, accentBright, title, sub, image, disabled = false, hold, style, sub2 } = props
  const { mode } = useFactionTheme()
  // Over art in light mode the title takes a colour made for pictures. In all other cases it takes
  // the accent, adjusted to the mode.
  const ink = image && mode === 'light' ? Palette.onArt : accentForMode(accent, mode)
  const dim = image ? Palette.onArtDim : Palette.textSecondary
  // The shadow keeps text legible over a picture; on the plain surface it isn't needed.
  const shadow = image ? styles.shadow : undefined
  // Later children are drawn over earlier ones, so the order matters: art, a scrim that darkens
  // from 0.25 to 0.8, the accent tint, the bar, then the text. The tint is weaker over art, 0.24
  // instead of 0.36 at its start, so that the picture shows through. The `hold` handlers are
  // spread first, which lets the button's own press handlers and state take precedence.
  return (
    <Pressable
      {...hold}
      accessibilityRole="button"
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPressIn={props.onPressIn}
      onPress={props.onPress}
      style={({ pressed }) => [
        styles.button,
        style,
        { borderColor: hexToRgba(accent, pressed ? 0.9 : 0.45) },
      ]}
    >
      {image && <CoverImage source={image} style={StyleSheet.absoluteFill} />}
      {image && (
        <ThemedGradient
          colors={[hexToRgba(Palette.scrim, 0.25), hexToRgba(Palette.scrim, 0.8)]}
          style={StyleSheet.absoluteFill}
        />
      )}
      <ThemedGradient
        colors={[
          hexToRgba(accentBright, image ? 0.24 : 0.36),
          hexToRgba(accent, image ? 0.1 : 0.2),
          'transparent',
        ]}
        start={{ x: 0, y: 0 }}
        end={{ x: 1, y: 1 }}
        style={StyleSheet.absoluteFill}
      />
      <View style={[styles.bar, { backgroundColor: accent }]} />
      <View style={disabled && styles.disabled}>
        <Text variant="subheading" color={ink} numberOfLines={1} style={shadow}>
          {title}
        </Text>
        {[sub, sub2].map(
          (line, at) =>
            line && (
              <Text key={at} variant="caption" color={dim} numberOfLines={1} style={shadow}>
                {line}
              </Text>
            ),
        )}
      </View>
    </Pressable>
  )
}

/**
 * `overflow: 'hidden'` clips the art and gradients, which fill the whole button, to its rounded
 * corners. `disabled` fades only the text, since it is set on the inner view.
 */
const styles = themedSheet(() => ({
  button: {
    justifyContent: 'center',
    overflow: 'hidden',
    borderWidth: 1,
    borderRadius: Radius.md,
    backgroundColor: Palette.surface,
  },
  bar: { position: 'absolute', top: 0, bottom: 0, left: 0, width: 3 },
  shadow: { textShadowColor: '#000000', textShadowOffset: { width: 0, height: 1 }, textShadowRadius: 3 },
  disabled: { opacity: 0.5 },
}))
