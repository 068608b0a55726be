import { useLayoutEffect } from 'react'
import { whenIdle } from './idle'
import { createSignal } from './signal'

/** How many things on the screen are waiting for the network. */
let waits = 0
const allCame = createSignal()

/** Call from placeholders (spinners, skeletons): pauses prefetching while the player waits for something. */
export function useMarkNetworkBusy(isWaiting = true): void {
  useLayoutEffect(() => {
    if (!isWaiting) return
    waits += 1
    return () => {
      waits -= 1
      if (!waits) allCame.emit()
    }
  }, [isWaiting])
}

/**
 * Resolves when the app is idle and the player isn't waiting for a download, which further downloads would slow down.
 */
export async function whenNetworkIdle(): Promise<void> {
  do {
    if (waits) {
      await new Promise<void>((resolve) => {
        const stop = allCame.on(() => {
          stop()
          resolve()
        })
      })
    }
    await new Promise<void>((resolve) => whenIdle(resolve))
  } while (waits)
}
