import { createContext, isValidElement, type ReactNode, use } from 'react'
import { type StyleProp, StyleSheet, type TextStyle } from 'react-native'

/** The scale of a text that shrinks to fit, for the texts nested in it. */
export const FitScaleContext = createContext(1)
export const useFitScale = (): number => use(FitScaleContext)

export function scaledFont(style: StyleProp<TextStyle>, scale: number): StyleProp<TextStyle> {
  if (scale === 1) return style
  const { fontSize = 14, letterSpacing } = StyleSheet.flatten(style) ?? {}
  const scaled: TextStyle = { fontSize: fontSize * scale }
  if (letterSpacing !== undefined) scaled.letterSpacing = letterSpacing * scale
  return [style, scaled]
}

const FONT_PROPERTIES = [
  'fontFamily',
  'fontSize',
  'fontStyle',
  'fontWeight',
  'fontVariant',
  'letterSpacing',
  'lineHeight',
  'textTransform',
  'includeFontPadding',
] as const

/** The part of a style that decides how wide a text is. */
export const fontStyleOf = (flat: TextStyle): TextStyle =>
  Object.fromEntries(
    FONT_PROPERTIES.flatMap((name) => (flat[name] === undefined ? [] : [[name, flat[name]]])),
  )

export const fontOf = (flat: TextStyle): string => FONT_PROPERTIES.map((name) => flat[name]).join('|')

export function wordsOf(content: ReactNode): string {
  if (typeof content === 'string' || typeof content === 'number') return String(content)
  if (Array.isArray(content)) return content.map(wordsOf).join('')
  return isValidElement<{ children?: ReactNode }>(content) ? wordsOf(content.props.children) : ''
}

/** The part of a laid-out width that the text itself cannot use. */
export function paddingAcross(flat: TextStyle): number {
  const both = flat.paddingHorizontal ?? flat.padding
  const sides = [flat.paddingLeft ?? flat.paddingStart ?? both, flat.paddingRight ?? flat.paddingEnd ?? both]
  return sides.reduce<number>((sum, side) => sum + (typeof side === 'number' ? side : 0), 0)
}
