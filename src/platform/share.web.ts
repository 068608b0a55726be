import { copyToClipboard } from './clipboard'
import type { SharedFile, StagedFile, TextShareResult } from './share'

export async function shareText(text: string): Promise<TextShareResult> {
  if ('share' in navigator) {
    await handOver({ text })
    return 'shared'
  }
  if (await copyToClipboard(text)) return 'copied'
  throw new Error('This browser can neither share nor copy.')
}

export const shareTextFile = (text: string, file: SharedFile): Promise<void> => shareBlob([text], file)

export const shareBase64File = (data: string, file: SharedFile): Promise<void> =>
  shareBlob([bytesOf(data)], file)

/** Decodes in a plain loop: with a function call for each byte, a picture would take a second. */
function bytesOf(base64: string) {
  const text = atob(base64)
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < bytes.length; at++) bytes[at] = text.charCodeAt(at)
  return bytes
}

export const stageBase64File = async (data: string): Promise<StagedFile> => new Blob([bytesOf(data)])

export const shareStagedFile = (staged: StagedFile, file: SharedFile): Promise<void> =>
  shareBlob([staged], file)

/** Types that every browser can share. For others, some browsers say that they can share them, and then refuse. */
const SHARED_BY_ALL = /^(image|text)\//

/** Shares a file, or saves it if the browser can't share it. */
async function shareBlob(content: BlobPart[], { fileName, mimeType, title }: SharedFile): Promise<void> {
  const file = new File(content, fileName, { type: mimeType })
  if (navigator.canShare?.({ files: [file] })) {
    try {
      return await handOver({ files: [file], title })
    } catch (error) {
      if (SHARED_BY_ALL.test(mimeType)) throw error
    }
  }
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = fileName
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/** Opens the share sheet. If the user cancels it, that isn't a failure. */
async function handOver(data: ShareData): Promise<void> {
  try {
    await navigator.share(data)
  } catch (error) {
    if ((error as Error).name !== 'AbortError') throw error
  }
}
