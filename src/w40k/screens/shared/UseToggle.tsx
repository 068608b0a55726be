import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

interface UseToggleProps {
  /** Of the ability or the piece of wargear. */
  name: string
  used: boolean
  /** This phone may change the mark. */
  writes: boolean
  /** How often it can be used: once per … */
  per: 'battle' | 'round' | 'turn'
  accent: string
  onPress: () => void
}

/** Marks what can be used once as used, and takes the mark back. */
export function UseToggle({ name, used, writes, per, accent, onPress }: UseToggleProps) {
  useThemeRepaint()
  const ability = tg(name)
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected: used, disabled: !writes }}
      accessibilityLabel={
        used
          ? tr('{name} is used. Tap to restore it.', { name: ability })
          : tr('Mark {name} used', { name: ability })
      }
      disabled={!writes}
      onPress={onPress}
      style={[styles.button, used && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.16) }]}
    >
      <Text variant="label" tone={used ? 'accent' : 'muted'}>
        {wordsFor(used, writes, per)}
      </Text>
    </Pressable>
  )
}

function wordsFor(used: boolean, writes: boolean, per: UseToggleProps['per']): string {
  if (writes && !used) return tr('MARK USED')
  switch (per) {
    case 'round':
      return writes ? tr('USED THIS ROUND - TAP TO RESTORE') : tr('USED THIS ROUND')
    case 'turn':
      return writes ? tr('USED THIS TURN - TAP TO RESTORE') : tr('USED THIS TURN')
    default:
      return writes ? tr('USED - TAP TO RESTORE') : tr('USED')
  }
}

const styles = themedSheet(() => ({
  button: {
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: 36,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
}))
