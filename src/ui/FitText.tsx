import { useState } from 'react'
import { Text as PlatformText, StyleSheet, type TextProps, useWindowDimensions, View } from 'react-native'
import { DEFAULT_FLOOR, fitKey, fitReading, fitRebase, newAndroidFit, type WidthReading } from './fitScale'
import { FitScaleContext, fontOf, fontStyleOf, paddingAcross, scaledFont, wordsOf } from './fitStyle'

/** A text that shrinks until it fits, when `adjustsFontSizeToFit` is set. */
export function FitText(props: TextProps) {
  const oneLine = props.adjustsFontSizeToFit && props.numberOfLines === 1
  return oneLine ? <PhoneFitText {...props} /> : <PlatformText {...props} />
}

/**
 * One fitted line. The platform's own shrinking cuts texts on Android, so an invisible copy tells the natural
 * width. Each scale draws fresh views, which report fresh measurements.
 */
function PhoneFitText({
  adjustsFontSizeToFit: _,
  minimumFontScale: floor = DEFAULT_FLOOR,
  style,
  onLayout,
  children,
  ...options
}: TextProps) {
  const window = useWindowDimensions().width
  const flat = StyleSheet.flatten(style) ?? {}
  const words = `${fontOf(flat)}|${wordsOf(children)}`
  const [held, setHeld] = useState(() => newAndroidFit(words, window))
  const fit = fitRebase(held, words, window)
  const key = fitKey(fit)
  const read = (kind: WidthReading['kind'], width: number) =>
    setHeld((latest) => fitReading(fitRebase(latest, words, window), { kind, width, key }, floor))

  return (
    <FitScaleContext value={fit.scale}>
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
