/*
 * Switches between the share sheet and the QR sheet through one controller, which the page owns
 * and opens. The share sheet's QR row leads to the second dialog through that same controller.
 */
import { type SheetController, SheetHost } from '@/ui/sheetController'
import type { Roster } from '@/w40k/lists/records'
import { ListQrSheet } from './ListQrSheet'
import { type ExtraShareRows, ShareListSheet } from './ShareListSheet'

export type ShareDialog = 'share' | 'qr'

interface ShareDialogsProps {
  roster: Roster
  /**
   * Renamed to `sharing` inside the component, since `of` reads well only as a prop.
   */
  of: SheetController<ShareDialog>
  extraRows?: ExtraShareRows
}

/** The dialogs for sharing and exporting a list, for any page that shows one. */
export const ShareDialogs = ({ roster, of: sharing, extraRows }: ShareDialogsProps) => (
  <SheetHost of={sharing}>
    {(dialog, visible) =>
      dialog === 'qr' ? (
        <ListQrSheet roster={roster} visible={visible} onClose={sharing.close} />
      ) : (
        <ShareListSheet
          roster={roster}
          visible={visible}
          onClose={sharing.close}
          onQr={sharing.way('qr').onPress}
          extraRows={extraRows}
        />
      )
    }
  </SheetHost>
)
