import { File, Paths } from 'expo-file-system'
import * as Sharing from 'expo-sharing'
import { Share } from 'react-native'

export interface SharedFile {
  fileName: string
  mimeType: string
  title: string
  /** Apple's name for the file type, such as "public.plain-text". */
  uti?: string
}

/** A file ready to be shared: its URI on a phone, its content in a browser. */
export type StagedFile = string | Blob

/** How a text left the app: through the share sheet, or through the clipboard if the device has no share sheet. */
export type TextShareResult = 'shared' | 'copied'

export async function shareText(text: string): Promise<TextShareResult> {
  await Share.share({ message: text })
  return 'shared'
}

export async function shareTextFile(text: string, file: SharedFile): Promise<void> {
  await shareStagedFile(stage(text, 'utf8', file), file)
}

export async function shareBase64File(data: string, file: SharedFile): Promise<void> {
  await shareStagedFile(stage(data, 'base64', file), file)
}

/** Writes the file, to be shared later. */
export async function stageBase64File(data: string, file: SharedFile): Promise<StagedFile> {
  return stage(data, 'base64', file)
}

export async function shareStagedFile(staged: StagedFile, file: SharedFile): Promise<void> {
  await Sharing.shareAsync(staged as string, {
    mimeType: file.mimeType,
    dialogTitle: file.title,
    UTI: file.uti,
  })
}

function stage(content: string, encoding: 'utf8' | 'base64', { fileName }: SharedFile): string {
  // The file may be named after a list, and a list's name may contain anything.
  const file = new File(Paths.cache, fileName.replace(/[\\/:*?"<>|]/g, '-'))
  file.create({ overwrite: true })
  file.write(content, { encoding })
  return file.uri
}
