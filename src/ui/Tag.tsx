import { memo } from 'react'
import { StyleSheet, View } from 'react-native'
import { TextScales } from '@/theme/appearance'
import { hexToRgba } from '@/theme/colour'
import { themeIfAny, useTextScale, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, SMALLEST_TEXT, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from './Text'

export interface TagProps {
  label: string
  color?: string
  /** The faction's accent, when no colour is given. */
  accent?: boolean
  small?: boolean
  /** Underlines the label, for a tag that explains itself when tapped. */
  info?: boolean
  onArt?: boolean
  lines?: number
}

/** The small chip that marks a state or kind beside a name. */
export const Tag = memo(function Tag(props: TagProps) {
  const { label, accent = false, small = false, info = false, onArt = false, lines = 1 } = props
  useThemeRepaint()
  const textScale = useTextScale()
  const faction = accent ? themeIfAny()?.faction : undefined
  // Pictures are dark even in light mode, so tags on them need colours of their own.
  const color =
    props.color ??
    (onArt ? (faction?.accentOnArt ?? Palette.onArtDim) : (faction?.accent ?? Palette.textSecondary))
  const fontSize = Math.round(SMALLEST_TEXT * TextScales[textScale])

  return (
    <View
      style={[
        styles.box,
        small && styles.smallBox,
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
          { fontSize, lineHeight: Math.round(fontSize * 1.3), letterSpacing: small ? 0.2 : 1.2 },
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
  smallBox: { paddingHorizontal: 5, paddingVertical: 2 },
  info: { textDecorationLine: 'underline', textDecorationStyle: 'dotted' },
}))
