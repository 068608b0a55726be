import { type RefObject, useCallback, useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'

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

/** Runs all waiting measurements. If that scales a text, it is measured again before the browser paints. */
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

/**
 * The measuring function of each text on the page. A single observer reports all texts whose available space has
 * changed.
 */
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

/** Calls `measure` before the element is first painted, and whenever the element or its available space changes. */
export function useMeasureOnResize(element: RefObject<HTMLElement | null>, measure: Measure): void {
  useLayoutEffect(() => {
    measureOf.set(element.current!, measure)
    return measureSoon(measure)
  }, [element, measure])
  useLayoutEffect(() => watchRoom(element.current!), [element])
}

/**
 * Returns props that make an element report its height to `tell`: before it is first painted, and whenever its layout
 * changes.
 */
export function useHeightProps(tell: (height: number) => void) {
  const latest = useRef(tell)
  latest.current = tell
  const ref = useRef<HTMLElement>(null)
  useMeasureOnResize(
    ref,
    useCallback(() => latest.current(ref.current!.getBoundingClientRect().height), []),
  )
  return { ref }
}
