import { useRef, useState } from 'react'

/** The same function at every redraw, which does what the latest one would: parts that got it need no new drawing. */
export function useSteady<A extends readonly unknown[]>(run: (...args: A) => void): (...args: A) => void {
  const latest = useRef(run)
  latest.current = run
  return useState(
    () =>
      (...args: A) =>
        latest.current(...args),
  )[0]
}
