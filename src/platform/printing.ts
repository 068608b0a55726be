import { requireOptionalNativeModule } from 'expo'
import { shareStagedFile } from './share'

/** Undefined in a build of the app without the printing module. */
const printModule = (): typeof import('expo-print') | undefined =>
  requireOptionalNativeModule('ExpoPrint') ? require('expo-print') : undefined

export const canPrint = (): boolean => printModule() !== undefined

/** Makes a PDF of a self-contained HTML document, and opens the share sheet for it. */
export async function printDocument(html: string, title: string): Promise<void> {
  const { uri } = await printModule()!.printToFileAsync({ html })
  const file = { fileName: `${title}.pdf`, mimeType: 'application/pdf', title, uti: 'com.adobe.pdf' }
  await shareStagedFile(uri, file)
}
