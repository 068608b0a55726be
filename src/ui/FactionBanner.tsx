/*
 * Draws the head of a screen in layers: picture or photo, tint, then a row with the back button,
 * texts and extra content. The banner comes in a full form, whose height can grow with its texts,
 * and a slim form of fixed height. In the slim form the title measures itself with invisible
 * copies, picks a size and line count, and reports upwards whether the overline has to make room.
 * The banner holds that answer, because it draws the overline itself.
 */
import { memo, type ReactNode, useEffect, useLayoutEffect, useState } from 'react'
import { Image, StyleSheet, type TextStyle, useWindowDimensions, View } from 'react-native'
import { isMinimalist } from '@/theme/appearance'
import { hexToRgba } from '@/theme/colour'
import type { FactionTheme } from '@/theme/factionThemes'
import { useFactionTheme, useTextScale } from '@/theme/ThemeProvider'
import { glowStyle, Palette, Radius, Spacing, scaledType, Type, themedSheet } from '@/theme/tokens'
import { BackButton } from './BackButton'
import { CoverImage, type CoverSource } from './CoverImage'
import { BANNER_ASPECT, type BandedImageSource } from './coverFit'
import { useHeightProps } from './measured'
import { Text } from './Text'
import { ThemedGradient } from './ThemedGradient'
import { settleStep, TITLE_SCALES, TITLE_STEPS } from './titleSteps'
import { useLayout } from './windowLayout'

/**
 * Fixed, so the texts have to adapt to the banner here, and not the other way round.
 */
const SLIM_HEIGHT = 88
/**
 * How long a slim title waits for its measurements before it has to settle with those it has.
 */
const TITLE_WAIT_MS = 600

interface FactionBannerProps {
  title: string
  overline?: string
  subtitle?: string
  /** Art that fills the banner. */
  image?: CoverSource | null
  /** A unit photo, shown at the right. */
  photo?: BandedImageSource
  /** Drawn at the right end of the text row. */
  right?: ReactNode
  showBack?: boolean
  onBack?: () => void
  /** Forces (true) or forbids (false) the slim form; when absent, banners with art are slim on tablets. */
  compact?: boolean
  /**
   * Replaces the current faction's theme, for this banner only.
   */
  theme?: FactionTheme
}

/** The head of a section's screens: title and subtitle on the faction's art. */
export function FactionBanner(props: FactionBannerProps) {
  const { title, overline, subtitle, image, photo, right, showBack = true, onBack, compact } = props
  const current = useFactionTheme()
  const theme = props.theme ?? current.faction
  const { isTablet } = useLayout()
  // Set by `SlimTitle`. The value outlives a change to the full form or to a banner with a
  // subtitle, so the overline is hidden only if `slim` and the missing subtitle are checked as
  // well.
  const [overlineDropped, setOverlineDropped] = useState(false)
  const plain = isMinimalist()
  const onArt = !!image || !!photo
  // `??` lets an explicit `false` win: art on a tablet gives a slim banner, but with
  // `compact={false}` a full one. A photo alone doesn't make the banner slim.
  const slim = compact ?? (!!image && isTablet)
  const accent = onArt ? theme.accentOnArt : theme.accent
  const shadow = onArt && styles.shadow
  // Shrink a single long word instead of breaking it.
  const oneWord = !/\s/.test(title)

  // The order of the children is the order of drawing, so the texts come last. `key={title}`
  // remounts the slim title when its text changes, which discards the line counts and the expired
  // wait of the previous title.
  return (
    <View
      style={[
        plain ? styles.plainBox : [styles.box, glowStyle(theme.accent, 14, 0.35)],
        slim ? styles.slim : image ? styles.onArt : undefined,
        !!photo && styles.photoGround,
      ]}
    >
      {image ? <CoverImage source={image} style={StyleSheet.absoluteFill} /> : null}
      {image && !slim ? <View style={styles.art} /> : null}
      {photo ? <BannerPhoto photo={photo} /> : null}
      {!plain && (
        <ThemedGradient
          style={StyleSheet.absoluteFill}
          pointerEvents="none"
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 1 }}
          locations={[0, 0.55, 1]}
          colors={[
            hexToRgba(theme.accentBright, onArt ? 0.14 : 0.42),
            hexToRgba(theme.accent, onArt ? 0.05 : 0.18),
            'transparent',
          ]}
        />
      )}
      <View style={styles.row}>
        {showBack && (
          <BackButton
            accent={theme.accent}
            ink={accent}
            ground={hexToRgba(onArt ? Palette.scrim : Palette.well, 0.5)}
            onPress={onBack}
          />
        )}
        <View style={styles.texts}>
          {overline && !(slim && !subtitle && overlineDropped) ? (
            <Text
              variant="label"
              color={accent}
              numberOfLines={1}
              adjustsFontSizeToFit
              minimumFontScale={0.8}
              style={shadow}
            >
              {overline}
            </Text>
          ) : null}
          {slim ? (
            <SlimTitle
              key={title}
              title={title}
              mayWrap={!subtitle}
              color={onArt ? Palette.onArt : Palette.text}
              shadow={onArt}
              onOverlineDropped={setOverlineDropped}
            />
          ) : (
            <Text
              variant="title"
              accessibilityRole="header"
              color={onArt ? Palette.onArt : Palette.text}
              numberOfLines={oneWord ? 1 : 2}
              adjustsFontSizeToFit={oneWord}
              minimumFontScale={0.7}
              style={shadow}
            >
              {title}
            </Text>
          )}
          {subtitle ? (
            <Text
              variant="caption"
              color={onArt ? Palette.onArtDim : Palette.textSecondary}
              numberOfLines={1}
              adjustsFontSizeToFit
              minimumFontScale={0.8}
              style={shadow}
            >
              {subtitle}
            </Text>
          ) : null}
        </View>
        {right}
      </View>
    </View>
  )
}

