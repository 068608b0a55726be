type Listener = (event: unknown) => void

/** Base class of Expo's modules and their objects. */
export class Emitter {
  #listeners = new Map<string, Set<Listener>>()
  addListener(name: string, listener: Listener) {
    const own = this.#listeners.get(name) ?? new Set()
    this.#listeners.set(name, own.add(listener))
    return { remove: () => own.delete(listener) }
  }
  removeListener(name: string, listener: Listener) {
    this.#listeners.get(name)?.delete(listener)
  }
  removeAllListeners(name: string) {
    this.#listeners.delete(name)
  }
  emit(name: string, event?: unknown) {
    for (const listener of [...(this.#listeners.get(name) ?? [])]) listener(event)
  }
}
