import { type ComponentType, lazy, Suspense } from 'react'
import { whenIdle } from '@/platform/idle'
import { untilDone } from '@/platform/untilDone'

/**
 * Something that a page can do without: its code comes once the page stands, and until it can come, nothing shows. It
 * lies over the page or shows nothing: room of its own would move what stands there.
 */
export function lateAddition(load: () => Promise<{ default: ComponentType }>): ComponentType {
  const Late = lazy(async () => {
    await new Promise<void>((resolve) => whenIdle(resolve))
    return untilDone(load)
  })
  return () => (
    <Suspense fallback={null}>
      <Late />
    </Suspense>
  )
}
