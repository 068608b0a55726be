import { type ComponentType, lazy, Suspense } from 'react'
import { whenIdle } from '@/platform/idle'
import { retryUntilDone } from '@/platform/retryUntilDone'

/**
 * A component that a page can do without: its code is loaded once the page is shown, and until then nothing is
 * rendered. It has to lie over the page or render nothing, as taking room would move the content.
 */
export function lazyWhenIdle(load: () => Promise<{ default: ComponentType }>): ComponentType {
  const Late = lazy(async () => {
    await new Promise<void>((resolve) => whenIdle(resolve))
    return retryUntilDone(load)
  })
  return () => (
    <Suspense fallback={null}>
      <Late />
    </Suspense>
  )
}
