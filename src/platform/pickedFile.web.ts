/*
 * Opens the browser's file dialog and reads the chosen file back by fetching its URI.
 */
import * as DocumentPicker from 'expo-document-picker'
import type { PickedFile } from './pickedFile'

export async function pickFile(
  types: readonly string[],
  endings: readonly string[],
): Promise<PickedFile | undefined> {
  // MIME types and file endings go into one filter list.
  const { assets } = await DocumentPicker.getDocumentAsync({ type: [...types, ...endings] })
  return assets?.[0]
}

export const readPickedBytes = async ({ uri }: Pick<PickedFile, 'uri'>): Promise<Uint8Array> =>
  new Uint8Array(await (await fetch(uri)).arrayBuffer())
