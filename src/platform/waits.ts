import { useLayoutEffect } from 'react'
import { whenIdle } from './idle'
import { createSignal } from './signal'

/** How many things on the screen wait for something from the network. */
let waits = 0
const allCame = createSignal()

/** For what stands in place of something that is on its way: nothing is fetched ahead meanwhile. */
export function usePlayerWaits(isWaiting = true): void {
  useLayoutEffect(() => {
    if (!isWaiting) return
    waits += 1
    return () => {
      waits -= 1
      if (!waits) allCame.emit()
    }
  }, [isWaiting])
}

/** Resolves in a pause in which the player waits for nothing: over a slow line, all else would hold that up. */
export async function lineIsFree(): Promise<void> {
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