interface SlimTitleProps {
  title: string
  /** Whether the title may take several lines; with a subtitle below, it keeps to one. */
  mayWrap: boolean
  color: string
  shadow: boolean
  /**
   * Has to keep its identity between renders, or the memo and the layout effect of `SlimTitle` run
   * for nothing. A state setter does.
   */
  onOverlineDropped: (dropped: boolean) => void
}

/** The line count assumed at first: most titles fit at full size, and are rendered only once. */
const FITS = [1]

/**
 * A title that shrinks or wraps until it fits, on at most three lines. Hidden copies measure how many lines it needs at
 * each size.
 */
const SlimTitle = memo(function SlimTitle(props: SlimTitleProps) {
  const { title, mayWrap, color, shadow, onOverlineDropped } = props
  const textScale = useTextScale()
  const { fontScale } = useWindowDimensions()
  // Line counts by position in `TITLE_SCALES`; undefined where a size hasn't been measured yet.
  const [lineCounts, setLineCounts] = useState<(number | undefined)[]>(FITS)
  const [waited, setWaited] = useState(false)
  // Undefined as long as the measurements don't allow a decision. Until then, the title is drawn
  // with the first step.
  const index = settleStep(lineCounts, mayWrap, waited)
  const step = TITLE_STEPS[index ?? 0]!
  const settled = index !== undefined
  const { dropsOverline } = step
  // The smaller sizes are measured only if the title needs more than one line at full size. With
  // counts of [1] there is one copy; once the first count becomes 2, there is a copy for each
  // scale.
  const sizes = (lineCounts[0] ?? 1) > 1 ? TITLE_SCALES : TITLE_SCALES.slice(0, 1)

  // Runs only while no step is settled. Settling or unmounting clears the timer, so a late timeout
  // can't change a finished title.
  useEffect(() => {
    if (settled) return
    const timer = setTimeout(() => setWaited(true), TITLE_WAIT_MS)
    return () => clearTimeout(timer)
  }, [settled])
  // A layout effect, so that the overline disappears before the new title size is painted. It also
  // runs on mount, which replaces the answer left by the previous title.
  useLayoutEffect(() => onOverlineDropped(dropsOverline), [onOverlineDropped, dropsOverline])

  // Font size and line height shrink by the same factor, so `count` can divide by the line height
  // at any scale.
  const fontAt = (scale: number) =>
    scale === 1
      ? scaledType('title', textScale)
      : { fontSize: Type.title.fontSize * scale, lineHeight: Type.title.lineHeight * scale }

  const count = (position: number, height: number) => {
    // The measured height includes the system's font scale, so the line height is multiplied by it
    // too. For example, with a line height of 30 and a font scale of 1.2, a height of 72 gives 72
    // / 36 = 2 lines. Rounding absorbs fractions of a pixel.
    const lines = Math.round(height / (fontAt(TITLE_SCALES[position]!).lineHeight * fontScale))
    // An unchanged count returns the same array, so a repeated layout causes no further render.
    // Otherwise the array gets the full length: [1] with 2 lines at position 0 becomes 2 followed
    // by undefined for the other sizes.
    setLineCounts((counts) =>
      counts[position] === lines
        ? counts
        : TITLE_SCALES.map((_, at) => (at === position ? lines : counts[at])),
    )
  }

  return (
    <View>
      {sizes.map((scale, position) => (
        <Copy key={scale} title={title} font={fontAt(scale)} onHeight={(height) => count(position, height)} />
      ))}
      <Text
        variant="title"
        accessibilityRole="header"
        color={color}
        numberOfLines={mayWrap ? step.lines : 1}
        style={[fontAt(step.scale), shadow && styles.shadow]}
      >
        {title}
      </Text>
    </View>
  )
})

