import { WebSocket } from 'ws'
import { Emitter } from './emitter'

/** The server address that the app is built with (tools/workshop/android.mjs). */
const BUILT_FOR = /^(http|ws):\/\/localhost:4300/

interface Request {
  method: string
  headers: [string, string][]
}

/** The phone's network modules, connected to one server on this machine. `tell` sends events to the app. */
export function createNetwork(server: string | undefined, tell: (event: string, payload: object) => void) {
  let isUp = server !== undefined
  /** Functions that abort the requests and connections in progress. */
  const underWay = new Set<() => void>()

  const addressOf = (url: string) => url.replace(BUILT_FOR, server!.replace(/^http/, '$1'))

  /** Sends a request. Returns the response, and its content as far as it came before the network broke off. */
  async function ask(url: string, options: RequestInit = {}, own = new AbortController()) {
    if (!isUp) throw new Error('Failed to connect')
    const end = () => own.abort(new Error('Software caused connection abort'))
    underWay.add(end)
    const answer = await fetch(addressOf(url), { ...options, signal: own.signal })
    const read = async () => {
      const parts: Uint8Array[] = []
      try {
        for await (const part of answer.body ?? []) parts.push(part)
        return { content: Buffer.concat(parts), isWhole: true }
      } catch {
        return { content: Buffer.concat(parts), isWhole: false }
      } finally {
        underWay.delete(end)
      }
    }
    return { answer, reading: read() }
  }

  /** Doesn't treat an interrupted response as a failure: its text is what has arrived by then. */
  class NativeResponse extends Emitter {
    asked?: Awaited<ReturnType<typeof ask>>
    get status() {
      return this.asked?.answer.status ?? -1
    }
    get _rawHeaders() {
      return [...(this.asked?.answer.headers ?? [])]
    }
    async text() {
      return String((await this.asked!.reading).content)
    }
  }

  class NativeRequest extends Emitter {
    response: NativeResponse
    own = new AbortController()
    constructor(response: NativeResponse) {
      super()
      this.response = response
    }
    async start(url: string, { method, headers }: Request, body: Uint8Array<ArrayBuffer> | null) {
      this.response.asked = await ask(url, { method, headers, body }, this.own)
      void this.response.asked.reading.then(() => this.response.emit('readyForJSFinalization'))
    }
    cancel() {
      this.own.abort(new Error('Fetch request has been canceled'))
    }
  }

  const sockets = new Map<number, WebSocket>()
  const state = Object.assign(new Emitter(), {
    getNetworkStateAsync: async () => ({ isConnected: isUp }),
  })

  return {
    ExpoFetchModule: { NativeRequest, NativeResponse },
    ExpoNetwork: state,
    WebSocketModule: {
      connect(url: string, protocols: string[] | null, _: object, id: number) {
        const fail = (message: string) => tell('websocketFailed', { id, message })
        if (!isUp) return void setTimeout(fail, 0, 'Failed to connect')
        const socket = new WebSocket(addressOf(url), protocols ?? [], { origin: server })
        const end = () => socket.terminate()
        underWay.add(end)
        socket.on('open', () => {
          sockets.set(id, socket)
          tell('websocketOpen', { id, protocol: socket.protocol })
        })
        socket.on('message', (data: Buffer, isBinary) => {
          const content = isBinary
            ? { type: 'binary', data: data.toString('base64') }
            : { type: 'text', data: String(data) }
          tell('websocketMessage', { id, ...content })
        })
        socket.on('error', () => {})
        socket.on('close', (code, reason) => {
          underWay.delete(end)
          if (code === 1006) fail('Software caused connection abort')
          else tell('websocketClosed', { id, code, reason: String(reason) })
        })
      },
      /** Has no effect on a socket that isn't open yet: it still opens. */
      close: (code: number, reason: string, id: number) => sockets.get(id)?.close(code, reason),
      send: (text: string, id: number) => sockets.get(id)?.send(text),
      sendBinary: (base64: string, id: number) => sockets.get(id)?.send(Buffer.from(base64, 'base64')),
    },
    /** The content of a file on the server. */
    async download(url: string) {
      const { answer, reading } = await ask(url)
      const { content, isWhole } = await reading
      if (!isWhole) throw new Error('unexpected end of stream')
      return { status: answer.status, text: String(content) }
    },
    /** Switches the network off or on. */
    turn(up: boolean) {
      isUp = up
      if (!up) for (const end of underWay) end()
      state.emit('onNetworkStateChanged', { isConnected: up })
    },
  }
}

export type Network = ReturnType<typeof createNetwork>
