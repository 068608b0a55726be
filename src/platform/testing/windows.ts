import { vi } from 'vitest'

type Hear = (message: unknown) => void

const MESSAGE_MS = 20

/**
 * Loads something in each of two windows of one browser. They share no module, and what one tells, the other hears a
 * little later. To be called before the time is false.
 */
export async function inTwoWindows<T>(load: () => Promise<T>): Promise<[T, T]> {
  const windows: [Set<Hear>, Set<Hear>] = [new Set(), new Set()]
  const loadIn = (own: Set<Hear>, other: Set<Hear>) => {
    vi.resetModules()
    vi.doMock('@/platform/windows', () => ({
      onOtherWindow(hear: Hear) {
        own.add(hear)
        return () => own.delete(hear)
      },
      tellOtherWindows(message: unknown) {
        const copy = structuredClone(message)
        setTimeout(() => {
          for (const hear of other) hear(copy)
        }, MESSAGE_MS)
      },
    }))
    return load()
  }
  return [await loadIn(windows[0], windows[1]), await loadIn(windows[1], windows[0])]
}
