import { memo, use } from 'react'
import { StyleSheet, View } from 'react-native'
import { TextScales } from '@/theme/appearance'
import { hexToRgba } from '@/theme/colour'
import { ThemeContext, useAppearance } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from './Text'

export interface TagProps {
  label: string
  color?: string
  /** The faction's accent, when no colour is given. */
  accent?: boolean
  small?: boolean
  /** Length of the name beside which the tag stands; the longer both are, the smaller the tag. */
  nameLength?: number
  /** The tag explains itself when tapped. */
  info?: boolean
  onArt?: boolean
  lines?: number
}

const SIZES_BESIDE_NAME = [
  [22, 9],
  [28, 8],
  [34, 7],
] as const

export function tagFontSize(label: string, small: boolean, nameLength?: number): number {
  if (nameLength === undefined) return small ? 8 : 10
  const length = nameLength + label.length
  return SIZES_BESIDE_NAME.find(([longest]) => length <= longest)?.[1] ?? 6
}

/** The small chip that marks a state or kind beside a name. */
export const Tag = memo(function Tag(props: TagProps) {
  const { label, accent = false, small = false, nameLength, info = false, onArt = false, lines = 1 } = props
  const { textScale } = useAppearance()
  const faction = accent ? use(ThemeContext)?.faction : undefined
  // Art is dark in light mode too, where the page's own text colours could not be read on it.
  const color =
    props.color ??
    (onArt ? (faction?.accentOnArt ?? Palette.onArtDim) : (faction?.accent ?? Palette.textSecondary))
  const compact = small || nameLength !== undefined
  const fontSize = Math.round(tagFontSize(label, compact, nameLength) * TextScales[textScale])

  return (
    <View
      style={[
        styles.box,
        compact && styles.compactBox,
        {
          borderColor: hexToRgba(color, onArt ? 0.7 : info ? 0.65 : 0.4),
          backgroundColor: onArt ? hexToRgba(Palette.scrim, 0.55) : hexToRgba(color, 0.1),
        },
      ]}
    >
      <Text
        variant="label"
        color={color}
        numberOfLines={lines}
        style={[
          { fontSize, lineHeight: Math.round(fontSize * 1.3), letterSpacing: compact ? 0.2 : 1.2 },
          info && styles.info,
          info && { textDecorationColor: hexToRgba(color, 0.7) },
        ]}
      >
        {label}
      </Text>
    </View>
  )
})

const styles = themedSheet(() => ({
  box: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    paddingHorizontal: Spacing.two,
    paddingVertical: 3,
    borderRadius: Radius.xs,
    borderWidth: StyleSheet.hairlineWidth,
  },
  compactBox: { paddingHorizontal: 5, paddingVertical: 2 },
  info: { textDecorationLine: 'underline', textDecorationStyle: 'dotted' },
}))
