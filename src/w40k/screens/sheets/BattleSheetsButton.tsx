import { useRouter } from 'expo-router'
import { trc } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'

/** In the head of a running battle: opens the datasheets of its list. */
export function BattleSheetsButton({ accent }: { accent: string }) {
  useThemeRepaint()
  const router = useRouter()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={trc('nav', 'Battle Sheets')}
      hitSlop={12}
      onPress={() => router.push('/battle/sheets')}
      style={({ pressed }) => [
        styles.button,
        { borderColor: hexToRgba(accent, 0.5) },
        pressed && styles.pressed,
      ]}
    >
      <Icon name="datasheets" size={17} color={accent} />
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
