import type { Roster } from '@/w40k/lists/records'
import { ListQrSheet } from './ListQrSheet'
import { type ExtraRows, ShareListSheet } from './ShareListSheet'

export type ShareDialog = 'share' | 'qr'

interface ShareDialogsProps {
  roster: Roster
  /** The page's open dialog; those of other names are not meant here. */
  open: string | undefined
  onOpen: (dialog: ShareDialog | undefined) => void
  extraRows?: ExtraRows
}

/** The ways in which a list leaves the app, for any page that shows one. */
export function ShareDialogs({ roster, open, onOpen, extraRows }: ShareDialogsProps) {
  const close = () => onOpen(undefined)
  return (
    <>
      <ShareListSheet
        roster={roster}
        visible={open === 'share'}
        onClose={close}
        onQr={() => onOpen('qr')}
        extraRows={extraRows}
      />
      <ListQrSheet roster={roster} visible={open === 'qr'} onClose={close} />
    </>
  )
}
