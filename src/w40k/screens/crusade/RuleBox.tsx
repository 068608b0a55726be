/*
 * Draws one rule in a frame and shares its row and text styles with the other Crusade sheets.
 * Those sheets use `row` and `texts` without the frame, so a change to the styles here reaches
 * them too.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text, type TextTone } from '@/ui/Text'

interface RuleBoxProps {
  name: string
  /** Text at the end of the line with the name. */
  right?: string
  rightTone?: TextTone
  /** Colour of the frame. */
  colour?: string
  children?: ReactNode
}

/** A Crusade rule in a frame: its name, with the details below. */
export function RuleBox({ name, right, rightTone = 'accent', colour, children }: RuleBoxProps) {
  useThemeRepaint()
  // React Native skips `false` in a style array and lets later entries win, so a given `colour`
  // replaces the default border at half opacity.
  return (
    <View style={[ruleBoxStyles.box, colour !== undefined && { borderColor: hexToRgba(colour, 0.5) }]}>
      <View style={ruleBoxStyles.row}>
        <Text variant="subheading" style={ruleBoxStyles.texts}>
          {name}
        </Text>
        {right !== undefined && (
          <Text variant="stat" tone={rightTone}>
            {right}
          </Text>
        )}
      </View>
      {children}
    </View>
  )
}

/**
 * In `texts`, `minWidth: 0` lets a long name shrink instead of pushing out what follows it.
 */
export const ruleBoxStyles = themedSheet(() => ({
  box: {
    gap: Spacing.one + 2,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    borderRadius: Radius.sm,
    backgroundColor: Palette.well,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  texts: { flex: 1, minWidth: 0 },
}))
