/** A map whose entries end by themselves, each this long after it was set. */
export class Expiring<V> {
  private readonly entries = new Map<string, { value: V; until: number }>()

  constructor(private readonly lifetimeMs: number) {}

  set(key: string, value: V): void {
    const now = Date.now()
    this.entries.delete(key)
    // The oldest come first.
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

  /** Takes the entry out: a thing for one use. */
  take(key: string): V | undefined {
    const value = this.get(key)
    this.entries.delete(key)
    return value
  }
}
