import { use } from 'react'
import { StyleSheet, View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage, type CoverSource } from '../CoverImage'
import { OwnPicturesContext } from '../factionArt'
import { Icon, type IconName } from '../Icon'
import { Text } from '../Text'
import { ThemedGradient } from '../ThemedGradient'
import type { PressHandlers } from '../wayTo'

export interface HQBannerProps extends Partial<PressHandlers> {
  title: string
  sub: string
  art?: CoverSource
  /** A key of `basics/photoKeys`: lets the player choose their own picture for the banner. */
  artKey?: string
  tint: string
  tintBright: string
  /**
   * A higher banner, as for the active army list. Its title may take two lines, and is below `chip` instead of beside
   * it.
   */
  tall?: boolean
  rounded?: boolean
  /** At the top right. */
  chip?: { label: string; dot?: boolean; icon?: IconName }
  accessibilityLabel?: string
}

/** A title on a picture, or on a coloured band if there is no picture. */
export function HQBanner(props: HQBannerProps) {
  const { title, sub, tint, tintBright, tall = false, rounded, chip, artKey, onPress } = props
  const { plain } = useFactionTheme()
  const { ArtButton } = use(OwnPicturesContext)
  const art = plain ? undefined : props.art
  const onArt = Boolean(art)
  const shadow = onArt && styles.shadow
  return (
    <View>
      <Pressable
        disabled={!onPress}
        onPressIn={props.onPressIn}
        onPress={onPress}
        accessibilityRole={onPress && 'button'}
        accessibilityLabel={props.accessibilityLabel}
        style={({ pressed }) => [
          styles.banner,
          onArt ? styles.art : styles.plain,
          tall && (onArt ? styles.tallArt : styles.tallPlain),
          rounded && styles.rounded,
          pressed && styles.pressed,
        ]}
      >
        {art && <CoverImage source={art} style={StyleSheet.absoluteFill} />}
        <ThemedGradient
          colors={[
            hexToRgba(tintBright, onArt ? 0.14 : 0.42),
            hexToRgba(tint, onArt ? 0.05 : 0.18),
            'transparent',
          ]}
          locations={[0, 0.55, 1]}
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 1 }}
          style={StyleSheet.absoluteFill}
        />
        <View
          style={[
            styles.texts,
            chip ? (tall ? styles.belowChip : styles.besideChip) : undefined,
            artKey !== undefined && (tall || !chip) && styles.besideButton,
          ]}
        >
          <Text
            variant="title"
            numberOfLines={tall ? 2 : 1}
            adjustsFontSizeToFit
            minimumFontScale={tall ? 0.6 : 0.7}
            color={onArt ? Palette.onArt : undefined}
            style={shadow}
          >
            {title}
          </Text>
          <Text
            variant="bodySm"
            numberOfLines={2}
            tone="secondary"
            color={onArt ? Palette.onArtDim : undefined}
            style={shadow}
          >
            {/* Keeps a line from beginning with the dot. */}
            {sub.replaceAll(' · ', '\u00a0· ')}
          </Text>
        </View>
        {chip && (
          <View style={[styles.chip, onArt && styles.chipOnArt, { borderColor: hexToRgba(tint, 0.65) }]}>
            {chip.dot && <View style={[styles.dot, { backgroundColor: tintBright }]} />}
            <Text variant="label" color={onArt ? Palette.onArt : tintBright}>
              {chip.label}
            </Text>
            {chip.icon && <Icon name={chip.icon} size={12} color={onArt ? Palette.onArt : tintBright} />}
          </View>
        )}
      </Pressable>
      {artKey !== undefined && (
        <ArtButton artKey={artKey} title={title} tint={tint} tintBright={tintBright} onArt={onArt} />
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  banner: { justifyContent: 'center', overflow: 'hidden', paddingHorizontal: Spacing.three },
  art: { minHeight: 96, paddingVertical: Spacing.two },
  plain: { minHeight: 64, paddingVertical: Spacing.three },
  tallArt: { minHeight: 120 },
  tallPlain: { minHeight: 72 },
  rounded: { borderRadius: Radius.md, borderWidth: 1, borderColor: Palette.line },
  pressed: { opacity: 0.85 },
  texts: { gap: Spacing.half },
  besideChip: { marginRight: 96 },
  belowChip: { marginTop: 26 },
  besideButton: { marginRight: 48 },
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
