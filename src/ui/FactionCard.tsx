/*
 * Shows one faction as a pressable card, in one of two forms chosen from the player's appearance
 * settings. The tile layers a picture, a tint in the faction's colours and the name; the row has
 * only a coloured dot and the name, and never looks up art. Both take the same props and treat
 * selection, pressing and dimming alike, so a grid doesn't need to know which form is drawn.
 */
import { StyleSheet, View } from 'react-native'
import { tg } from '@/i18n/content'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import type { FactionTheme } from '@/theme/factionThemes'
import { useAppearance } from '@/theme/ThemeProvider'
import { accentOnPage, glowStyle, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage, type CoverSource } from './CoverImage'
import { useFactionArt } from './factionArt'
import { Text } from './Text'
import { ThemedGradient } from './ThemedGradient'
import type { PressHandlers } from './wayTo'
import { useLayout } from './windowLayout'

interface FactionCardProps extends PressHandlers {
  /**
   * Supplies the name and colours, and the id under which the tile looks up art.
   */
  faction: FactionTheme
  selected?: boolean
  /** Without a width, two cards share a row. */
  width?: number
  /** Shown in place of the faction's own art. */
  image?: CoverSource | null
  /** Shows the card faded. It can still be pressed, for example to tell why the faction isn't available. */
  dimmed?: boolean
}

/** A faction in a grid of factions: its art and name, or a plain row when art is off. */
export function FactionCard(props: FactionCardProps) {
  const { look, artOn } = useAppearance()
  // Two components instead of one with branches: each has its own hooks, so the choice may change
  // between renders. The minimalist look gives a row even if art is on.
  return look === 'minimalist' || !artOn ? <FactionRow {...props} /> : <FactionTile {...props} />
}

function FactionRow(props: FactionCardProps) {
  const { faction, selected = false, onPress, onPressIn, width, dimmed = false } = props
  const { isTablet } = useLayout()
  // The row uses this adjusted accent for its dot, border and fill, while the tile uses the
  // faction's own accent.
  const accent = accentOnPage(faction.accent)
  // `disabled` is only announced to screen readers; the handlers stay attached, so a dimmed row
  // still reacts. Later styles win: a dimmed row keeps its opacity of 0.38 while pressed, instead
  // of rising to 0.85. The given width counts only on tablets, and a phone gets full-width rows.
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected, disabled: dimmed }}
      onPress={onPress}
      onPressIn={onPressIn}
      style={({ pressed }) => [
        styles.row,
        isTablet && width ? { width, flexGrow: 0, flexShrink: 0 } : styles.fullWidth,
        selected && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.12) },
        pressed && styles.pressed,
        dimmed && styles.dimmed,
      ]}
    >
      <View style={[styles.dot, { backgroundColor: accent }]} />
      <View style={styles.name}>
        <Text variant="subheading" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.85}>
          {tg(faction.name)}
        </Text>
      </View>
    </Pressable>
  )
}

/** Opacities of the two colours that tint a card: the bright accent and the accent. */
const TINTS = {
  art: { selected: [0.2, 0.09], plain: [0.12, 0.05] },
  noArt: { selected: [0.45, 0.2], plain: [0.32, 0.13] },
} as const

function FactionTile(props: FactionCardProps) {
  const { faction, selected = false, onPress, onPressIn, width, image, dimmed = false } = props
  // A hook can't be skipped, so a card with its own image passes undefined instead of the id. A
  // null image counts as none, and the faction's art is used.
  const own = useFactionArt(image ? undefined : faction.id)
  const art = image ?? own.image
  // The tint is weaker over a picture, which would otherwise lose its own colours, and stronger on
  // a selected card. A selected tile with art gets 0.2 and 0.09; an unselected one without art
  // gets 0.32 and 0.13.
  const [bright, accent] = TINTS[art ? 'art' : 'noArt'][selected ? 'selected' : 'plain']
  // The picture comes first, so that the tint and the name are drawn over it. Without art, the
  // name keeps its default colour and has no shadow, as it then stands on the tinted surface.
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected, disabled: dimmed }}
      onPress={onPress}
      onPressIn={onPressIn}
      style={({ pressed }) => [
        styles.tile,
        width ? { width, flexGrow: 0, flexShrink: 0 } : styles.shared,
        selected && { borderColor: faction.accent, ...glowStyle(faction.accent, 12, 0.5) },
        pressed && styles.pressed,
        dimmed && styles.dimmed,
      ]}
    >
      {art ? <CoverImage source={art} style={StyleSheet.absoluteFill} /> : null}
      <ThemedGradient
        style={StyleSheet.absoluteFill}
        pointerEvents="none"
        start={{ x: 0, y: 0 }}
        end={{ x: 1, y: 1 }}
        locations={[0, 0.5, 1]}
        colors={[hexToRgba(faction.accentBright, bright), hexToRgba(faction.accent, accent), 'transparent']}
      />
      <View style={[styles.name, styles.tileName]}>
        <Text
          variant="subheading"
          color={art ? Palette.onArt : undefined}
          numberOfLines={1}
          adjustsFontSizeToFit
          minimumFontScale={0.75}
          style={art ? styles.shadow : undefined}
        >
          {tg(faction.name)}
        </Text>
      </View>
    </Pressable>
  )
}

/**
 * In a wrapping row, two `shared` tiles take 96% of the width, which leaves 4% for the gap, and a
 * third moves to the next line. `flexGrow` then fills what is left, so a single last tile
 * stretches over the whole row. A wider gap than that 4% would put each tile on its own line.
 */
const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two + 2,
    minHeight: 52,
    paddingVertical: Spacing.two + 2,
    paddingHorizontal: Spacing.three,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: Radius.md,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  fullWidth: { width: '100%' },
  dot: { width: 9, height: 9, borderRadius: Radius.pill },
  name: { flex: 1, minWidth: 0 },
  tile: {
    height: 76,
    flexDirection: 'row',
    alignItems: 'center',
    backgroundColor: Palette.surface,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: Radius.md,
    borderColor: Palette.lineStrong,
    overflow: 'hidden',
  },
  shared: { flexBasis: '48%', flexGrow: 1 },
  tileName: { padding: Spacing.three },
  shadow: { textShadowColor: '#000000', textShadowOffset: { width: 0, height: 1 }, textShadowRadius: 3 },
  pressed: { opacity: 0.85 },
  dimmed: { opacity: 0.38 },
}))
