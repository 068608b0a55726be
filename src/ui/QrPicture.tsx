import { useRef } from 'react'
import { ActivityIndicator, View } from 'react-native'
import type Svg from 'react-native-svg'
import { tr } from '@/i18n/tr'
import { svgToPngBase64 } from '@/platform/capture'
import { shareBase64File } from '@/platform/share'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, SheetMaxWidth, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from './AccentButton'
import { SafeQRCode } from './QrCode'
import { qrModules } from './qr'
import { Text } from './Text'
import { useLayout } from './windowLayout'

const [SMALLEST, LARGEST] = [236, 320]
/** Width of the shared picture in pixels: enough for each module of a long code to be several pixels wide. */
const PICTURE_SIZE = 1024

/** As wide as a dialog allows, since a long code has small modules. */
export function useCodeSize(): number {
  const width = Math.min(useLayout().width - 2 * Spacing.three, SheetMaxWidth) - 2 * Spacing.four - 2
  return Math.min(LARGEST, Math.max(SMALLEST, Math.floor(width)))
}

interface QrPictureProps {
  /** Text of the code; undefined while it is being prepared. */
  value: string | undefined
  /** `name`: what the code contains. `hint`: who can use it. */
  name: string
  hint: string
  fileName: string
}

/** A QR code in a dialog, to be scanned from the screen or sent as a picture. */
export function QrPicture({ value, name, hint, fileName }: QrPictureProps) {
  useThemeRepaint()
  const size = useCodeSize()
  const drawing = useRef<Svg>(null)
  const shareImage = async () => {
    const picture = await svgToPngBase64(drawing.current, { width: PICTURE_SIZE, height: PICTURE_SIZE })
    await shareBase64File(picture, { fileName, mimeType: 'image/png', title: name })
  }
  return (
    <>
      <View style={styles.content}>
        <View style={[styles.frame, { width: size, height: size }]}>
          {value === undefined ? (
            <ActivityIndicator color={Palette.void} />
          ) : (
            <SafeQRCode
              value={value}
              ecl="L"
              size={size}
              getRef={drawing}
              tooLong={tr('This list is too long for one QR code. Share it as text instead.')}
            />
          )}
        </View>
        <Text variant="subheading" numberOfLines={1}>
          {name}
        </Text>
        <Text variant="caption" tone="secondary" style={styles.hint}>
          {hint}
        </Text>
      </View>
      {value !== undefined && qrModules(value, 'L') && (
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
