import { crashLogText } from '@/app-services/crashLog'
import { getSyncLog } from '@/battle/syncLog'
import { tr } from '@/i18n/tr'
import { updateId } from '@/platform/environment'
import { shareText } from '@/platform/share'
import { confirm } from '@/ui/confirm'
import { battles } from '@/w40k/battle/BattlesProvider'
import { diagnosticsText } from './diagnosticsText'

const SHOWN_LINES = 12

/** Shows the sync log, and lets the player share full diagnostics for a bug report. */
export function showDiagnostics(): void {
  const lines = getSyncLog()
  confirm({
    title: tr('Diagnostics'),
    message: lines.slice(-SHOWN_LINES).join('\n') || tr('No sync events yet.'),
    buttons: [
      { text: tr('Close'), style: 'cancel' },
      { text: tr('Share Full Diagnostics'), onPress: () => void share() },
    ],
  })
}

async function share() {
  const text = diagnosticsText({
    at: new Date().toISOString(),
    update: updateId(),
    crashes: crashLogText(),
    sync: getSyncLog(),
    session: battles.data.getState().session,
  })
  // Ignore a cancelled share.
  await shareText(text).catch(() => {})
}
