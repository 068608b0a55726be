import type { IncomingMessage } from 'node:http'
import { isIP } from 'node:net'

const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).hostname : '')

/** Names that no foreign page can have: this machine's own, and addresses in figures. */
const isPlainHost = (host: string) => host === 'localhost' || isIP(host.replace(/^\[|\]$/g, '')) > 0

/**
 * The address that a request was sent to; nothing when it is not for this server to answer. A foreign web page
 * could otherwise point its own name to this machine, or use the visitor's browser to try passwords here.
 */
export function addressOf({ headers, url }: IncomingMessage, names: readonly string[]): URL | undefined {
  const text = `http://${headers.host}${url}`
  if (!URL.canParse(text)) return undefined
  const address = new URL(text)
  const isKnown = (host: string) => names.includes(host)
  if (!isPlainHost(address.hostname) && !isKnown(address.hostname)) return undefined
  if (headers.origin === undefined) return address
  const page = hostOf(headers.origin)
  const isOwnPage = page === address.hostname || page === 'localhost' || page === '127.0.0.1' || isKnown(page)
  return isOwnPage ? address : undefined
}

/** Whether somebody at this very machine asks: both ends of the line are the same. */
export const isFromHere = ({ socket }: IncomingMessage, address: URL): boolean =>
  isPlainHost(address.hostname) && socket.remoteAddress === socket.localAddress
