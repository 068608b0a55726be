/*
 * Draws a banner with a title, a subtitle and, where given, a picture and a chip in the corner.
 * Whether there is a picture to show decides most of the look: height, text colours, text shadow,
 * gradient strength and the chip's background all follow from `art`. The presence of `onPress`
 * alone decides whether the card acts as a button.
 */
import { type ImageSourcePropType, Pressable, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage } from '@/ui/CoverImage'
import { Text } from '@/ui/Text'
import { ThemedGradient } from '@/ui/ThemedGradient'

interface SystemCardProps {
  title: string
  /**
   * Each ' · ' in it gets a no-break space before the dot, so a line may break after a dot but
   * doesn't begin with one.
   */
  sub: string
  image?: ImageSourcePropType
  tint: string
  tintBright: string
  chip?: string
  /**
   * Has an effect only together with `chip`, as the dot is drawn inside it.
   */
  chipDot?: boolean
  rounded?: boolean
  /**
   * Without it the card is disabled, has no button role and is read out as the current game
   * system.
   */
  onPress?: () => void
}

/**
 * The gradient runs from the top left corner to the bottom right one, in fractions of the card's
 * size.
 */
const START = { x: 0, y: 0 }
const END = { x: 1, y: 1 }

/** The banner of a game system; the one in use has no press. */
export function SystemCard({
  title,
  sub,
  image,
  tint,
  tintBright,
  chip,
  chipDot,
  rounded,
  onPress,
}: SystemCardProps) {
  const { plain } = useFactionTheme()
  // A plain theme drops the picture even when one is given, so everything below asks `art`, not
  // `image`. Over a picture the two tints have an opacity of 0.14 and 0.05, so that it shows
  // through; without one they have 0.42 and 0.18.
  const art = plain ? undefined : image
  const shadow = art ? styles.shadow : undefined
  return (
    <Pressable
      disabled={!onPress}
      onPress={onPress}
      accessibilityRole={onPress ? 'button' : undefined}
      accessibilityLabel={
        onPress ? tr('Switch to {title}', { title }) : tr('{title}, current game system', { title })
      }
      style={({ pressed }) => [
        styles.card,
        art ? styles.withArt : styles.plain,
        rounded && styles.rounded,
        pressed && styles.pressed,
      ]}
    >
      {art ? <CoverImage source={art} style={styles.fill} /> : null}
      <ThemedGradient
        colors={[hexToRgba(tintBright, art ? 0.14 : 0.42), hexToRgba(tint, art ? 0.05 : 0.18), 'transparent']}
        locations={[0, 0.55, 1]}
        start={START}
        end={END}
        style={styles.fill}
      />
      <View style={[styles.texts, chip ? styles.besideChip : undefined]}>
        <Text
          variant="title"
          numberOfLines={1}
          adjustsFontSizeToFit
          minimumFontScale={0.7}
          color={art ? Palette.onArt : undefined}
          style={shadow}
        >
          {title}
        </Text>
        <Text
          variant="bodySm"
          numberOfLines={2}
          tone="secondary"
          color={art ? Palette.onArtDim : undefined}
          style={shadow}
        >
          {sub.replaceAll(' · ', '\u00a0· ')}
        </Text>
      </View>
      {chip ? (
        <View
          style={[styles.chip, art ? styles.chipOnArt : undefined, { borderColor: hexToRgba(tint, 0.65) }]}
        >
          {chipDot ? <View style={[styles.dot, { backgroundColor: tintBright }]} /> : null}
          <Text variant="label" color={art ? Palette.onArt : tintBright}>
            {chip}
          </Text>
        </View>
      ) : null}
    </Pressable>
  )
}

/**
 * `withArt` fixes the height, while `plain` only sets a minimum, so that longer text can make the
 * card taller. The chip is positioned absolutely and takes no room in the layout, so `besideChip`
 * keeps 96 free for it on the right; without that the text could run under it.
 */
const styles = themedSheet(() => ({
  card: { justifyContent: 'center', overflow: 'hidden', paddingHorizontal: Spacing.three },
  withArt: { height: 96 },
  plain: { minHeight: 64, paddingVertical: Spacing.three },
  rounded: { borderRadius: Radius.md, borderWidth: 1, borderColor: Palette.line },
  pressed: { opacity: 0.85 },
  fill: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0 },
  texts: { gap: Spacing.half },
  besideChip: { marginRight: 96 },
  shadow: { textShadowColor: '#000000', textShadowRadius: 6, textShadowOffset: { width: 0, height: 1 } },
  chip: {
    position: 'absolute',
    top: Spacing.two,
    right: Spacing.two,
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.one,
    paddingHorizontal: Spacing.two,
    paddingVertical: 3,
    borderWidth: 1,
    borderRadius: Radius.pill,
    backgroundColor: hexToRgba(Palette.well, 0.62),
  },
  chipOnArt: { backgroundColor: hexToRgba(Palette.scrim, 0.62) },
  dot: { width: 6, height: 6, borderRadius: 3 },
}))
