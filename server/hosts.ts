import type { IncomingMessage } from 'node:http'
import { isIP } from 'node:net'

const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).hostname : '')

/** Whether the host is "localhost" or an IP address. Other names could come from a DNS rebinding attack. */
const isPlainHost = (host: string) => host === 'localhost' || isIP(host.replace(/^\[|\]$/g, '')) > 0

/** Whether both ends of the connection are on this machine: somebody uses it directly, or a proxy runs here. */
const isLocal = ({ socket }: IncomingMessage): boolean => socket.remoteAddress === socket.localAddress

/** Trust `x-forwarded-proto` only from a proxy on this machine. */
const schemeOf = (request: IncomingMessage): string =>
  isLocal(request) && String(request.headers['x-forwarded-proto']).startsWith('https') ? 'https' : 'http'

/**
 * The URL of a request; undefined if this server mustn't answer it. A foreign web page could otherwise point its own
 * host name to this machine, or use the visitor's browser to try passwords here.
 */
export function acceptedUrlOf(request: IncomingMessage, names: readonly string[]): URL | undefined {
  const { headers, url } = request
  const text = `${schemeOf(request)}://${headers.host}${url}`
  if (!URL.canParse(text)) return undefined
  const address = new URL(text)
  const isKnown = (host: string) => names.includes(host)
  if (!isPlainHost(address.hostname) && !isKnown(address.hostname)) return undefined
  if (headers.origin === undefined) return address
  const page = hostOf(headers.origin)
  const isOwnPage = page === address.hostname || page === 'localhost' || page === '127.0.0.1' || isKnown(page)
  return isOwnPage ? address : undefined
}

/**
 * Whether a proxy has passed the request on. Browsers use HTTP 1.1; a proxy that adds no header of its own often uses
 * 1.0.
 */
const isForwarded = ({ headers, httpVersion }: IncomingMessage): boolean =>
  httpVersion === '1.0' || Object.keys(headers).some((name) => /^(x-)?(forwarded|real-ip)|^via$/.test(name))

/** Whether the request was made on this very machine. */
export const isFromThisMachine = (request: IncomingMessage, address: URL): boolean =>
  isPlainHost(address.hostname) && isLocal(request) && !isForwarded(request)

/**
 * The network address from which a request comes. If a proxy on this machine passed it on, this is the last address in
 * `x-forwarded-for`.
 */
export function networkAddressOf(request: IncomingMessage): string {
  const named = String(request.headers['x-forwarded-for']).split(',').at(-1)!.trim()
  return isLocal(request) && isIP(named) ? named : (request.socket.remoteAddress ?? '')
}

/**
 * The key by which a caller's requests are counted. A home with IPv6 has 256 networks, which share their first 56 bits.
 */
export function callerOf(request: IncomingMessage): string {
  const address = networkAddressOf(request)
  if (isIP(address) !== 6 || address.includes('.')) return address
  const [first, second, third, fourth = ''] = address.split('::')[0]!.split(':')
  return [first, second, third, fourth.slice(0, -2)].filter(Boolean).join(':')
}
