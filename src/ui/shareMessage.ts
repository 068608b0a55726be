import { tr } from '@/i18n/tr'
import { shareText } from '@/platform/share'
import { confirm } from './confirm'

/** Hands a text to the system's share sheet, and says so when it went to the clipboard instead. */
export async function shareMessage(text: string): Promise<void> {
  if ((await shareText(text)) === 'shared') return
  confirm({
    eyebrow: tr('COPIED'),
    title: tr('Copied To The Clipboard'),
    message: tr('This browser has no share menu. Paste the text where you want it.'),
  })
}
