/** Notifies listeners, in the order in which they subscribed. */
export interface Signal<T> {
  /** Returns the function that unsubscribes. */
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
        // An error in one listener mustn't keep the others from being called.
        try {
          listener(value)
        } catch (error) {
          console.warn('a listener failed', error)
        }
      }
    },
  }
}
