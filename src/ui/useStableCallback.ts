import { useRef, useState } from 'react'

/**
 * Returns the same function in every render, which calls the latest `run`: components that get it needn't re-render.
 */
export function useStableCallback<A extends readonly unknown[]>(
  run: (...args: A) => void,
): (...args: A) => void {
  const latest = useRef(run)
  latest.current = run
  return useState(
    () =>
      (...args: A) =>
        latest.current(...args),
  )[0]
}
