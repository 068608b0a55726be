import type { ServerResponse } from 'node:http'
import { gone } from './door.ts'
import { callerOf } from './hosts.ts'

/** So many times as long as it had the database, an address lets others go first. */
const REST = 9

interface Line {
  /** Until when others go first. */
  rests: number
  /** It has its turn now. */
  isServed: boolean
  waiting: { since: number; start: () => void }[]
}

/**
 * The database does one thing after the other, or a few at once, each for another address. The addresses take turns: a
 * single one gets no larger share by asking for more, or for what takes long. How long it waits afterwards doesn't depend on
 * how many others there are: in a crowd, one slow answer would otherwise shut a phone out.
 */
export class Turns {
  private readonly lines = new Map<string, Line>()

  constructor(private free = 1) {}

  async take<T>(response: ServerResponse, work: () => Promise<T>): Promise<T> {
    const caller = callerOf(response.req)
    const line = this.lines.get(caller) ?? { rests: 0, isServed: false, waiting: [] }
    this.lines.set(caller, line)
    if (this.free && !line.isServed) {
      this.free -= 1
      line.isServed = true
    } else await new Promise<void>((start) => line.waiting.push({ since: performance.now(), start }))
    const began = performance.now()
    try {
      if (response.closed) throw gone()
      return await work()
    } finally {
      const now = performance.now()
      line.rests = now + REST * (now - began)
      // In between the sockets have their turn, and who asks only now may come first.
      setImmediate(() => this.next(line))
    }
  }

  private next(served: Line) {
    served.isServed = false
    let [next, first] = [undefined as Line | undefined, Infinity]
    for (const line of this.lines.values()) {
      if (line.isServed) continue
      const due = Math.max(line.rests, line.waiting[0]?.since ?? Infinity)
      if (due < first) [next, first] = [line, due]
    }
    if (next) {
      next.isServed = true
      return next.waiting.shift()!.start()
    }
    this.free += 1
    if (![...this.lines.values()].some(({ isServed }) => isServed)) this.lines.clear()
  }
}
