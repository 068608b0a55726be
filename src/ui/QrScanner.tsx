import { useCallback, useEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { tr } from '@/i18n/tr'
import { mayUseCamera, QrCamera } from '@/platform/qrCamera'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from './AccentButton'
import { CameraRefused } from './CameraRefused'
import { Modal } from './Modal'
import { Text } from './Text'

interface QrScannerProps {
  visible: boolean
  onClose: () => void
  /** Returns whether the code was the right one; scanning goes on until it is. */
  onCode: (text: string) => boolean
  /** Tells the player which codes to scan. */
  hint: string
  /** Why the app needs the camera. Shown if access is denied. Omit it if access has already been granted. */
  reason?: string
}

/** The camera over the whole screen, until it has seen a code that is meant for the app. */
export function QrScanner({ visible, onClose, onCode, hint, reason }: QrScannerProps) {
  const { accent } = useFactionTheme().faction
  const { bottom } = useSafeAreaInsets()
  const done = useRef(false)
  useEffect(() => {
    if (visible) done.current = false
  }, [visible])
  const [allowed, setAllowed] = useState<boolean | undefined>(reason === undefined || undefined)
  const ask = useCallback(() => {
    mayUseCamera().then(setAllowed, () => setAllowed(false))
  }, [])
  const asks = visible && reason !== undefined
  useEffect(() => {
    if (asks) ask()
  }, [asks, ask])
  const see = (text: string) => {
    if (done.current || !onCode(text)) return
    done.current = true
    onClose()
  }
  return (
    <Modal visible={visible} animationType="slide" onRequestClose={onClose}>
      <View style={styles.page}>
        {visible && allowed && <QrCamera onCode={see} />}
        {allowed === false ? (
          <View style={styles.refused}>
            <CameraRefused reason={reason} colour={Palette.onArt} onAsk={ask} />
          </View>
        ) : (
          <View style={styles.middle}>
            <View style={[styles.frame, { borderColor: accent }]} />
          </View>
        )}
        <View style={[styles.bar, { paddingBottom: bottom + Spacing.three }]}>
          <Text variant="bodySm" style={styles.hint}>
            {hint}
          </Text>
          <AccentButton variant="outline" title={tr('CANCEL')} onPress={onClose} />
        </View>
      </View>
    </Modal>
  )
}

const styles = themedSheet(() => ({
  page: { flex: 1, backgroundColor: '#000000' },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', pointerEvents: 'none' },
  refused: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.three,
    padding: Spacing.four,
  },
  frame: { width: 240, height: 240, borderWidth: 3, borderRadius: Radius.lg },
  bar: {
    gap: Spacing.three,
    padding: Spacing.three,
    backgroundColor: Palette.background,
  },
  hint: { textAlign: 'center' },
}))
