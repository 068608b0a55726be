import { type ComponentType, lazy, Suspense } from 'react'
import { whenIdle } from '@/platform/idle'

const Nothing = () => null

/**
 * Something that a page can do without: its code comes once the page stands, and where it can't come, nothing shows. It
 * lies over the page or shows nothing: room of its own would move what stands there.
 */
export function lateAddition(load: () => Promise<{ default: ComponentType }>): ComponentType {
  const Late = lazy(async () => {
    await new Promise<void>((resolve) => whenIdle(resolve))
    return load().catch(() => ({ default: Nothing as ComponentType }))
  })
  return () => (
    <Suspense fallback={null}>
      <Late />
    </Suspense>
  )
}
