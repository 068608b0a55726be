import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { FontFamily, Radius, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

interface StatChipProps {
  text: string
  /** Set for a chip that labels the ones after it. */
  strong?: boolean
  /** Defaults to the accent. */
  tint?: string
}

/** One characteristic in a row of an army sheet. */
export function StatChip({ text, strong = false, tint }: StatChipProps) {
  const { accent } = useFactionTheme().faction
  const colour = tint ?? accent
  return (
    <Text
      variant="caption"
      tone={strong ? 'primary' : 'secondary'}
      style={[
        styles.chip,
        {
          borderColor: hexToRgba(colour, strong ? 0.55 : 0.3),
          backgroundColor: hexToRgba(colour, strong ? 0.14 : 0.07),
        },
      ]}
    >
      {text}
    </Text>
  )
}

const styles = themedSheet(() => ({
  chip: {
    paddingHorizontal: 5,
    paddingVertical: 1,
    borderWidth: 1,
    borderRadius: Radius.xs,
    fontFamily: FontFamily.mono,
    fontSize: 11,
    lineHeight: 15,
  },
}))
