import { messageOf } from '@/backend/errors'
import { tr } from '@/i18n/tr'
import { confirm } from './confirm'
import { shareMessage } from './shareMessage'

export const showExportError = (title: string, error: unknown): void =>
  confirm({ eyebrow: tr('EXPORT'), title, message: messageOf(error) })

type Tell = (error: unknown) => void

/** Browsers only share shortly after a tap. If that was too long ago, ask for another one. */
function askForTap(share: () => Promise<void>, failed: Tell): void {
  confirm({
    eyebrow: tr('EXPORT'),
    title: tr('Ready To Share'),
    message: tr('That took a moment, so the browser needs another tap.'),
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Share'), onPress: () => void share().catch(failed) },
    ],
  })
}

const tellNotShared = (error: unknown): void => showExportError(tr('Couldn’t Share The List'), error)

/** Runs a share, and tells the player if it failed. */
export async function tryShare(share: () => Promise<void>, failed: Tell = tellNotShared): Promise<void> {
  try {
    await share()
  } catch (error) {
    if ((error as Partial<Error>)?.name === 'NotAllowedError') askForTap(share, failed)
    else failed(error)
  }
}

export const tryShareText = (text: string): Promise<void> => tryShare(() => shareMessage(text))
