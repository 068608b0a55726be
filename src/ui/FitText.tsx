import { isValidElement, type ReactNode, useReducer, useState } from 'react'
import {
  Text as PlatformText,
  StyleSheet,
  type TextProps,
  type TextStyle,
  useWindowDimensions,
  View,
} from 'react-native'
import { DEFAULT_FLOOR, fitKey, fitReading, fitRebase, newAndroidFit, type WidthReading } from './fitScale'
import { FitScaleContext, fontOf, fontStyleOf, paddingAcross, scaledFont, wordsOf } from './fitStyle'

/** A text that shrinks until it fits, when `adjustsFontSizeToFit` is set. */
export function FitText(props: TextProps) {
  const oneLine = props.adjustsFontSizeToFit && props.numberOfLines === 1
  return oneLine ? <PhoneFitText {...props} /> : <PlatformText {...props} />
}

/** Assumed width of a letter, as a fraction of the font size; most fonts are narrower. */
const LETTER = 0.7

/**
 * Whether a text is narrower than a third of the window: it is assumed to fit anywhere, and shown before it is
 * measured.
 */
const isShort = (words: string, { fontSize = 14, letterSpacing = 0 }: TextStyle, window: number) =>
  words.length * (fontSize * LETTER + letterSpacing) < window / 3

const hasTextsWithin = (content: ReactNode): boolean =>
  Array.isArray(content) ? content.some(hasTextsWithin) : isValidElement(content)

/**
 * Shrinks one line of text until it fits. Android's own shrinking cuts texts off, so this measures an invisible copy,
 * which is mounted again at each new size.
 */
function PhoneFitText({
  adjustsFontSizeToFit: _,
  minimumFontScale: floor = DEFAULT_FLOOR,
  style,
  onLayout,
  children,
  ...options
}: TextProps) {
  const { width: window, fontScale } = useWindowDimensions()
  const flat = StyleSheet.flatten(style) ?? {}
  const plain = wordsOf(children)
  const words = `${fontScale}|${fontOf(flat)}|${plain}`
  const [held] = useState(() => ({ fit: newAndroidFit(words, window, isShort(plain, flat, window)) }))
  const [, redraw] = useReducer((times: number) => times + 1, 0)
  const fit = fitRebase(held.fit, words, window)
  const key = fitKey(fit)
  // Always measure nested texts: the key doesn't include their fonts.
  const isMeasured = fit.drawnKey === key && !hasTextsWithin(children)
  const read = (kind: WidthReading['kind'], width: number) => {
    const before = fitRebase(held.fit, words, window)
    held.fit = fitReading(before, { kind, width, key }, floor)
    // Redraw only if the measurement changes something: most only confirm what is already shown.
    if (held.fit.scale !== before.scale || held.fit.shown !== before.shown) redraw()
  }

  return (
    <FitScaleContext value={fit.scale}>
      {!isMeasured && (
        <View
          style={styles.holder}
          pointerEvents="none"
          accessibilityElementsHidden
          importantForAccessibility="no-hide-descendants"
        >
          <View style={styles.line}>
            <PlatformText
              key={key}
              style={[styles.copy, scaledFont(fontStyleOf(flat), fit.scale)]}
              onTextLayout={({ nativeEvent }) =>
                read('drawn', Math.max(0, ...nativeEvent.lines.map((line) => line.width)))
              }
            >
              {children}
            </PlatformText>
          </View>
        </View>
      )}
      <PlatformText
        key={key}
        {...options}
        style={[scaledFont(style, fit.scale), !fit.shown && styles.hidden]}
        onLayout={(event) => {
          read('box', event.nativeEvent.layout.width - paddingAcross(flat))
          onLayout?.(event)
        }}
      >
        {children}
      </PlatformText>
    </FitScaleContext>
  )
}

const styles = StyleSheet.create({
  holder: { position: 'absolute', left: 0, top: 0, width: 0, height: 0, overflow: 'hidden', opacity: 0 },
  line: {
    position: 'absolute',
    left: 0,
    top: 0,
    width: 10000,
    flexDirection: 'row',
    alignItems: 'flex-start',
  },
  copy: { flexShrink: 0 },
  hidden: { opacity: 0 },
})
