/** A map whose entries expire a fixed time after they were set. */
export class ExpiringMap<V> {
  private readonly entries = new Map<string, { value: V; until: number }>()

  constructor(private readonly lifetimeMs: number) {}

  set(key: string, value: V): void {
    const now = Date.now()
    this.entries.delete(key)
    // Delete the expired entries: the oldest come first.
    for (const [old, { until }] of this.entries) {
      if (until > now) break
      this.entries.delete(old)
    }
    this.entries.set(key, { value, until: now + this.lifetimeMs })
  }

  get(key: string): V | undefined {
    const entry = this.entries.get(key)
    return entry && entry.until > Date.now() ? entry.value : undefined
  }

  /** Removes the entry and returns it: for values that can be used only once. */
  take(key: string): V | undefined {
    const value = this.get(key)
    this.entries.delete(key)
    return value
  }
}
