import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { createGzip } from 'node:zlib'
import type { Mail } from './accounts.ts'

const TYPES = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json'],
  ['.webmanifest', 'application/manifest+json'],
  ['.txt', 'text/plain; charset=utf-8'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.ico', 'image/x-icon'],
  ['.ttf', 'font/ttf'],
  ['.woff2', 'font/woff2'],
  ['.wasm', 'application/wasm'],
])

const NAMED_AFTER_CONTENT = /^\/(_expo\/static|assets)\/.*[.-][0-9a-f]{32}\./

/** Whether the sender of a request accepts an answer that is compressed in this way. */
export const acceptsEncoding = ({ headers }: IncomingMessage, encoding: 'br' | 'gzip'): boolean =>
  new RegExp(`\\b${encoding}\\b(?!\\s*;\\s*q=0(\\.0*)?\\s*(,|$))`).test(String(headers['accept-encoding']))

/** The smallest copy of a file that the client accepts. The web build leaves copies beside each file that shrinks. */
async function compressedCopyOf(file: string, request: IncomingMessage) {
  for (const [encoding, path] of [
    ['br', `${file}.br`],
    ['gzip', `${file}.gz`],
  ] as const) {
    const found = acceptsEncoding(request, encoding) && (await stat(path).catch(() => undefined))
    if (found) return { encoding, path, size: found.size }
  }
}

/** Sends the file of this path below `folder`; false when there is none. */
export async function sendFile(response: ServerResponse, folder: string, path: string): Promise<boolean> {
  let name: string
  try {
    name = decodeURIComponent(path)
  } catch {
    return false
  }
  if (name.includes('\0') || name.split(/[\\/]/).includes('..')) return false
  const file = join(folder, name)
  const found = await stat(file).catch(() => undefined)
  if (!found?.isFile()) return false
  const packed = await compressedCopyOf(file, response.req)
  // The service's own data has no compressed copies, so it is compressed as it is sent.
  const packsNow = !packed && extname(file) === '.json' && acceptsEncoding(response.req, 'gzip')
  const { size } = packed ?? found
  response.writeHead(200, {
    'Content-Type': TYPES.get(extname(file)) ?? 'application/octet-stream',
    ...((packed || packsNow) && { 'Content-Encoding': packed?.encoding ?? 'gzip' }),
    ...(!packsNow && { 'Content-Length': size }),
    Vary: 'Accept-Encoding',
    // The names of these files contain a hash of their content, so they never change.
    'Cache-Control': NAMED_AFTER_CONTENT.test(path) ? 'public, max-age=31536000, immutable' : 'no-cache',
  })
  if (response.req.method === 'HEAD') response.end()
  else {
    // With `end`, the response is over as soon as the client has the file's last byte. Otherwise, a client that sends
    // its next request at once would be disconnected.
    const source = createReadStream(packed?.path ?? file, { end: Math.max(size, 1) - 1 })
    const sent = packsNow ? pipeline(source, createGzip(), response) : pipeline(source, response)
    // If the client disconnects, the file is closed as well, and nobody is left to be told of the error.
    await sent.catch(() => response.destroy())
  }
  return true
}

export const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`)

const KINDS = new Map([
  ['signup', 'Confirm your address'],
  ['email', 'Sign-in code'],
  ['recovery', 'Reset your password'],
])

type Cell = string | { strong: string }
type Rows = readonly (readonly Cell[])[]

interface List {
  title: string
  caption: string
  rows: Rows
  empty: string
  head?: string
  /** Markup above the rows. */
  above?: string
}

export function htmlTable(rows: Rows, empty = ''): string {
  const cell = (content: Cell) =>
    `<td>${typeof content === 'string' ? escapeHtml(content) : `<b>${escapeHtml(content.strong)}</b>`}</td>`
  const body = rows.map((cells) => `<tr>${cells.map(cell).join('')}</tr>`).join('')
  return `<table>${body || `<tr><td>${empty}</td></tr>`}</table>`
}

/** A page with a table, for the person who runs the server. */
export function htmlTablePage({ title, caption, rows, empty, head = '', above = '' }: List): string {
  return `<!doctype html><html lang="en"><meta charset="utf-8">${head}
<meta name="viewport" content="width=device-width"><title>${title}</title>
<style>body{font:16px system-ui;margin:2rem;background:#0a0e14;color:#dde}td{padding:.4rem 1rem .4rem 0;vertical-align:top;overflow-wrap:anywhere}</style>
<h1>${title}</h1>${above}<p>${caption}</p>
${htmlTable(rows, empty)}</html>`
}

/**
 * The page /outbox of a server that can't send email: codes for signing in, signing up and resetting passwords, newest
 * first.
 */
export const outboxPage = (mails: readonly Mail[]): string =>
  htmlTablePage({
    title: 'Outbox',
    caption: 'Codes that this server would have sent by email.',
    rows: mails
      .map(({ at, to, kind, code }) => [at.slice(11, 19), to, KINDS.get(kind) ?? kind, { strong: code }])
      .reverse(),
    empty: 'Nothing was sent yet.',
    head: `<meta http-equiv="refresh" content="3">
<style>b{font:1.3em monospace;letter-spacing:.15em}</style>`,
  })
