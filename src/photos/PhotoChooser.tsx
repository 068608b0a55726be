/*
 * Connects a button, a viewer and a band sheet to the stored picture for one key. Without a
 * picture the button goes straight to the picker; with one it opens the viewer, which offers the
 * changes. A picked picture is saved at once, unless it is a banner that needs a band: then it
 * waits in the band sheet and is saved from there. Saving and picking run through `attempt`, which
 * holds the busy state and turns failures into messages.
 */
import { type ReactNode, use, useState } from 'react'
import { useStore } from 'zustand'
import { isBannerKey, isCopyKey, sheetKeyOf } from '@/basics/photoKeys'
import { tr } from '@/i18n/tr'
import { pickPhoto } from '@/platform/photoPicker'
import { NoPictureError } from '@/platform/pickedPhoto'
import { confirm } from '@/ui/confirm'
import { BANNER_ASPECT, needsBand } from '@/ui/coverFit'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { useStoreWhileVisible } from '@/ui/useStoreWhileVisible'
import type { PressHandlers } from '@/ui/wayTo'
import { PhotoBandSheet, type PhotoFraming } from './PhotoBandSheet'
import { PhotoViewer } from './PhotoViewer'
import { PhotoTooLargeError } from './photoStore'
import { type Photos, PhotosContext } from './photos'

const SQUARE = [1, 1] as const
const QUALITY = 0.82

export interface PhotoChooserProps {
  /** What the picture shows, as a key of `basics/photoKeys`. */
  photoKey: string
  /** Name of the unit, list, faction or game that the picture belongs to. */
  title: string
  /** How many units of the list have the same datasheet. */
  copies?: number
}

interface ChooserProps extends PhotoChooserProps {
  /** Renders the button. `way` opens the picture, or lets the player choose one if there is none yet. */
  children: (way: PressHandlers, hasPhoto: boolean) => ReactNode
}

/** A picture whose visible part is being chosen. */
interface Framed extends PhotoFraming {
  /**
   * The key to save under, fixed when framing begins, so a later change of the target doesn't
   * redirect it.
   */
  key: string
  /**
   * True for a picture that isn't stored yet, which has to be saved whole; false if only the band
   * of a stored one changes.
   */
  isNew: boolean
}

/**
 * Lets the player add, view, change and delete the picture for `photoKey`. Renders nothing outside `UnitPhotoProvider`.
 */
export function PhotoChooser(props: ChooserProps) {
  // Checked in a separate component, so that the hooks of `Chooser` can rely on `photos` being
  // there.
  const photos = use(PhotosContext)
  return photos && <Chooser {...props} photos={photos} />
}

function Chooser({ photos, photoKey, title, copies = 1, children }: ChooserProps & { photos: Photos }) {
  const photo = useStoreWhileVisible(photos.data, (state) => photos.resolve(photoKey, state))
  const viewer = useSheetController<'photo'>()
  const framer = useSheetController<Framed>()
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()
  const syncOn = useStore(photos.sync.data, ({ enabled }) => enabled)
  // The picture found may be stored under another key than `photoKey`, so changes go to the key it
  // really has. If there is none, a new picture goes to the key from `sheetKeyOf`, not to a single
  // copy.
  const target = photo?.key ?? sheetKeyOf(photoKey)
  const ownCopy = isCopyKey(target)

  // Catches whatever `work` throws, so callers can ignore the promise and `busy` is cleared after
  // failures too.
  async function attempt(work: () => Promise<void>): Promise<void> {
    setBusy(true)
    setProblem(undefined)
    try {
      await work()
    } catch (error) {
      const message =
        error instanceof PhotoTooLargeError
          ? tr('That image is too large. Crop it or pick a smaller one.')
          : error instanceof NoPictureError
            ? tr('That image could not be loaded. Try another one.')
            : tr('This device could not save the photo. Free some space and try again.')
      // Asks for the state at the time of the failure, as the viewer may have closed since the
      // work began. An open viewer shows the message itself; otherwise a separate dialog has to.
      if (viewer.get().isOpen) setProblem(message)
      else confirm({ eyebrow: tr('UNIT PHOTO'), title: tr('No Photo Added'), message })
    }
    setBusy(false)
  }

  async function choose(key: string): Promise<void> {
    if (busy) return
    await attempt(async () => {
      const isBanner = isBannerKey(key)
      const picked = await pickPhoto({ aspect: isBanner ? BANNER_ASPECT : SQUARE, quality: QUALITY })
      // Nothing was picked, so the viewer stays open and the old picture stays in place.
      if (!picked) return
      const { uri, width, height } = picked
      // Cancelling the band sheet drops the new picture, as it has not been stored yet.
      if (isBanner && needsBand(width, height)) framer.way({ ...picked, key, isNew: true }).onPress()
      else await photos.put(key, uri, { width, height, unitName: title })
      viewer.close()
    })
  }

  async function frame({ key, uri, width, height, isNew }: Framed, band: number): Promise<void> {
    // Closes first, so a failed save is reported in its own dialog and not behind this sheet.
    framer.close()
    await attempt(() =>
      isNew ? photos.put(key, uri, { width, height, unitName: title, band }) : photos.setBand(key, band),
    )
  }

  const wayToViewer = viewer.way('photo')
  const wayToPhoto: PressHandlers = {
    ...wayToViewer,
    onPress() {
      setProblem(undefined)
      wayToViewer.onPress()
    },
  }
  const address = photo && photos.originalOf(photo)
  // Offered only for a stored banner whose shape leaves a choice, and only if its original has an
  // address to show.
  const reframe =
    photo && address && isBannerKey(target) && needsBand(photo.width, photo.height)
      ? () => {
          viewer.close()
          const { width, height, band } = photo
          framer.way({ uri: address, width, height, band, key: target, isNew: false }).onPress()
        }
      : undefined
  // Offered while a copy still shows a shared picture. With `copies` at 3 and a picture from the
  // shared key, the player can give this copy its own; once it has one, `ownCopy` is true and the
  // offer disappears.
  const forThisCopy = isCopyKey(photoKey) && !ownCopy && copies > 1 ? () => void choose(photoKey) : undefined
  return (
    <>
      {children(photo ? wayToPhoto : { onPress: () => void choose(target) }, photo !== undefined)}
      <SheetHost of={viewer}>
        {(_, isOpen) => (
          <PhotoViewer
            visible={isOpen && photo !== undefined}
            onClose={viewer.close}
            uri={address}
            bytes={photo?.bytes}
            title={title}
            busy={busy}
            problem={problem}
            syncOn={syncOn}
            ownCopy={ownCopy}
            copies={copies}
            onReplace={() => void choose(target)}
            onForThisCopy={forThisCopy}
            onReframe={reframe}
            onRemove={() => {
              viewer.close()
              void photos.remove(target)
            }}
          />
        )}
      </SheetHost>
      <SheetHost of={framer}>
        {(framed, isOpen) => (
          <PhotoBandSheet
            visible={isOpen}
            framing={framed}
            onDone={(band) => void frame(framed, band)}
            onCancel={framer.close}
          />
        )}
      </SheetHost>
    </>
  )
}
