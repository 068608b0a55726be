import * as DocumentPicker from 'expo-document-picker'
import { File } from 'expo-file-system'

export interface PickedFile {
  uri: string
  size?: number
}

/** Lets the player choose one file; undefined if they cancel. Browsers also filter by file extension. */
export async function pickFile(
  types: readonly string[],
  _endings: readonly string[],
): Promise<PickedFile | undefined> {
  const { assets } = await DocumentPicker.getDocumentAsync({ type: [...types], copyToCacheDirectory: true })
  return assets?.[0]
}

/** The whole content of a picked file. */
export const readPickedBytes = async ({ uri }: Pick<PickedFile, 'uri'>): Promise<Uint8Array> =>
  new File(uri).bytes()
