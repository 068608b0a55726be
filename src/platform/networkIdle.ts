import { useLayoutEffect } from 'react'
import { whenIdle } from './idle'
import { createSignal } from './signal'

/** How many things on the screen are waiting for the network. */
let waitingCount = 0
const allLoaded = createSignal()

/** Call from placeholders (spinners, skeletons): pauses prefetching while the player waits for something. */
export function useMarkNetworkBusy(isWaiting = true): void {
  useLayoutEffect(() => {
    if (!isWaiting) return
    waitingCount += 1
    return () => {
      waitingCount -= 1
      if (!waitingCount) allLoaded.emit()
    }
  }, [isWaiting])
}

/**
 * Resolves when the app is idle and the player isn't waiting for a download, which further downloads would slow down.
 */
export async function whenNetworkIdle(): Promise<void> {
  do {
    if (waitingCount) {
      await new Promise<void>((resolve) => {
        const stop = allLoaded.on(() => {
          stop()
          resolve()
        })
      })
    }
    await new Promise<void>((resolve) => whenIdle(resolve))
  } while (waitingCount)
}
