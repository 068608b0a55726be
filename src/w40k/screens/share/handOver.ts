import { messageOf } from '@/backend/errors'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { shareMessage } from '@/ui/shareMessage'

export const tellFailure = (title: string, error: unknown): void =>
  confirm({ eyebrow: tr('EXPORT'), title, message: messageOf(error) })

/** Browsers share only shortly after a tap. What came too late waits for another one. */
function askForTap(share: () => Promise<void>): void {
  confirm({
    eyebrow: tr('EXPORT'),
    title: tr('Ready To Share'),
    message: tr('That took a moment, and the browser asks for another tap.'),
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Share'), onPress: () => void share().catch(tellNotShared) },
    ],
  })
}

const tellNotShared = (error: unknown): void => tellFailure(tr('Couldn’t Share The List'), error)

/** Runs a share, and tells the player how it failed. */
export async function handOver(share: () => Promise<void>): Promise<void> {
  try {
    await share()
  } catch (error) {
    if ((error as Partial<Error>)?.name === 'NotAllowedError') askForTap(share)
    else tellNotShared(error)
  }
}

export const handOverText = (text: string): Promise<void> => handOver(() => shareMessage(text))
