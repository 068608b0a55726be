import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from '@/ui/Icon'

interface BannerButtonProps {
  icon: IconName
  label: string
  onArt: boolean
  onPress: () => void
}

/** A square button in the faction's banner. */
export function BannerButton({ icon, label, onArt, onPress }: BannerButtonProps) {
  const { faction } = useFactionTheme()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={{ top: 6, bottom: 6, left: 3, right: 3 }}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        {
          borderColor: hexToRgba(faction.accent, 0.5),
          backgroundColor: pressed
            ? Palette.surfaceHigh
            : onArt
              ? hexToRgba(Palette.scrim, 0.78)
              : hexToRgba(Palette.well, 0.5),
        },
      ]}
    >
      <Icon name={icon} size={17} color={onArt ? faction.accentOnArt : faction.accent} />
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  button: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
}))
