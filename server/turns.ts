import type { ServerResponse } from 'node:http'
import { gone } from './door.ts'
import { callerOf } from './hosts.ts'

interface Line {
  /** The database's time that the address has had, in ms. Who comes anew begins where the others are. */
  used: number
  waiting: (() => void)[]
}

/**
 * The database does one thing after the other. Next comes who has had least of its time: a single address gets no
 * larger share by asking for more, or for what takes long.
 */
export class Turns {
  private readonly lines = new Map<string, Line>()
  private isTaken = false
  /** Where the address was whose turn it is. */
  private level = 0

  async take<T>(response: ServerResponse, work: () => Promise<T>): Promise<T> {
    const caller = callerOf(response.req)
    const line = this.lines.get(caller) ?? { used: 0, waiting: [] }
    this.lines.set(caller, line)
    line.used = Math.max(line.used, this.level)
    if (this.isTaken) await new Promise<void>((resolve) => line.waiting.push(resolve))
    this.isTaken = true
    this.level = line.used
    const began = performance.now()
    try {
      if (response.closed) throw gone()
      return await work()
    } finally {
      line.used += performance.now() - began
      // In between the sockets have their turn, and who asks only now may come first.
      setImmediate(() => this.next())
    }
  }

  private next() {
    const lines = [...this.lines.values()].filter(({ waiting }) => waiting.length)
    if (lines.length)
      return lines.reduce((least, line) => (line.used < least.used ? line : least)).waiting.shift()!()
    this.isTaken = false
    this.level = 0
    this.lines.clear()
  }
}
