/*
 * Draws a square icon button whose frame and icon share one colour, chosen by whether it lies on a
 * picture. The caller's press handlers are passed straight on, and the label is given to screen
 * readers instead of being drawn.
 */
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from './Icon'
import type { PressHandlers } from './wayTo'

interface BannerButtonProps extends PressHandlers {
  icon: IconName
  label: string
  /** The banner shows a picture. */
  onArt?: boolean
}

/** A square button at the right end of a `FactionBanner` or of a page's head. */
export function BannerButton({ icon, label, onArt = false, ...press }: BannerButtonProps) {
  const { faction } = useFactionTheme()
  const ink = onArt ? faction.accentOnArt : faction.accent
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={HIT_SLOP}
      {...press}
      style={({ pressed }) => [
        styles.button,
        { borderColor: hexToRgba(ink, 0.5) },
        onArt && styles.onArt,
        pressed && styles.pressed,
      ]}
    >
      <Icon name={icon} size={17} color={ink} />
    </Pressable>
  )
}

/**
 * Enlarges the 38 by 38 button to a touch area 44 wide and 50 high. Buttons side by side need a
 * gap of 6, or their areas overlap.
 */
const HIT_SLOP = { top: 6, bottom: 6, left: 3, right: 3 }

/**
 * `pressed` is applied after `onArt`, so its fill replaces the see-through one while the button is
 * held.
 */
const styles = themedSheet(() => ({
  button: {
    width: 38,
    height: 38,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
  onArt: { backgroundColor: hexToRgba(Palette.scrim, 0.55) },
  pressed: { backgroundColor: Palette.surfaceHigh },
}))
