import { useCallback, useRef, useState, useSyncExternalStore } from 'react'
import { Dimensions, Text as PlatformText, StyleSheet, type TextProps } from 'react-native'
import { textElement } from '@/platform/textElement.web'
import { textZoom } from '@/platform/textZoom'
import { DEFAULT_FLOOR, nextFitScale } from './fitScale'
import { FitScaleContext, fontOf, paddingAcross, scaledFont, wordsOf } from './fitStyle'
import { useMeasureOnResize } from './measured.web'

const LINES_STEP = 0.05
/** Only covers rounding errors in the measurement: a browser cuts off a text that is even slightly too wide. */
const TOLERANCE = 0.001

/** A text that shrinks until it fits, when `adjustsFontSizeToFit` is set. */
export function FitText(props: TextProps) {
  return props.adjustsFontSizeToFit && props.numberOfLines ? (
    <BrowserFitText {...props} />
  ) : (
    <PlatformText {...props} />
  )
}

function onResize(tell: () => void): () => void {
  const subscription = Dimensions.addEventListener('change', tell)
  return () => subscription.remove()
}
const windowWidth = () => Dimensions.get('window').width

/** Finds the fitting scale before the text is painted. */
function BrowserFitText({
  adjustsFontSizeToFit: _,
  minimumFontScale: floor = DEFAULT_FLOOR,
  style,
  children,
  ...options
}: TextProps) {
  const flat = StyleSheet.flatten(style) ?? {}
  const window = useSyncExternalStore(onResize, windowWidth)
  const subject = `${window}|${fontOf(flat)}|${wordsOf(children)}`
  const [held, setHeld] = useState({ subject, scale: 1 })
  const scale = held.subject === subject ? held.scale : 1
  const text = useRef<HTMLElement>(null)
  const oneLine = options.numberOfLines === 1
  const padding = paddingAcross(flat)
  // Text on several lines also gets a smaller line height. A single line keeps its height, to stay aligned with its
  // neighbours.
  const lines = !oneLine && flat.lineHeight ? { lineHeight: flat.lineHeight * scale } : undefined

  const refit = useCallback(() => {
    if (!text.current) return
    const least = floor / textZoom()
    const next = oneLine
      ? nextFitScale({ scale, floor: least, tolerance: TOLERANCE, ...widthsOf(text.current, padding) })
      : overflowsBelow(text.current)
        ? Math.max(Math.min(least, scale), scale - LINES_STEP)
        : scale
    if (next !== scale) setHeld({ subject, scale: next })
  }, [subject, scale, floor, oneLine, padding])
  useMeasureOnResize(text, refit)

  return (
    <FitScaleContext value={scale}>
      {textElement({ ...options, ref: text, style: [scaledFont(style, scale), lines], children })}
    </FitScaleContext>
  )
}

function widthsOf(element: HTMLElement, padding: number): { drawn: number; box: number } {
  const words = document.createRange()
  words.selectNodeContents(element)
  return {
    drawn: words.getBoundingClientRect().width,
    box: element.getBoundingClientRect().width - padding,
  }
}

const overflowsBelow = (element: HTMLElement) => element.scrollHeight > element.clientHeight + 1
