/*
 * Lets the player pick, paste and remove the screenshots of a report. The parent owns the list and
 * gets a new one through onChange. Picked and pasted pictures both become readers and go through
 * add, which reads them one after another, leaves out those that are too large and stops at the
 * limit. Because reading takes time, add works on a ref with the current list and not on the
 * images of the render it started in.
 */
import { useRef } from 'react'
import { Image, View } from 'react-native'
import { toBase64 } from '@/basics/base64'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { readPickedBytes } from '@/platform/pickedFile'
import {
  type ChosenPicture,
  onPastedPictures,
  type PastedPicture,
  pasteKeys,
  pickScreenshots,
  type Screenshot,
} from '@/platform/screenshots'
import { withoutPhotoMetadata } from '@/platform/withoutPhotoMetadata'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'
import { BUG_IMAGE_MAX, BUG_IMAGE_MAX_BYTES, isPictureTooLarge, pictureTooLargeText } from './submit'

interface ScreenshotsProps {
  images: readonly Screenshot[]
  onChange: (images: readonly Screenshot[]) => void
  /**
   * Called with undefined to clear an earlier error.
   */
  onError: (error: string | undefined) => void
}

/**
 * 'image/jpeg' gives jpg and 'image/webp' gives webp. An empty type has no second part and gives
 * png.
 */
const extensionOf = (type: string) => (type === 'image/jpeg' ? 'jpg' : (type.split('/')[1] ?? 'png'))

/**
 * A function and not a promise, so that nothing is read before its turn, or at all once the limit
 * is reached. Undefined means too large.
 */
type PictureReader = () => Promise<(PastedPicture & { name?: string }) | undefined>

/**
 * Reads the content of a chosen picture, without the place where a photo was taken; undefined if the file is too large.
 */
async function readChosen({ size = 0, ...picture }: ChosenPicture) {
  // Spares reading a file that is known to be too large. An unknown size counts as 0 and passes;
  // add then checks the content itself.
  if (size > BUG_IMAGE_MAX_BYTES) return undefined
  return { ...picture, base64: toBase64(withoutPhotoMetadata(await readPickedBytes(picture))) }
}

/** Up to three pictures that go with a report. */
export function Screenshots({ images, onChange, onError }: ScreenshotsProps) {
  const { accent } = useFactionTheme().faction
  const held = useRef(images)
  // Renewed in every render, so that an add that is still waiting sees pictures removed meanwhile.
  held.current = images
  const keys = pasteKeys()

  async function add(coming: readonly PictureReader[]) {
    const next: Screenshot[] = []
    try {
      for (const read of coming) {
        if (held.current.length + next.length >= BUG_IMAGE_MAX) break
        const picture = await read()
        // Counts from 1: with one picture held and one read, the next is screenshot-3. A picture
        // that was left out uses up no number.
        const place = held.current.length + next.length + 1
        const name = picture?.name || `screenshot-${place}.${extensionOf(picture?.type ?? '')}`
        // A picture that is too large reports an error but doesn't stop the others.
        if (picture && !isPictureTooLarge(picture.base64)) next.push({ ...picture, name })
        else onError(pictureTooLargeText())
      }
      // Add to the current pictures: the player may have added or removed some meanwhile.
      held.current = [...held.current, ...next].slice(0, BUG_IMAGE_MAX)
      // The ref was set first, so another add that finishes before the next render builds on this
      // list and doesn't overwrite it.
      onChange(held.current)
    } catch {
      onError(tr('Could not read that image. Try a different one.'))
    }
  }

  async function pick() {
    onError(undefined)
    try {
      // Asks only for as many pictures as there are free places.
      const chosen = await pickScreenshots(BUG_IMAGE_MAX - held.current.length)
      await add(chosen.map((picture) => () => readChosen(picture)))
    } catch {
      // Reached when picking itself fails, as add catches its own errors.
      onError(tr('Could not read that image. Try a different one.'))
    }
  }

  // Holds the add of the latest render, with its onChange. The paste listener can then stay
  // subscribed while the component renders again, and is replaced only if onError changes.
  const paste = useRef(add)
  paste.current = add
  usePageEffect(
    () =>
      onPastedPictures((pictures) => {
        onError(undefined)
        void paste.current(pictures)
      }),
    [onError],
  )

  return (
    <View style={styles.group}>
      <Text variant="label" tone="muted">
        {tr('SCREENSHOTS (OPTIONAL, UP TO {BUG_IMAGE_MAX})', { BUG_IMAGE_MAX })}
      </Text>
      <View style={styles.row}>
        {images.map((image, at) => (
          <View key={image.uri} style={styles.tile}>
            <Image source={{ uri: image.uri }} accessibilityLabel={image.name} style={styles.picture} />
            <Pressable
              accessibilityRole="button"
              accessibilityLabel={tr('Remove {name}', { name: image.name })}
              hitSlop={10}
              onPress={() => onChange(images.filter((_, index) => index !== at))}
              style={styles.remove}
            >
              <Icon name="close" size={12} color={Palette.text} />
            </Pressable>
          </View>
        ))}
        {images.length < BUG_IMAGE_MAX && (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={tr('+ Screenshots')}
            onPress={() => void pick()}
            style={[styles.tile, styles.add, { borderColor: hexToRgba(accent, 0.5) }]}
          >
            <Icon name="plus" size={22} color={accent} />
          </Pressable>
        )}
      </View>
      {keys && images.length < BUG_IMAGE_MAX && (
        <Text variant="caption" tone="muted">
          {tr('Or paste a screenshot with {keys}.', { keys })}
        </Text>
      )}
    </View>
  )
}

/**
 * Shared by tile and picture, so the picture fills its tile.
 */
const SIDE = 76

const styles = themedSheet(() => ({
  group: { gap: Spacing.two },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  tile: { width: SIDE, height: SIDE, borderRadius: Radius.md, overflow: 'hidden' },
  picture: { width: SIDE, height: SIDE },
  remove: {
    position: 'absolute',
    top: 4,
    right: 4,
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: Radius.pill,
    backgroundColor: Palette.scrim,
  },
  add: { alignItems: 'center', justifyContent: 'center', borderWidth: 1, borderStyle: 'dashed' },
}))
