/*
 * Renders the dialog that offers a restart into a downloaded update, and keeps looking for updates
 * while it is mounted. useRestartOffer decides whether the dialog is visible and which offer it
 * makes; the offer then selects the message and the buttons. “ask” and “failed” let the player
 * restart or wait, while the other offers can only be acknowledged with OK.
 */
import { useEffect } from 'react'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { startOtaRefresh } from './dataUpdate'
import { type RestartOffer, useRestartOffer } from './useRestartOffer'

/**
 * A plain “ask” falls through the switch and gives undefined, so no message is shown. `failure` is
 * used only for “failed”, where it fills the brackets.
 */
function messageFor(offer: RestartOffer, failure = ''): string | undefined {
  switch (offer) {
    case 'stalled':
      return tr('Quorvel did not restart. Close it fully and open it again, and the new data loads.')
    case 'loop':
      return tr(
        'The last restart did not load the new data. Close Quorvel fully and open it again, and it loads.',
      )
    case 'failed':
      return tr(
        'The restart did not go through ({failure}). The new data will load the next time you open Quorvel.',
        { failure },
      )
  }
}

/** Offers a restart into a newer version that has already been downloaded, on phones and in browsers. */
export function UpdateNotice() {
  const { visible, offer, failure, restarting, restart, dismiss } = useRestartOffer()
  // startOtaRefresh returns the function that ends its checks, which React runs as the cleanup on
  // unmount. The empty list keeps it to one registration per mount.
  useEffect(startOtaRefresh, [])
  const message = messageFor(offer, failure)
  const again = offer === 'failed' ? tr('Try Again') : tr('Restart Now')
  // While a restart is under way, a press beside the dialog does nothing, in line with the
  // disabled buttons.
  return (
    <Dialog visible={visible} onClose={dismiss} onPressBeside={restarting ? () => {} : dismiss}>
      <SheetHeader
        eyebrow={tr('DATA UPDATE')}
        title={tr('New Army Data Available')}
        caption={tr(
          'A newer version of the points, datasheets and rules has been downloaded. Restart now to apply it, or keep using the current version. It will update the next time you open Quorvel.',
        )}
      />
      {message && (
        <Text variant="bodySm" tone="danger" accessibilityLiveRegion="polite">
          {message}
        </Text>
      )}
      {offer === 'ask' || offer === 'failed' ? (
        <>
          <AccentButton
            fullWidth
            title={restarting ? tr('Restarting…') : again}
            disabled={restarting}
            onPress={() => void restart()}
          />
          <AccentButton
            fullWidth
            variant="ghost"
            title={tr('Later')}
            disabled={restarting}
            onPress={dismiss}
          />
        </>
      ) : (
        <AccentButton fullWidth title={tr('OK')} onPress={dismiss} />
      )}
    </Dialog>
  )
}
