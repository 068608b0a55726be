/*
 * Draws a pressable banner for one side of the attack, with its role, title and optional subtitle.
 * The faction's picture decides most of the styling: with one, the texts take colours meant for
 * dark art and get a shadow; without one, they use the page's own colours. The layers are stacked
 * by their order in the markup: picture, scrim, gradient, then texts and button.
 */
import { StyleSheet, View } from 'react-native'
import { joinWithColon } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { Factions, themeForMode } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage } from '@/ui/CoverImage'
import { useFactionArt } from '@/ui/factionArt'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { ThemedGradient } from '@/ui/ThemedGradient'
import type { PressHandlers } from '@/ui/wayTo'

/**
 * The press handlers inherited here aren't named by the component; they are collected in its rest
 * parameter and spread onto the Pressable.
 */
interface ArtHeaderProps extends PressHandlers {
  factionId?: string
  /**
   * Chooses the icon beside the role: battle for the attacking side, shield for the other.
   */
  attacks: boolean
  role: string
  title: string
  subtitle?: string
  /** Set if the title asks the player to choose something. */
  dim: boolean
}

/** The unit on a side, over the picture of its faction. A tap chooses another unit. */
export function ArtHeader({ factionId, attacks, role, title, subtitle, dim, ...press }: ArtHeaderProps) {
  // These accents come from the theme in use, not from factionId. The gradient and the button's
  // border therefore keep the app's colours even if the side belongs to another faction.
  const { accent, accentBright, accentOnArt } = useFactionTheme().faction
  // Stays undefined without an id or for an id that Factions doesn't list; the text over a picture
  // then falls back to accentOnArt.
  const own = factionId ? Factions[factionId] : undefined
  const { image } = useFactionArt(factionId)
  // The shadow keeps the texts legible over a picture, and is left out on the plain surface.
  const shadow = image ? styles.shadow : undefined
  // The picture is dark even in light mode.
  const onArt = own ? themeForMode(own, 'dark').accentBright : accentOnArt
  // Colours the role, its icon and the chevron. Over a picture it is the side's own bright accent
  // in its dark variant; on the bare surface it is the app's accent, adapted to the page.
  const ink = image ? onArt : accentOnPage(accent)
  // The gradient is weaker over a picture, starting at an opacity of 0.14 instead of 0.32, so that
  // it tints the art without hiding it. It ignores pointer events because it covers the whole
  // header.
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={joinWithColon(role, title)}
      {...press}
      style={({ pressed }) => [styles.header, pressed && styles.pressed]}
    >
      {image && <CoverImage source={image} style={StyleSheet.absoluteFill} />}
      {image && <View style={[StyleSheet.absoluteFill, styles.scrim]} />}
      <ThemedGradient
        colors={[
          hexToRgba(accentBright, image ? 0.14 : 0.32),
          hexToRgba(accent, image ? 0.05 : 0.13),
          'transparent',
        ]}
        locations={[0, 0.55, 1]}
        start={{ x: 0, y: 0 }}
        end={{ x: 1, y: 1 }}
        pointerEvents="none"
        style={StyleSheet.absoluteFill}
      />
      <View style={styles.texts}>
        <View style={styles.role}>
          <Icon name={attacks ? 'battle' : 'shield'} size={12} color={ink} />
          <Text variant="label" color={ink} numberOfLines={1} style={shadow}>
            {role}
          </Text>
        </View>
        <Text
          variant="title"
          color={image ? Palette.onArt : undefined}
          numberOfLines={1}
          adjustsFontSizeToFit
          minimumFontScale={0.65}
          style={[shadow, dim && styles.dim]}
        >
          {title}
        </Text>
        {subtitle !== undefined && (
          <Text
            variant="caption"
            tone="secondary"
            color={image ? Palette.onArtDim : undefined}
            numberOfLines={2}
            style={shadow}
          >
            {subtitle}
          </Text>
        )}
      </View>
      <View
        style={[styles.button, image ? styles.onArt : undefined, { borderColor: hexToRgba(accent, 0.5) }]}
      >
        <Icon name="chevron-down" size={16} color={ink} />
      </View>
    </Pressable>
  )
}

/**
 * The header clips its absolutely filled layers with overflow hidden. In texts, minWidth 0 lets
 * the column shrink below its content's width, so a long title is scaled down or cut instead of
 * pushing the button out.
 */
const styles = themedSheet(() => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 88,
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.two,
    overflow: 'hidden',
    backgroundColor: Palette.surface,
  },
  pressed: { opacity: 0.85 },
  scrim: { backgroundColor: hexToRgba(Palette.scrim, 0.35) },
  texts: { flex: 1, minWidth: 0 },
  role: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one + 2 },
  shadow: { textShadowColor: '#000000', textShadowOffset: { width: 0, height: 1 }, textShadowRadius: 3 },
  dim: { opacity: 0.7 },
  button: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: Radius.sm,
  },
  onArt: { backgroundColor: hexToRgba(Palette.scrim, 0.5) },
}))
