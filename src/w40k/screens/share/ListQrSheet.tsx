import { useState } from 'react'
import { ScrollView } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { afterNextPaint } from '@/platform/afterNextPaint'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { usePageEffect } from '@/ui/pageOpening'
import { QrPicture } from '@/ui/QrPicture'
import { SheetHeader } from '@/ui/SheetHeader'
import type { Roster } from '@/w40k/lists/records'
import { type QrPayload, qrPayloadFor, shareCodeOf } from '@/w40k/sharing/listLinks'

interface ListQrSheetProps {
  roster: Roster
  visible: boolean
  onClose: () => void
}

/** The list as a QR code, to be scanned from this screen or from a shared picture. */
export function ListQrSheet({ roster, visible, onClose }: ListQrSheetProps) {
  return (
    <Dialog visible={visible} onClose={onClose} testID="qr-sheet">
      <SheetHeader eyebrow={tr('EXPORT · QR')} title={tr('Share Army List')} />
      <CodeOfList roster={roster} />
      <AccentButton fullWidth variant="outline" title={tr('Done')} onPress={onClose} />
    </Dialog>
  )
}

function CodeOfList({ roster }: { roster: Roster }) {
  const payload = useQrPayload(roster)
  return (
    <ScrollView style={styles.scroll} contentContainerStyle={styles.content}>
      <QrPicture
        value={payload?.value}
        name={tg(roster.name)}
        hint={
          payload?.short
            ? tr('Scan it in Quorvel to import the full list, or with any camera to open it in a browser.')
            : tr('Another Quorvel user scans this (here or from a shared image) to import the full list.')
        }
        fileName={`quorvel-${roster.id}.png`}
      />
    </ScrollView>
  )
}

/** The latest payload, kept so that reopening the sheet for an unchanged list shows its code at once. */
let latest: { roster: Roster; payload: QrPayload } | undefined

/** The payload of the QR code, once it is ready. A payload made for an earlier version of the list is ignored. */
function useQrPayload(roster: Roster): QrPayload | undefined {
  const [made, setMade] = useState(latest)
  usePageEffect(() => {
    let wanted = true
    // Creating the code takes a moment, so let the sheet appear first.
    const callOff = afterNextPaint(async () => {
      const payload = await qrPayloadFor(shareCodeOf(roster))
      if (!wanted) return
      latest = { roster, payload }
      setMade(latest)
    })
    return () => {
      wanted = false
      callOff()
    }
  }, [roster])
  return made?.roster === roster ? made.payload : undefined
}

const styles = themedSheet(() => ({
  // Leaves room for the button's glow, which the scroll view would clip at its edges.
  scroll: { flexShrink: 1, flexGrow: 0, margin: -Spacing.three },
  content: { gap: Spacing.three, padding: Spacing.three },
}))
