import type { PageNavigation } from './hostStack'

/** A native window opens only this long after the last one closed. */
export const SETTLE_MS = 260
const RETRY_MS = 270

export interface TimerApi {
  now(): number
  /** Arms a one-shot timer and returns the action that cancels it. */
  later(callback: () => void, delay: number): () => void
}

export interface ModalEntry {
  readonly holding: boolean
  setVisible(visible: boolean): void
  setFront(front: boolean): void
  dispose(): void
}

/** Sees to it that at most one native window is on screen: the others wait their turn. */
export function createModalSlots(clock: TimerApi) {
  let held = 0
  let lastRelease = Number.NEGATIVE_INFINITY
  const waiting = new Set<() => void>()

  const isFree = () => held === 0 && clock.now() - lastRelease >= SETTLE_MS

  function release() {
    held--
    lastRelease = clock.now()
    clock.later(() => {
      for (const retry of [...waiting]) retry()
    }, RETRY_MS)
  }

  /** `onHold` is called with true when the window may open, and with false when it has to close again. */
  function entry(onHold: (holding: boolean) => void): ModalEntry {
    let visible = false
    let front = true
    let holding = false
    // If no other window is open, show this one in the first render already, so that the player needn't wait for a
    // second render.
    let isExpected = isFree()
    let cancelRetry: (() => void) | undefined

    function stopWaiting() {
      waiting.delete(present)
      cancelRetry?.()
      cancelRetry = undefined
    }

    function present() {
      if (!visible || !front || holding) return
      if (isFree()) {
        stopWaiting()
        holding = true
        held++
        onHold(true)
        return
      }
      waiting.add(present)
      cancelRetry?.()
      cancelRetry = clock.later(present, RETRY_MS)
    }

    function letGo() {
      stopWaiting()
      if (!holding) return
      holding = false
      release()
      onHold(false)
    }

    const update = () => (visible && front ? present() : letGo())

    return {
      get holding() {
        return holding || isExpected
      },
      setVisible(next) {
        visible = next
        const wasExpected = isExpected
        isExpected = false
        update()
        if (wasExpected && !holding) onHold(false)
      },
      setFront(next) {
        front = next
        update()
      },
      dispose() {
        visible = false
        letGo()
      },
    }
  }

  return { open: () => held, entry }
}

/**
 * Tells `setFront` whether the page is in front, now and whenever that changes; returns the function that stops this.
 */
export function followFront(
  navigation: PageNavigation | undefined,
  setFront: (front: boolean) => void,
): () => void {
  if (!navigation) {
    setFront(true)
    return () => {}
  }
  setFront(navigation.isFocused())
  const stopFocus = navigation.addListener('focus', () => setFront(true))
  const stopBlur = navigation.addListener('blur', () => setFront(false))
  return () => {
    stopFocus()
    stopBlur()
  }
}
