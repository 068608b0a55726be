import type { ServerResponse } from 'node:http'
import { clientDisconnected } from './concurrencyLimiter.ts'
import { callerOf } from './hosts.ts'

/**
 * How long a network address waits behind the others after a request, as a multiple of the time that the request took.
 */
const REST = 9

interface Line {
  /** The time until which other addresses go first. */
  rests: number
  /** Whether a request from this address is being handled. */
  isServed: boolean
  waiting: { since: number; start: () => void }[]
}

/**
 * Lets network addresses take turns with the database. No address gets a larger share by sending more or slower
 * requests.
 */
export class FairQueue {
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
      if (response.closed) throw clientDisconnected()
      return await work()
    } finally {
      const now = performance.now()
      line.rests = now + REST * (now - began)
      // Choose the next request a little later, so that sockets are served in between, and a request that arrives only
      // now may go first.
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
