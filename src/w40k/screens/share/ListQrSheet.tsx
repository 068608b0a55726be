import { useEffect, useRef, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import type Svg from 'react-native-svg'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { svgToPngBase64 } from '@/platform/capture'
import { shareBase64File } from '@/platform/share'
import { Palette, Radius, SheetMaxWidth, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { SafeQRCode } from '@/ui/QrCode'
import { qrModules } from '@/ui/qr'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { useLayout } from '@/ui/windowLayout'
import type { Roster } from '@/w40k/lists/records'
import { type QrPayload, qrPayloadFor, shareCodeOf } from '@/w40k/sharing/listLinks'

const [SMALLEST, LARGEST] = [236, 320]
/** Each module of a long list's code stays some pixels wide in the shared picture. */
const PICTURE_SIZE = 1024

interface ListQrSheetProps {
  roster: Roster
  visible: boolean
  onClose: () => void
}

/** The list as a QR code, to be scanned from this screen or from a shared picture. */
export function ListQrSheet({ roster, visible, onClose }: ListQrSheetProps) {
  const payload = useQrPayload(visible ? shareCodeOf(roster) : undefined)
  return (
    <Dialog visible={visible} onClose={onClose} testID="qr-sheet">
      <SheetHeader eyebrow={tr('EXPORT · QR')} title={tr('Share Army List')} />
      <CodeOfList roster={roster} payload={payload} />
      <AccentButton fullWidth variant="outline" title={tr('Done')} onPress={onClose} />
    </Dialog>
  )
}

/** What the code holds, once that is known; a payload of an earlier version of the list counts for nothing. */
function useQrPayload(code: string | undefined): QrPayload | undefined {
  const [made, setMade] = useState<{ code: string; payload: QrPayload }>()
  useEffect(() => {
    if (!code) return
    let wanted = true
    void qrPayloadFor(code).then((payload) => {
      if (wanted) setMade({ code, payload })
    })
    return () => {
      wanted = false
    }
  }, [code])
  return made?.code === code ? made?.payload : undefined
}

/** As wide as the dialog allows: the code of a long list is fine-grained. */
function useCodeSize(): number {
  const width = Math.min(useLayout().width - 2 * Spacing.three, SheetMaxWidth) - 2 * Spacing.four - 2
  return Math.min(LARGEST, Math.max(SMALLEST, Math.floor(width)))
}

function CodeOfList({ roster: { id, name }, payload }: { roster: Roster; payload: QrPayload | undefined }) {
  const size = useCodeSize()
  const drawing = useRef<Svg>(null)
  const shareImage = async () => {
    const picture = await svgToPngBase64(drawing.current, { width: PICTURE_SIZE, height: PICTURE_SIZE })
    await shareBase64File(picture, { fileName: `quorvel-${id}.png`, mimeType: 'image/png', title: name })
  }
  return (
    <>
      <View style={styles.content}>
        <View style={[styles.frame, { width: size, height: size }]}>
          {payload ? (
            <SafeQRCode
              value={payload.value}
              ecl="L"
              size={size}
              getRef={drawing}
              tooLong={tr('This list is too long for one QR code. Share it as text instead.')}
            />
          ) : (
            <ActivityIndicator color={Palette.void} />
          )}
        </View>
        <Text variant="subheading" numberOfLines={1}>
          {tg(name)}
        </Text>
        <Text variant="caption" tone="secondary" style={styles.hint}>
          {payload?.short
            ? tr('Scan it in Quorvel to import the full list, or with any camera to open it in a browser.')
            : tr('Another Quorvel user scans this (here or from a shared image) to import the full list.')}
        </Text>
      </View>
      {payload && qrModules(payload.value, 'L') && (
        <AccentButton fullWidth title={tr('Share Image')} onPress={() => void shareImage().catch(() => {})} />
      )}
    </>
  )
}

const styles = themedSheet(() => ({
  content: { alignItems: 'center', gap: Spacing.two },
  frame: {
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: Radius.sm,
    overflow: 'hidden',
    backgroundColor: '#FFFFFF',
  },
  hint: { textAlign: 'center' },
}))
