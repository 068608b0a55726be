/*
 * Joins the ordinary share dialogs with two extra ways out: a picture of the list and a printable
 * reference. Both extras are rows put into the share sheet, but what they start is mounted here,
 * beside the sheet, so that it can outlive it. The controller tracks the share dialogs, while two
 * local states track the extras.
 */
import { useState } from 'react'
import { tr } from '@/i18n/tr'
import { whenIdle } from '@/platform/idle'
import { usePageEffect } from '@/ui/pageOpening'
import { ShareRow } from '@/ui/ShareRow'
import type { SheetController } from '@/ui/sheetController'
import type { Roster } from '@/w40k/lists/records'
import { prettyNativeAvailable } from '@/w40k/sharing/paper/sharePdf'
import { preparePicture } from '@/w40k/sharing/picture/sheetFile'
import { PrettyImageCapture } from '../share/PrettyImageCapture'
import { PrintListReferenceDialog } from '../share/PrintListReferenceDialog'
import { type ShareDialog, ShareDialogs } from '../share/ShareDialogs'
import type { ExtraShareRows } from '../share/ShareListSheet'

interface EditorShareDialogsProps {
  roster: Roster
  of: SheetController<ShareDialog>
}

/** All ways to share a list, including its picture and its printed reference. */
export function EditorShareDialogs({ roster, of: sharing }: EditorShareDialogsProps) {
  const [reference, setReference] = useState(false)
  // Undefined while no picture is being made. Setting it mounts the capture, and `onEnd` clears it
  // again. `new Promise(schedule)` hands the promise's resolve function to `schedule`, so
  // `pageFree` resolves when the share sheet runs its scheduled callback.
  const [drawing, setDrawing] = useState<{ pageFree: Promise<void> }>()
  const rows: ExtraShareRows = ({ schedule, close }) => (
    <>
      <PictureRow
        roster={roster}
        onPress={() => {
          // Start drawing the picture of the list while the share sheet is still fading out, because drawing takes a
          // moment.
          setDrawing({ pageFree: new Promise(schedule) })
          close()
        }}
      />
      {prettyNativeAvailable() && (
        <ShareRow
          label={tr('Battle reference PDF')}
          hint={tr(
            'Every datasheet in this list with the loadout you brought, plus the rules and stratagems',
          )}
          onPress={() => {
            // The dialog's state is set from the scheduled callback and not at once, so the
            // reference doesn't open in the same step that closes the share sheet.
            schedule(() => setReference(true))
            close()
          }}
        />
      )}
    </>
  )
  return (
    <>
      <ShareDialogs roster={roster} of={sharing} extraRows={rows} />
      <PrintListReferenceDialog roster={roster} visible={reference} onClose={() => setReference(false)} />
      {drawing && <PrettyImageCapture roster={roster} {...drawing} onEnd={() => setDrawing(undefined)} />}
    </>
  )
}

function PictureRow({ roster, onPress }: { roster: Roster; onPress: () => void }) {
  // Prepares the picture in idle time as soon as the row is there, before any press. A changed
  // roster prepares it again.
  usePageEffect(() => whenIdle(() => preparePicture(roster)), [roster])
  return (
    <ShareRow
      label={tr('Pretty sheet')}
      hint={tr('The list as a themed, faction-bannered image, straight to the share sheet')}
      onPress={onPress}
    />
  )
}
