import * as FileSystem from 'expo-file-system/legacy'

export interface DownloadOptions {
  onProgress?: (received: number, total: number) => void
  signal?: AbortSignal
}

/** The path of a file in the app's document directory; throws if the device has none. */
function place(name: string): string {
  if (!FileSystem.documentDirectory) throw new Error('no document directory')
  return FileSystem.documentDirectory + name
}

export async function fileExists(name: string): Promise<boolean> {
  return (await FileSystem.getInfoAsync(place(name))).exists
}

/** Throws if the file is missing. */
export async function readTextFile(name: string): Promise<string> {
  return FileSystem.readAsStringAsync(place(name))
}

/** Reads any local file, by its URI. */
export const readUriAsBase64 = (uri: string): Promise<string> =>
  FileSystem.readAsStringAsync(uri, { encoding: 'base64' })

export async function writeTextFile(name: string, text: string): Promise<void> {
  await FileSystem.writeAsStringAsync(place(name), text)
}

/** Does nothing if the file is already gone. */
export async function removeFile(name: string): Promise<void> {
  await FileSystem.deleteAsync(place(name), { idempotent: true })
}

/** Replaces a file that already has the new name. */
export async function moveFile(from: string, to: string): Promise<void> {
  await FileSystem.moveAsync({ from: place(from), to: place(to) })
}

/** Downloads an address into a file and returns the HTTP status; undefined if it was cancelled. */
export async function downloadToFile(
  address: string,
  name: string,
  { onProgress, signal }: DownloadOptions = {},
): Promise<number | undefined> {
  if (signal?.aborted) return undefined
  const download = FileSystem.createDownloadResumable(address, place(name), {}, (progress) =>
    onProgress?.(progress.totalBytesWritten, progress.totalBytesExpectedToWrite),
  )
  const cancel = () => void download.cancelAsync().catch(() => {})
  signal?.addEventListener('abort', cancel)
  try {
    return (await download.downloadAsync())?.status
  } finally {
    signal?.removeEventListener('abort', cancel)
  }
}
