/*
 * Shows a picture behind a banner-shaped window and turns drags into a `band`, the number that
 * says which part of the picture stays visible. The window is measured first; from its size, the
 * picture's size and the band follows the fit that places the image. A drag changes only the band,
 * which leads to a new fit. Nothing is saved here: the band reaches the owner when Done is
 * pressed.
 */
import { useRef, useState } from 'react'
import { type GestureResponderEvent, Image, useWindowDimensions, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { dragAreaStyle } from '@/platform/touchArea'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { useMeasuredSize } from '@/ui/CoverImage'
import { BANNER_ASPECT, bandAfterDrag, coverFit, coverStyleOf } from '@/ui/coverFit'
import { Dialog } from '@/ui/Dialog'
import { DialogButtons } from '@/ui/DialogButtons'
import { SheetHeader } from '@/ui/SheetHeader'

export interface PhotoFraming {
  uri: string
  width: number
  height: number
  band?: number
}

interface PhotoBandSheetProps {
  /** The picture to position in the banner. */
  framing: PhotoFraming
  /**
   * Receives the final band only; positions during a drag aren't reported.
   */
  onDone: (band: number) => void
  onCancel: () => void
}

/** Lets the player move a picture until the banner shows the part that they want. */
export function PhotoBandSheet({ visible, ...props }: PhotoBandSheetProps & { visible: boolean }) {
  return (
    <Dialog visible={visible} onClose={props.onCancel} testID="photo-band">
      <SheetHeader
        eyebrow={tr('BANNER PHOTO')}
        title={tr('Choose The Band')}
        caption={tr('Drag the picture until the band shows what you want.')}
      />
      <Band {...props} />
    </Dialog>
  )
}

const ASPECT = BANNER_ASPECT[0] / BANNER_ASPECT[1]
/** Height of the sheet's other content, and the least height of the picture's frame. */
const OTHER_CONTENT_HEIGHT = 230
/**
 * Keeps the frame usable in very low windows. At a height of 300, the calculation below gives 300
 * × 0.86 − 230 = 28, so 80 is used instead; at 800 it gives 458.
 */
const LEAST_HEIGHT = 80

function Band({ framing, onDone, onCancel }: PhotoBandSheetProps) {
  const { uri, width, height } = framing
  // Starts in the middle if no band was saved. The initial value is read on mounting only, so a
  // later change of `framing.band` doesn't move the picture.
  const [band, setBand] = useState(framing.band ?? 0.5)
  const { size, onLayout } = useMeasuredSize()
  const start = useRef({ x: 0, y: 0, band })
  // Undefined until the window has been measured. Until then no image is drawn and drags do
  // nothing.
  const fit = size && coverFit(width, height, size.width, size.height, band)
  // Limit the frame's height, so that the sheet fits on a phone held sideways.
  const room = Math.max(LEAST_HEIGHT, useWindowDimensions().height * 0.86 - OTHER_CONTENT_HEIGHT)

  // Measures from where the touch began, not from the last move, so rounding and limits don't add
  // up during a drag. Only movement along the axis on which the picture overflows counts.
  function drag({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) {
    const { x, y, band: from } = start.current
    if (fit && fit.axis !== 'none')
      setBand(bandAfterDrag(from, fit.axis === 'x' ? pageX - x : pageY - y, fit.overflow))
  }

  return (
    <>
      <View
        testID="photo-band-window"
        style={[styles.window, { maxWidth: room * ASPECT }, dragAreaStyle]}
        onLayout={onLayout}
        onStartShouldSetResponder={() => true}
        onResponderTerminationRequest={() => false}
        onResponderGrant={({ nativeEvent: { pageX, pageY } }) => {
          // Takes the current band as the new starting point; without this, a second drag would
          // jump back to where the first began.
          start.current = { x: pageX, y: pageY, band }
        }}
        onResponderMove={drag}
      >
        {fit && <Image source={{ uri }} style={coverStyleOf(fit)} />}
      </View>
      <DialogButtons title={tr('Done')} onPress={() => onDone(band)} onCancel={onCancel} />
    </>
  )
}

const styles = themedSheet(() => ({
  window: {
    alignSelf: 'center',
    width: '100%',
    aspectRatio: ASPECT,
    overflow: 'hidden',
    borderRadius: Radius.md,
    backgroundColor: Palette.well,
  },
}))