interface CopyProps {
  title: string
  font: TextStyle
  onHeight: (height: number) => void
}

/**
 * Lies outside the layout flow but spans the same width as the visible title, so it wraps alike
 * without adding height. It has no line limit, because its height has to reveal every line that
 * the text needs. Screen readers skip it, or they would read the title several times.
 */
const Copy = ({ title, font, onHeight }: CopyProps) => (
  <Text
    variant="title"
    style={[styles.copy, font]}
    accessibilityElementsHidden
    aria-hidden
    importantForAccessibility="no-hide-descendants"
    {...useHeightProps(onHeight)}
  >
    {title}
  </Text>
)

/** A darkened unit photo, with a gradient that hides its left edge. */
const BannerPhoto = ({ photo: { uri, onError } }: { photo: BandedImageSource }) => (
  <View style={styles.photo}>
    <ThemedGradient
      style={StyleSheet.absoluteFill}
      start={{ x: 0, y: 0 }}
      end={{ x: 1, y: 0 }}
      locations={[0, 0.25, 1]}
      colors={[0, 1, 1].map((opacity) => hexToRgba(Palette.scrim, opacity))}
    />
    <View style={styles.shown}>
      <Image source={{ uri }} resizeMode="cover" style={StyleSheet.absoluteFill} onError={onError} />
      <ThemedGradient
        style={StyleSheet.absoluteFill}
        start={{ x: 0, y: 0 }}
        end={{ x: 1, y: 0 }}
        locations={[0, 0.4, 1]}
        colors={[1, 0.3, 0.3].map((opacity) => hexToRgba(Palette.scrim, opacity))}
      />
    </View>
  </View>
)

/**
 * The numbers of `photo` and `shown` belong together with the gradient in `BannerPhoto`. In a
 * photo area 300 wide, the dark ground is opaque from 25% (75) and the picture starts at 26% (78),
 * so its hard left edge falls on solid colour. Moving one without the other would expose that
 * edge.
 */
const styles = themedSheet(() => ({
  box: {
    backgroundColor: Palette.surface,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: Palette.lineStrong,
    borderRadius: Radius.lg,
    overflow: 'hidden',
  },
  plainBox: {
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: Palette.lineStrong,
    overflow: 'hidden',
  },
  // The photo doesn't cover the left side, where the pale title needs a dark background in light mode as well.
  photoGround: { backgroundColor: Palette.scrim },
  slim: { height: SLIM_HEIGHT, justifyContent: 'center' },
  onArt: { flexDirection: 'row', alignItems: 'center' },
  // Makes the banner at least as high as the picture; long texts need more.
  art: { width: 0, paddingBottom: `${(100 * BANNER_ASPECT[1]) / BANNER_ASPECT[0]}%` },
  row: {
    flexGrow: 1,
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.three,
    padding: Spacing.three,
  },
  texts: { flex: 1, minWidth: 0 },
  shadow: { textShadowColor: '#000000', textShadowOffset: { width: 0, height: 1 }, textShadowRadius: 3 },
  copy: { position: 'absolute', left: 0, right: 0, top: 0, opacity: 0, pointerEvents: 'none' },
  photo: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    right: 0,
    width: '75%',
    maxWidth: 340,
    pointerEvents: 'none',
  },
  shown: { position: 'absolute', top: 0, bottom: 0, left: '26%', right: 0, overflow: 'hidden' },
}))
