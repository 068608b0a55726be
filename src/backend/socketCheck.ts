export const RESUME_AWAY_MS = 5000
export const RESUME_PING_MS = 8000

/** The parts of the realtime client's socket that the check uses; none of them is in that client's public API. */
interface Socket {
  isConnected(): boolean
  makeRef(): string
  onMessage(callback: (message: { ref?: string | null }) => void): unknown
  off(handles: unknown[]): void
  push(message: { topic: string; event: string; payload: object; ref: string }): void
  heartbeatTimeout(): void
  conn?: unknown
  pendingHeartbeatRef?: string | null
}

const OPERATIONS = ['isConnected', 'makeRef', 'onMessage', 'off', 'push', 'heartbeatTimeout'] as const
const probed = new WeakSet<object>()

function socketOf(realtime: unknown): Socket | null {
  const { socketAdapter } = (realtime ?? {}) as { socketAdapter?: { getSocket?(): unknown } }
  const socket = socketAdapter?.getSocket?.()
  if (!socket || typeof socket !== 'object') return null
  const offered = socket as Record<string, unknown>
  return OPERATIONS.every((name) => typeof offered[name] === 'function') ? (socket as Socket) : null
}

/**
 * After a phone has slept, a dead connection may still look open. Sends a heartbeat and, if there is no answer, makes
 * the realtime client reconnect.
 */
export function checkSocketOnResume(realtime: unknown, wait = RESUME_PING_MS): 'sent' | 'skipped' {
  const socket = socketOf(realtime)
  if (!socket?.isConnected() || probed.has(socket)) return 'skipped'
  probed.add(socket)
  const connection = socket.conn
  const ref = socket.makeRef()
  let answered = false
  const handle = socket.onMessage((message) => {
    if (answered || message.ref !== ref) return
    answered = true
    socket.off([handle])
  })
  socket.push({ topic: 'phoenix', event: 'heartbeat', payload: {}, ref })
  setTimeout(() => {
    probed.delete(socket)
    if (answered) return
    socket.off([handle])
    if (socket.conn !== connection || !socket.isConnected()) return
    socket.pendingHeartbeatRef ??= ref
    socket.heartbeatTimeout()
  }, wait)
  return 'sent'
}
