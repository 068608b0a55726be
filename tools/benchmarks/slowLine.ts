import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'

const PIECE = 4096

/**
 * A proxy that slows a server down to one connection, shared by all requests, and notes how much of each address has
 * been downloaded. The browser's own throttling leaves out the service worker.
 */
export async function startSlowProxy(
  target: string,
  { mbit, latencyMs }: { mbit: number; latencyMs: number },
) {
  const bytesPerMs = (mbit * 1e6) / 8 / 1000
  const { hostname, port, host } = new URL(target)
  const came = new Map<string, number>()
  /** Time at which everything sent so far will have arrived. */
  let free = 0
  const carry = (bytes: number) => {
    free = Math.max(free, performance.now()) + bytes / bytesPerMs
    return wait(free - performance.now())
  }
  const line = createServer((asked, answer) => {
    const { url: path, method, headers } = asked
    const forward = request(
      { hostname, port, path, method, headers: { ...headers, host } },
      async (reply) => {
        await wait(latencyMs)
        answer.writeHead(reply.statusCode!, reply.headers)
        for await (const chunk of reply as AsyncIterable<Buffer>)
          for (let at = 0; at < chunk.length; at += PIECE) {
            const piece = chunk.subarray(at, at + PIECE)
            await carry(piece.length)
            came.set(path!, (came.get(path!) ?? 0) + piece.length)
            answer.write(piece)
          }
        answer.end()
      },
    )
    forward.on('error', () => answer.destroy())
    asked.pipe(forward)
  })
  await new Promise<void>((resolve) => line.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(line.address() as AddressInfo).port}`,
    /** Bytes downloaded from each address since the last call. */
    take(): Map<string, number> {
      const taken = new Map(came)
      came.clear()
      return taken
    },
    close() {
      line.closeAllConnections()
      line.close()
    },
  }
}
