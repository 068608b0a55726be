import { requireOptionalNativeModule } from 'expo'
import { shareStagedFile } from './share'

/** A build of the app may come without the module that prints. */
const printModule = (): typeof import('expo-print') | undefined =>
  requireOptionalNativeModule('ExpoPrint') ? require('expo-print') : undefined

export const canPrint = (): boolean => printModule() !== undefined

/** Makes a PDF of a document that needs nothing outside itself, and hands it to the share sheet. */
export async function printDocument(html: string, title: string): Promise<void> {
  const { uri } = await printModule()!.printToFileAsync({ html })
  const file = { fileName: `${title}.pdf`, mimeType: 'application/pdf', title, uti: 'com.adobe.pdf' }
  await shareStagedFile(uri, file)
}
