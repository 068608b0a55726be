/*
 * Draws an army list as a card, with an optional cover picture behind its name, tags, detail, size
 * and a row of icon chips. One `Pressable` covers the whole card and lies below the texts, which
 * let touches through, so a press on a text opens the list while a press on a chip reaches only
 * the chip. Whether there is a picture decides the colours: over art, texts take the `onArt`
 * colours and a shadow. The components for the size line can't see the picture, so they are told
 * by their own `onArt`.
 */
import { Children, memo, type ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import type { FactionTheme } from '@/theme/factionThemes'
import { useAppearance, useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage, DarkPalette, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage, type CoverSource } from '@/ui/CoverImage'
import { useGameText } from '@/ui/gameText'
import { Icon, type IconName } from '@/ui/Icon'
import { IssueMark } from '@/ui/IssueMark'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { ThemedGradient } from '@/ui/ThemedGradient'
import type { PressHandlers } from '@/ui/wayTo'

/**
 * The press handlers go to the `Pressable` that covers the card, not to the chips, which have
 * their own.
 */
interface ListCardProps extends PressHandlers {
  /** The list's name as the player typed it. */
  name: string
  /** A line below the name. */
  detail: string
  /**
   * Each label is also its React key, so the labels of one card must differ.
   */
  tags: readonly string[]
  theme: FactionTheme
  image?: CoverSource
  /** The list's points or size, shown at the bottom left. */
  size: ReactNode
  /** The `CardChip`s: what can be done with the list. */
  children: ReactNode
}

/** Card of one army list among others, in any game. */
export function ListCard(props: ListCardProps) {
  const { theme, image, children } = props
  const { look } = useAppearance()
  const onArt = Boolean(image)
  const accent = onArt ? theme.accentOnArt : accentOnPage(theme.accent)
  // The minimalist look drops the tint, the coloured bar and the rounded frame, and keeps just a
  // line at the bottom. A cover picture is still drawn.
  const minimalist = look === 'minimalist'
  const tg = useGameText()
  const name = tg(props.name)
  // False without a picture; style arrays skip false, so it can be put into them as it is.
  const shadow = onArt && styles.shadow
  // Sets the width of the chip row: three chips ask for 3 × 34 = 102 and may grow to 3 × 44 = 132.
  // If 102 doesn't fit beside the size, the row wraps below it. React counts null and false as
  // children too, and a fragment as one, so what the caller passes affects the width even where
  // nothing is drawn.
  const chips = Children.count(children)

  return (
    <View style={[styles.card, !minimalist && styles.framedCard]} testID="list-card">
      {image && <CoverImage source={image} style={StyleSheet.absoluteFill} />}
      {!minimalist && (
        <>
          {onArt && (
            <ThemedGradient
              style={StyleSheet.absoluteFill}
              start={{ x: 0, y: 0 }}
              end={{ x: 1, y: 1 }}
              locations={[0, 0.55, 1]}
              colors={[hexToRgba(theme.accentBright, 0.16), hexToRgba(theme.accent, 0.06), 'transparent']}
            />
          )}
          <View style={[styles.bar, { backgroundColor: theme.accent }]} />
        </>
      )}
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={name}
        onPress={props.onPress}
        onPressIn={props.onPressIn}
        style={({ pressed }) => [
          StyleSheet.absoluteFill,
          minimalist ? styles.underline : styles.frame,
          pressed && { borderColor: hexToRgba(theme.accent, 0.6) },
        ]}
      />
      <View style={[styles.body, minimalist && styles.plainBody]}>
        <View style={styles.words}>
          <View style={styles.nameRow}>
            <Text
              variant="heading"
              color={onArt ? Palette.onArt : undefined}
              numberOfLines={2}
              style={[styles.name, shadow]}
              testID="list-name"
            >
              {name}
            </Text>
            {props.tags.map((label) => (
              <Tag key={label} label={label} color={accent} onArt={onArt} />
            ))}
          </View>
          <Text
            variant="caption"
            tone="secondary"
            color={onArt ? Palette.onArtDim : undefined}
            numberOfLines={2}
            style={shadow}
          >
            {props.detail}
          </Text>
        </View>
        <View style={styles.foot}>
          {props.size}
          <View style={[styles.chips, { flexBasis: chips * NARROW_CHIP, maxWidth: chips * WIDE_CHIP }]}>
            {children}
          </View>
        </View>
      </View>
    </View>
  )
}

interface CardSizeProps {
  icon?: IconName
  text: string
  /**
   * Must agree with whether the card has an `image`, since `ListCard` doesn't pass this on to its
   * `size`.
   */
  onArt: boolean
}

/** The size of a list whose points aren't counted. */
export function CardSize({ icon, text, onArt }: CardSizeProps) {
  const quiet = onArt ? Palette.onArtDim : Palette.textSecondary
  return (
    <View style={styles.size}>
      {icon && <Icon name={icon} size={15} color={quiet} />}
      <Text variant="mono" color={quiet} style={onArt && styles.shadow}>
        {text}
      </Text>
    </View>
  )
}

interface CardPointsProps {
  points: number
  pointsLimit: number
  onArt: boolean
}

export function ListCardPoints({ points, pointsLimit, onArt }: CardPointsProps) {
  const quiet = onArt ? Palette.onArtDim : Palette.textSecondary
  const shadow = onArt && styles.shadow
  // Reaching the limit exactly is allowed: 2000 of 2000 is not over, 2005 of 2000 is.
  const over = points > pointsLimit
  // Only the points themselves turn to the danger colour; the limit after them stays quiet. Over a
  // picture, the danger colour comes from the dark palette in either theme.
  const line = (
    <Text variant="mono" color={quiet} style={[styles.points, shadow]}>
      <Text
        variant="stat"
        color={over ? (onArt ? DarkPalette.danger : Palette.danger) : onArt ? Palette.onArt : undefined}
        style={shadow}
      >
        {points}
      </Text>
      {` ${tr('/ {pointsLimit} pts', { pointsLimit })}`}
    </Text>
  )
  // Within the limit, the bare text is enough; the wrapping row is needed only to put the error
  // mark beside it.
  if (!over) return line
  return (
    <View style={styles.size}>
      <IssueMark severity="error" />
      {line}
    </View>
  )
}

interface CardChipProps {
  icon: IconName
  label: string
  /**
   * Pass the same function from render to render where possible: a new one makes `memo` draw the
   * chip again.
   */
  onPress: () => void
  /**
   * Colour of the icon alone; without it, the icon has the colour used over art, as the chip's
   * ground is dark.
   */
  color?: string
  /** Looks disabled, but explains itself when pressed. */
  dim?: boolean
  /** Makes the chip a switch; this is its state. */
  checked?: boolean
}

/**
 * `memo` skips the chip while its props are the same, and a change of theme doesn't alter them, so
 * the chip calls `useThemeRepaint` itself.
 */
export const CardChip = memo(function CardChip({ icon, label, onPress, color, dim, checked }: CardChipProps) {
  useThemeRepaint()
  return (
    <Pressable
      accessibilityRole={checked === undefined ? 'button' : 'switch'}
      accessibilityState={checked === undefined ? undefined : { checked }}
      accessibilityLabel={label}
      hitSlop={CHIP_SLOP}
      onPress={onPress}
      style={styles.chipReach}
    >
      {({ pressed }) => (
        <View style={[styles.chip, pressed && styles.pressedChip, dim && styles.dim]}>
          <Icon name={icon} size={15} color={color ?? Palette.onArt} />
        </View>
      )}
    </Pressable>
  )
})

/**
 * Brings the touch height to 7 + 30 + 7 = 44. Nothing is added at the sides, because the chips'
 * touch areas already adjoin there and would overlap.
 */
const CHIP_SLOP = { top: 7, bottom: 7, left: 0, right: 0 }
/** Width of each chip's touch area: as wide as a finger needs, if the card has the room. */
const [NARROW_CHIP, WIDE_CHIP] = [34, 44]
/** The dark theme's colour, since the chips are dark in the light theme, too. */
export const DANGER_CHIP_COLOUR = DarkPalette.danger

/**
 * The `pointerEvents` values work as a set: `box-none` on the body, foot and chip row lets touches
 * on their empty parts fall through to the card's `Pressable`, and `none` does so for the texts. A
 * container without them would block presses on the card. The 5 added to the body's left padding
 * is the width of `bar`, so change both together.
 */
const styles = themedSheet(() => ({
  card: { overflow: 'hidden' },
  framedCard: { borderRadius: Radius.md, backgroundColor: Palette.surface },
  frame: { borderWidth: StyleSheet.hairlineWidth, borderRadius: Radius.md, borderColor: Palette.lineStrong },
  underline: { borderBottomWidth: StyleSheet.hairlineWidth, borderColor: Palette.lineStrong },
  bar: { position: 'absolute', top: 0, bottom: 0, left: 0, width: 5 },
  body: {
    gap: Spacing.two,
    paddingVertical: Spacing.twoAndHalf,
    paddingRight: Spacing.twoAndHalf,
    paddingLeft: Spacing.three + 5,
    pointerEvents: 'box-none',
  },
  plainBody: { paddingLeft: Spacing.two + 3, paddingRight: 0 },
  words: { gap: Spacing.one, pointerEvents: 'none' },
  nameRow: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.two },
  name: { flexShrink: 1 },
  foot: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: Spacing.two,
    pointerEvents: 'box-none',
  },
  size: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one, pointerEvents: 'none' },
  points: { pointerEvents: 'none' },
  chips: { flexGrow: 1, flexDirection: 'row', marginLeft: 'auto', pointerEvents: 'box-none' },
  chipReach: { flex: 1, alignItems: 'flex-end' },
  chip: {
    width: 30,
    height: 30,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: Radius.pill,
    backgroundColor: hexToRgba(Palette.scrim, 0.7),
  },
  pressedChip: { backgroundColor: Palette.scrim },
  dim: { opacity: 0.4 },
  shadow: { textShadowColor: '#000000', textShadowOffset: { width: 0, height: 1 }, textShadowRadius: 4 },
}))
