import { type ComponentType, lazy, Suspense } from 'react'

const Nothing = () => null

/** Something that a page can do without: its code comes after the page, and where it can't come, nothing shows. */
export function lateAddition(load: () => Promise<{ default: ComponentType }>): ComponentType {
  const Late = lazy(() => load().catch(() => ({ default: Nothing as ComponentType })))
  return () => (
    <Suspense fallback={null}>
      <Late />
    </Suspense>
  )
}
