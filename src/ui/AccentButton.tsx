/*
 * Draws a text button in three variants and two sizes, coloured by the faction theme or by a
 * colour from the caller. The colours are worked out first from variant, mode and disabled state,
 * and then layered over the themed style sheet, where later entries win. Since `style` comes last,
 * a caller can override anything set before it.
 */
import type { ReactNode } from 'react'
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { textZoom } from '@/platform/textZoom'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, glowStyle, inkOn, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from './Text'
import type { PressHandlers } from './wayTo'

interface AccentButtonProps extends Partial<PressHandlers> {
  title: string
  variant?: 'solid' | 'outline' | 'ghost'
  size?: 'md' | 'sm'
  /** Drawn before the label. */
  left?: ReactNode
  fullWidth?: boolean
  disabled?: boolean
  /** For a group in which one button is chosen: whether this button is the chosen one. */
  selected?: boolean
  /**
   * Replaces both faction accents, the plain one used for fill and frame and the bright one used
   * for the label.
   */
  accentColor?: string
  accessibilityLabel?: string
  style?: StyleProp<ViewStyle>
  testID?: string
}

/**
 * Widens the touch area beyond the drawn edges. Small buttons reach 6 to each side, so two in a
 * row need a gap of 12 to keep their areas apart.
 */
const HIT_SLOP = { md: { top: 4, bottom: 4 }, sm: { top: 12, bottom: 12, left: 6, right: 6 } }

export function AccentButton(props: AccentButtonProps) {
  const { title, onPress, variant = 'solid', size = 'md', left, fullWidth, disabled = false, style } = props
  const { faction, mode, look } = useFactionTheme()
  const base = accentOnPage(props.accentColor ?? faction.accent)
  // Half-faded colours are hard to tell from full ones on a light page, so a disabled button gets its own colours
  // there.
  const statedOff = disabled && mode === 'light'
  // With enlarged text the limit goes on the button, its row and the label alike, since a long
  // word could push out of whichever one lacked it. Otherwise this is `false`, which style arrays
  // ignore.
  const within = textZoom() > 1 && styles.within
  const solid = variant === 'solid'

  // This colour suits outline and ghost, which have little or no fill. The disabled case is tested
  // before the solid one because `statedOff` replaces the accent fill, and ink chosen for that
  // accent might not be readable on the new one.
  let labelColour = accentOnPage(props.accentColor ?? faction.accentBright)
  if (statedOff) labelColour = Palette.textMuted
  else if (solid) labelColour = inkOn(base)

  // Runs again whenever the pressed state changes. Its result comes before `statedOff` in the
  // style list, so the background and border given there win over these.
  const fill = (pressed: boolean): ViewStyle | ViewStyle[] => {
    if (variant === 'outline') {
      return {
        borderWidth: 1,
        borderColor: hexToRgba(base, 0.6),
        backgroundColor: hexToRgba(base, pressed ? 0.18 : 0.08),
      }
    }
    // Only the ghost variant gets here.
    if (!solid) return { backgroundColor: pressed ? Palette.surfaceHigh : 'transparent' }
    // A disabled button in dark mode keeps its glow, faded with the rest by the opacity of
    // `styles.disabled`.
    const glows = !pressed && !statedOff && look !== 'minimalist'
    return [{ backgroundColor: base }, glows ? glowStyle(base, 12, 0.5) : {}]
  }

  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={props.accessibilityLabel}
      accessibilityState={{ disabled, selected: props.selected }}
      disabled={disabled}
      hitSlop={HIT_SLOP[size]}
      onPress={onPress}
      onPressIn={props.onPressIn}
      style={({ pressed }) => [
        styles.button,
        size === 'sm' && styles.small,
        fullWidth && styles.fullWidth,
        fill(pressed),
        within,
        pressed && styles.pressed,
        disabled && (statedOff ? styles.statedOff : styles.disabled),
        style,
      ]}
      testID={props.testID}
    >
      <View style={[styles.content, within]}>
        {left}
        <Text
          variant={size === 'md' ? 'subheading' : 'label'}
          color={labelColour}
          style={[styles.label, { letterSpacing: size === 'md' ? 1.5 : 1 }, within]}
        >
          {title}
        </Text>
      </View>
    </Pressable>
  )
}

/**
 * Vertical padding follows density: `Spacing.three` is 10 when compact and 16 when comfortable,
 * which gives 8 and 14.
 */
const styles = themedSheet(() => ({
  button: {
    paddingVertical: Spacing.three - 2,
    paddingHorizontal: Spacing.four,
    borderRadius: Radius.sm,
    alignItems: 'center',
    justifyContent: 'center',
  },
  small: { paddingVertical: Spacing.one, paddingHorizontal: Spacing.two },
  fullWidth: { alignSelf: 'stretch' },
  pressed: { transform: [{ scale: 0.98 }] },
  disabled: { opacity: 0.4 },
  statedOff: {
    backgroundColor: Palette.surfaceHigh,
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    shadowOpacity: 0,
    elevation: 0,
  },
  content: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: Spacing.two },
  label: { textTransform: 'uppercase', textAlign: 'center', flexShrink: 1 },
  /** Break words that are wider than the button, so that they don't overlap the next button. */
  within: { maxWidth: '100%', minWidth: 0 },
}))
