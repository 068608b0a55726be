import {
  createContext,
  type DependencyList,
  type EffectCallback,
  type ReactNode,
  use,
  useEffect,
  useState,
} from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'

/**
 * Whether the surrounding page has been opened yet: a browser renders it in advance while a finger rests on the link to
 * it, though the player may only want to scroll.
 */
const createOpening = (opened: boolean) => createStore(() => ({ opened }))
const PageOpening = createContext(createOpening(true))

export const usePageOpened = (): boolean => useStore(use(PageOpening), ({ opened }) => opened)

/** Tells the components of a page, or of one of its tabs, whether it has been opened. */
export function PageOpeningProvider({ inFront, children }: { inFront: boolean; children: ReactNode }) {
  const opened = usePageOpened() && inFront
  const [opening] = useState(() => createOpening(opened))
  useEffect(() => {
    if (opened) opening.setState({ opened })
  }, [opening, opened])
  return <PageOpening value={opening}>{children}</PageOpening>
}

/**
 * React's `useEffect`, but waits until the page has been opened. For anything that a page does unasked, such as sending
 * a request, storing something or opening another page.
 */
export function usePageEffect(effect: EffectCallback, deps?: DependencyList): void {
  const opening = use(PageOpening)
  const onceOpen = () => {
    if (opening.getState().opened) return effect()
    let end: ReturnType<EffectCallback>
    const stop = opening.subscribe(() => {
      stop()
      end = effect()
    })
    return () => {
      stop()
      end?.()
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller passes the dependencies
  useEffect(onceOpen, deps)
}
