/** A place to tell something to whoever listens, in the order in which they came. */
export interface Signal<T> {
  /** Returns the function that ends it. */
  on(listener: (value: T) => void): () => void
  emit(value: T): void
}

export function createSignal<T = void>(): Signal<T> {
  const listeners = new Set<(value: T) => void>()
  return {
    on(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    emit(value) {
      for (const listener of [...listeners]) {
        // One listener's fault is no reason to leave out the others.
        try {
          listener(value)
        } catch (error) {
          console.warn('a listener failed', error)
        }
      }
    },
  }
}
