import { storage } from '@/platform/storage'
import type { DownloadOptions } from './files'

// Browsers have no document directory, so the files are kept in the app's own store.
const place = (name: string) => `file:${name}`

export async function fileExists(name: string): Promise<boolean> {
  return (await storage.get(place(name))) !== null
}

export async function readTextFile(name: string): Promise<string> {
  const text = await storage.get(place(name))
  if (text === null) throw new Error(`no file ${name}`)
  return text
}

/** Reads any file of the app, or one picked by the user, by its URI. */
export async function readUriAsBase64(uri: string): Promise<string> {
  // Prefer a cached copy: the address changes with the content, so the copy is never outdated, and offline there is
  // nothing else.
  const response = await fetch(uri, { cache: 'force-cache' })
  if (!response.ok) throw new Error(`no file at ${uri}`)
  return blobAsBase64(await response.blob())
}

export async function blobAsBase64(content: Blob): Promise<string> {
  const reader = new FileReader()
  const address = await new Promise<string>((resolve, reject) => {
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(content)
  })
  return address.slice(address.indexOf(',') + 1)
}

export async function writeTextFile(name: string, text: string): Promise<void> {
  await storage.set(place(name), text)
}

export async function removeFile(name: string): Promise<void> {
  await storage.remove(place(name))
}

export async function moveFile(from: string, to: string): Promise<void> {
  await storage.setMany([
    [place(to), await readTextFile(from)],
    [place(from), null],
  ])
}

export async function downloadToFile(
  address: string,
  name: string,
  { onProgress, signal }: DownloadOptions = {},
): Promise<number | undefined> {
  try {
    const response = await fetch(address, { cache: 'no-store', signal })
    await writeTextFile(name, await textOf(response, onProgress))
    return response.status
  } catch (error) {
    if (signal?.aborted) return undefined
    throw error
  }
}

async function textOf(response: Response, onProgress: DownloadOptions['onProgress']): Promise<string> {
  if (!onProgress || !response.body) return response.text()
  const total = Number(response.headers.get('content-length') ?? -1)
  const reader = response.body.getReader()
  const decoder = new TextDecoder()
  let text = ''
  let received = 0
  for (;;) {
    const { done, value } = await reader.read()
    if (done) return text + decoder.decode()
    text += decoder.decode(value, { stream: true })
    received += value.length
    onProgress(received, total)
  }
}
