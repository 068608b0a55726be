import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { Icon } from '../Icon'
import { useLayoutLock } from './arrangementPrefs'

interface LayoutLockButtonProps {
  accent: string
  /** Colour of the padlock while the layout is unlocked, instead of the muted default. For a header with a picture. */
  ink?: string
  /** Adds a dark background, for a button on a picture. */
  backing?: boolean
}

/** The button that locks the parts of a screen in place, for the screen's header. */
export function LayoutLockButton({ accent, ink, backing = false }: LayoutLockButtonProps) {
  useThemeRepaint()
  const [layoutLocked, setLayoutLocked] = useLayoutLock()
  const face = backing ? hexToRgba(Palette.scrim, 0.55) : 'transparent'
  return (
    <Pressable
      accessibilityRole="switch"
      accessibilityState={{ checked: layoutLocked }}
      accessibilityLabel={tr('Lock Layout')}
      hitSlop={12}
      onPress={() => setLayoutLocked(!layoutLocked)}
      style={({ pressed }) => [
        styles.button,
        {
          borderColor: hexToRgba(accent, layoutLocked ? 0.8 : 0.5),
          backgroundColor: layoutLocked ? hexToRgba(accent, 0.18) : face,
        },
        pressed && styles.pressed,
      ]}
    >
      <Icon
        name={layoutLocked ? 'lock' : 'lock-open'}
        size={17}
        color={layoutLocked ? accent : (ink ?? Palette.textMuted)}
      />
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  button: {
    width: 38,
    height: 38,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
  pressed: { backgroundColor: Palette.surfaceHigh },
}))
