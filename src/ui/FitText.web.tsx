import { useCallback, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import { Dimensions, Text as PlatformText, StyleSheet, type TextProps } from 'react-native'
import { textElement } from '@/platform/textElement.web'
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

function onResize(tell: () => void): () => void {
  const subscription = Dimensions.addEventListener('change', tell)
  return () => subscription.remove()
}
const windowWidth = () => Dimensions.get('window').width

/** How each text on the page is measured: one observer tells of all whose room has changed. */
const measureOf = new Map<Element, Measure>()
let room: ResizeObserver | undefined

function watchRoom(element: Element): () => void {
  room ??= new ResizeObserver((changes) => {
    for (const { target } of changes) {
      const measure = measureOf.get(target)
      if (measure) measureSoon(measure)
    }
  })
  room.observe(element)
  return () => {
    room?.unobserve(element)
    measureOf.delete(element)
  }
}

/** The fitting scale is found before the text is painted. */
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
  // One line keeps its height, whatever stands beside it; several would drift apart.
  const lines = !oneLine && flat.lineHeight ? { lineHeight: flat.lineHeight * scale } : undefined

  const refit = useCallback(() => {
    if (!text.current) return
    const next = oneLine
      ? nextFitScale({ scale, floor, tolerance: FIT_TOLERANCE, ...widthsOf(text.current, padding) })
      : overflowsBelow(text.current)
        ? Math.max(Math.min(floor, scale), scale - LINES_STEP)
        : scale
    if (next !== scale) setHeld({ subject, scale: next })
  }, [subject, scale, floor, oneLine, padding])
  useLayoutEffect(() => {
    measureOf.set(text.current!, refit)
    return measureSoon(refit)
  }, [refit])
  useLayoutEffect(() => watchRoom(text.current!), [])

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
