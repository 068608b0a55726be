/*
 * Turns a variant, a tone or colour, and the caller's style into one text element. The type and
 * colour styles come from module-level caches that all texts share, partly filled while the app is
 * idle. A text that should fit its space goes to `FitText` with a lower limit; others are shrunk
 * by the scale of a fitted text around them.
 */
import { memo, type ReactNode, type Ref } from 'react'
import {
  type ColorValue,
  type Text as PlatformText,
  type TextProps as PlatformTextProps,
  StyleSheet,
  type TextStyle,
} from 'react-native'
import { whenIdle } from '@/platform/idle'
import { textElement } from '@/platform/textElement'
import { type TextScale, TextScales } from '@/theme/appearance'
import { themeIfAny, useTextScale, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, SMALLEST_TEXT, scaledType, type TextVariant, Type } from '@/theme/tokens'
import { FitText } from './FitText'
import { DEFAULT_FLOOR } from './fitScale'
import { scaledFont, useFitScale } from './fitStyle'
import { childrenBreakingAtHyphens } from './hyphens'

export type TextTone = 'primary' | 'secondary' | 'muted' | 'accent' | 'success' | 'warning' | 'danger'

/**
 * Has no accent entry, since that colour comes from the faction theme and not from the palette.
 */
const TONE_TOKENS = {
  primary: 'text',
  secondary: 'textSecondary',
  muted: 'textMuted',
  success: 'success',
  warning: 'warning',
  danger: 'danger',
} as const

export interface TextProps extends PlatformTextProps {
  variant?: TextVariant
  tone?: TextTone
  /** Replaces the tone's colour. */
  color?: ColorValue
  children?: ReactNode
  ref?: Ref<PlatformText>
}

/** The one text component of the app. */
export const Text = memo(function Text({
  variant = 'body',
  tone = 'primary',
  color,
  style,
  children,
  ...options
}: TextProps) {
  useThemeRepaint()
  const textScale = useTextScale()
  const outerScale = useFitScale()
  // Only texts in the accent colour re-render when the faction changes.
  const toned = tone === 'accent' ? themeIfAny()?.faction.accent : Palette[TONE_TOKENS[tone]]
  // Later entries win, so the caller's style can override size and colour. An accent text with no
  // theme to read falls back to the normal text colour.
  const styles = [typeStyle(variant, textScale), colourStyle(color ?? toned ?? Palette.text), style]
  const content = childrenBreakingAtHyphens(children)

  if (options.adjustsFontSizeToFit) {
    // The limit is relative to the enlarged font, hence the division: at a scale of 1.25, a
    // minimum of 0.75 becomes 0.6.
    const wanted = (options.minimumFontScale ?? DEFAULT_FLOOR) / TextScales[textScale]
    const { fontSize = scaledType(variant, textScale).fontSize } = StyleSheet.flatten(style) ?? {}
    // The stricter limit wins. If the smallest text were 10 and the font size 20, the floor could
    // not go below 0.5.
    const floor = Math.max(wanted, SMALLEST_TEXT / fontSize)
    return (
      <FitText {...options} minimumFontScale={floor} style={styles}>
        {content}
      </FitText>
    )
  }
  return textElement({ ...options, style: scaledFont(styles, outerScale), children: content })
})

// Texts are drawn by the thousand: their styles are made once and shared.
const typeStyles = new Map<string, TextStyle>()
/**
 * Keyed by the colour itself: equal strings share one style, while colour objects match only by
 * identity.
 */
const colourStyles = new Map<ColorValue, TextStyle>()

function typeStyle(variant: TextVariant, scale: TextScale): TextStyle {
  const key = `${variant}|${scale}`
  let style = typeStyles.get(key)
  if (!style) {
    style = StyleSheet.create({ text: scaledType(variant, scale) }).text
    typeStyles.set(key, style)
  }
  return style
}

function colourStyle(color: ColorValue): TextStyle {
  let style = colourStyles.get(color)
  if (!style) {
    style = StyleSheet.create({ text: { color } }).text
    colourStyles.set(color, style)
  }
  return style
}

// New CSS rules make the browser check the whole page, so all are created while idle, before a tap needs another size
// or tone.
whenIdle(() => {
  for (const variant of Object.keys(Type) as TextVariant[])
    for (const scale of Object.keys(TextScales) as TextScale[]) typeStyle(variant, scale)
  // Accent and explicit colours aren't among these tokens; their styles are made at first use.
  for (const token of Object.values(TONE_TOKENS)) colourStyle(Palette[token])
})
