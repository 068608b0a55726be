import { type StyleProp, View, type ViewStyle } from 'react-native'
import { TextScales } from '@/theme/appearance'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useTextScale } from '@/theme/ThemeProvider'
import { Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from './Text'

interface FigureProps {
  label: string
  value: number | string
  tone?: 'accent' | 'danger'
  style?: StyleProp<ViewStyle>
}

/** One of several numbers side by side, each over its name. */
export const Figure = ({ label, value, tone, style }: FigureProps) => (
  <View style={[styles.figure, style]}>
    <Text variant="stat" tone={tone} numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.65}>
      {value}
    </Text>
    <Text variant="caption" tone="muted" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.75}>
      {label}
    </Text>
  </View>
)

/** One of the key numbers of a page, in a frame; several share a wrapping row. */
export function FramedFigure({ label, value }: Pick<FigureProps, 'label' | 'value'>) {
  const { accent } = useFactionTheme().faction
  // Fit fewer figures in a row if texts are larger, since their names have long words.
  const flexBasis = 90 * TextScales[useTextScale()]
  return (
    <View style={[styles.framed, { flexBasis, borderColor: hexToRgba(accent, 0.35) }]}>
      <Text variant="caption" tone="muted" numberOfLines={2} style={styles.name}>
        {label}
      </Text>
      <Text variant="statLg" color={accent} numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.7}>
        {value}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  figure: { flex: 1, minWidth: 0, alignItems: 'center' },
  framed: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 2,
    padding: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
  name: { textAlign: 'center' },
}))
