import type { IncomingMessage } from 'node:http'
import { isIP } from 'node:net'

const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).hostname : '')

/** Names that no foreign page can have: this machine's own, and addresses in figures. */
const isPlainHost = (host: string) => host === 'localhost' || isIP(host.replace(/^\[|\]$/g, '')) > 0

/** Both ends of the line are this very machine: somebody at it, or a proxy that runs here. */
const isLocal = ({ socket }: IncomingMessage): boolean => socket.remoteAddress === socket.localAddress

/** Only a proxy on this machine is asked by https. */
const schemeOf = (request: IncomingMessage): string =>
  isLocal(request) && String(request.headers['x-forwarded-proto']).startsWith('https') ? 'https' : 'http'

/**
 * The address that a request was sent to; nothing when it is not for this server to answer. A foreign web page
 * could otherwise point its own name to this machine, or use the visitor's browser to try passwords here.
 */
export function addressOf(request: IncomingMessage, names: readonly string[]): URL | undefined {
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

/** Browsers speak HTTP 1.1; a proxy that adds no header of its own often speaks 1.0. */
const isForwarded = ({ headers, httpVersion }: IncomingMessage): boolean =>
  httpVersion === '1.0' || Object.keys(headers).some((name) => /^(x-)?(forwarded|real-ip)|^via$/.test(name))

/** Whether somebody at this very machine asks. */
export const isFromHere = (request: IncomingMessage, address: URL): boolean =>
  isPlainHost(address.hostname) && isLocal(request) && !isForwarded(request)

/** The network address that asks; for a proxy on this machine, the one that it has added last. */
export function askingAddress(request: IncomingMessage): string {
  const named = String(request.headers['x-forwarded-for']).split(',').at(-1)!.trim()
  return isLocal(request) && isIP(named) ? named : (request.socket.remoteAddress ?? '')
}

/** By whom a request is counted: of IPv6 a home has 256 networks, whose first 56 bits are the same. */
export function callerOf(request: IncomingMessage): string {
  const address = askingAddress(request)
  if (isIP(address) !== 6 || address.includes('.')) return address
  const [first, second, third, fourth = ''] = address.split('::')[0]!.split(':')
  return [first, second, third, fourth.slice(0, -2)].filter(Boolean).join(':')
}
