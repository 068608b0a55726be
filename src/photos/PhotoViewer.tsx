import { useState } from 'react'
import { Image, ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { hasPhotoLibrary } from '@/platform/photoPicker'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { IconButton } from '@/ui/IconButton'
import { Notice } from '@/ui/Notice'
import { rowStyles } from '@/ui/rowStyles'
import { SheetEyebrow, SheetRule } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { formatBytes, privacyLine } from './texts'

interface PhotoViewerProps {
  visible: boolean
  onClose: () => void
  uri?: string
  bytes?: number
  title?: string
  /** Another picture is being chosen or stored. */
  busy: boolean
  problem?: string
  syncOn: boolean
  /** The picture belongs to this copy of the unit only, not to every unit with the same datasheet. */
  ownCopy: boolean
  /** How many units of the list have the same datasheet. */
  copies: number
  onReplace: () => void
  onForThisCopy?: () => void
  onReframe?: () => void
  onRemove: () => void
}

/** Height of everything in the dialog except the picture, for which at least `LEAST_HEIGHT` is left. */
const OTHER_CONTENT_HEIGHT = 340
const LEAST_HEIGHT = 160

/** Shows one of the player's own pictures, with buttons to replace, reposition and remove it. */
export function PhotoViewer(props: PhotoViewerProps) {
  const { visible, onClose, uri, bytes, title, ownCopy, onForThisCopy } = props
  const { accentBright } = useFactionTheme().faction
  const room = Math.max(LEAST_HEIGHT, useWindowDimensions().height * 0.86 - OTHER_CONTENT_HEIGHT)
  return (
    <Dialog visible={visible} onClose={onClose} testID="photo-viewer">
      <View style={styles.head}>
        <SheetEyebrow
          label={ownCopy ? tr('UNIT PHOTO · THIS COPY') : tr('UNIT PHOTO')}
          trailing={<IconButton icon="close" label={tr('Close')} onPress={onClose} />}
        />
        <Text variant="heading" accessibilityRole="header" numberOfLines={1}>
          {title || tr('Unit Photo')}
        </Text>
        <SheetRule />
      </View>
      <ScrollView style={styles.middle} contentContainerStyle={styles.shown}>
        {uri ? (
          <View style={[styles.frame, { maxHeight: room }]}>
            <Image source={{ uri }} resizeMode="contain" style={StyleSheet.absoluteFill} />
            <View style={[styles.bracket, styles.topLeft, { borderColor: accentBright }]} />
            <View style={[styles.bracket, styles.bottomRight, { borderColor: accentBright }]} />
          </View>
        ) : null}
        <View style={styles.words}>
          <Text variant="caption" tone="muted">
            {[bytes ? formatBytes(bytes) : '', privacyLine(props.syncOn)].filter(Boolean).join(' · ')}
          </Text>
          {ownCopy ? (
            <Text variant="caption" tone="muted">
              {tr("This copy's own photo. The other copies keep the shared one.")}
            </Text>
          ) : onForThisCopy ? (
            <Text variant="caption" tone="muted">
              {tr('Shared by all {n} copies in this list.', { n: props.copies })}
            </Text>
          ) : null}
          {!hasPhotoLibrary && (
            <Text variant="caption" tone="muted">
              {tr(
                'This build opens your files rather than your photo library. The library picker arrives with the next app store update.',
              )}
            </Text>
          )}
        </View>
      </ScrollView>
      <Notice text={props.problem} tone="danger" />
      <Actions {...props} />
    </Dialog>
  )
}

function Actions(props: PhotoViewerProps) {
  const { busy, ownCopy, onReplace, onForThisCopy, onReframe, onRemove } = props
  const [isRemoving, setRemoving] = useState(false)
  if (isRemoving)
    return (
      <View style={rowStyles.buttons}>
        <AccentButton
          accentColor={Palette.danger}
          variant="outline"
          title={ownCopy ? tr("Remove this copy's photo") : tr('Remove photo')}
          style={rowStyles.half}
          onPress={() => {
            setRemoving(false)
            onRemove()
          }}
        />
        <AccentButton
          variant="outline"
          title={tr('Keep')}
          style={rowStyles.half}
          onPress={() => setRemoving(false)}
        />
      </View>
    )
  return (
    <View style={styles.actions}>
      {onForThisCopy && (
        <AccentButton
          fullWidth
          variant="outline"
          title={busy ? tr('Opening…') : tr('This Copy Only')}
          disabled={busy}
          onPress={onForThisCopy}
        />
      )}
      {onReframe && (
        <AccentButton fullWidth variant="outline" title={tr('Reframe')} disabled={busy} onPress={onReframe} />
      )}
      <View style={rowStyles.buttons}>
        <AccentButton
          title={busy ? tr('Opening…') : tr('Replace')}
          disabled={busy}
          style={rowStyles.half}
          onPress={onReplace}
        />
        <AccentButton
          variant="outline"
          accentColor={Palette.danger}
          title={tr('Remove')}
          style={rowStyles.half}
          onPress={() => setRemoving(true)}
        />
      </View>
    </View>
  )
}

const styles = themedSheet(() => ({
  head: { gap: 6 },
  // On a phone held sideways, this part scrolls and the buttons stay in view.
  middle: { flexGrow: 0, flexShrink: 1 },
  shown: { gap: Spacing.three },
  frame: {
    alignSelf: 'stretch',
    aspectRatio: 1,
    overflow: 'hidden',
    borderRadius: Radius.sm,
    backgroundColor: Palette.well,
  },
  bracket: { position: 'absolute', width: 14, height: 14 },
  topLeft: { top: 6, left: 6, borderTopWidth: 2, borderLeftWidth: 2 },
  bottomRight: { bottom: 6, right: 6, borderBottomWidth: 2, borderRightWidth: 2 },
  words: { gap: Spacing.two },
  actions: { gap: Spacing.two },
}))
