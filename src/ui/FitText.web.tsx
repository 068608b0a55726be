import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { Text as PlatformText, StyleSheet, type TextProps, useWindowDimensions } from 'react-native'
import { DEFAULT_FLOOR, FIT_TOLERANCE, nextFitScale } from './fitScale'
import { FitScaleContext, fontOf, paddingAcross, scaledFont, wordsOf } from './fitStyle'

const LINES_STEP = 0.05

/** A text that shrinks until it fits, when `adjustsFontSizeToFit` is set. */
export function FitText(props: TextProps) {
  return props.adjustsFontSizeToFit && props.numberOfLines ? (
    <BrowserFitText {...props} />
  ) : (
    <PlatformText {...props} />
  )
}

type Measure = () => void

const ROUNDS = 4
const due = new Set<Measure>()
let frame = 0

/** Measuring makes the browser lay out the page, so it is done for all texts together, once everything else is drawn. */
function measureSoon(measure: Measure): () => void {
  due.add(measure)
  if (!frame) frame = requestAnimationFrame(measureDue)
  return () => void due.delete(measure)
}

/** A text that was scaled is measured again, still before it is painted. */
function measureDue(): void {
  for (let round = 0; round < ROUNDS && due.size; round++) {
    const measures = [...due]
    due.clear()
    flushSync(() => {
      for (const measure of measures) measure()
    })
  }
  frame = due.size ? requestAnimationFrame(measureDue) : 0
}

/** The fitting scale is found before the text is painted. */
function BrowserFitText({
  adjustsFontSizeToFit: _,
  minimumFontScale: floor = DEFAULT_FLOOR,
  style,
  onLayout,
  children,
  ...options
}: TextProps) {
  const window = useWindowDimensions().width
  const subject = `${window}|${fontOf(style)}|${wordsOf(children)}`
  const [held, setHeld] = useState({ subject, scale: 1 })
  const scale = held.subject === subject ? held.scale : 1
  const text = useRef<HTMLElement>(null)
  const oneLine = options.numberOfLines === 1
  const padding = paddingAcross(style)
  const { lineHeight } = StyleSheet.flatten(style) ?? {}
  // One line keeps its height, whatever stands beside it; several would drift apart.
  const lines = !oneLine && lineHeight ? { lineHeight: lineHeight * scale } : undefined

  const refit = useCallback(() => {
    if (!text.current) return
    const next = oneLine
      ? nextFitScale({ scale, floor, tolerance: FIT_TOLERANCE, ...widthsOf(text.current, padding) })
      : overflowsBelow(text.current)
        ? Math.max(Math.min(floor, scale), scale - LINES_STEP)
        : scale
    if (next !== scale) setHeld({ subject, scale: next })
  }, [subject, scale, floor, oneLine, padding])
  useLayoutEffect(() => measureSoon(refit), [refit])

  return (
    <FitScaleContext value={scale}>
      <PlatformText
        {...options}
        ref={text as never}
        style={[scaledFont(style, scale), lines]}
        onLayout={(event) => {
          refit()
          onLayout?.(event)
        }}
      >
        {children}
      </PlatformText>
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
