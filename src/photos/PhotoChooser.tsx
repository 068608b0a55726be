import { type ReactNode, use, useState } from 'react'
import { useStore } from 'zustand'
import { isBannerKey, isCopyKey, sheetKeyOf } from '@/basics/photoKeys'
import { tr } from '@/i18n/tr'
import { pickPhoto } from '@/platform/photoPicker'
import { NoPictureError } from '@/platform/pickedPhoto'
import { confirm } from '@/ui/confirm'
import { BANNER_ASPECT, needsBand } from '@/ui/coverFit'
import { useStoreOfPage } from '@/ui/useStoreOfPage'
import { type Framing, PhotoBandSheet } from './PhotoBandSheet'
import { PhotoViewer } from './PhotoViewer'
import { PhotoTooLargeError } from './photoStore'
import { type Photos, PhotosContext } from './photos'

const SQUARE = [1, 1] as const
const QUALITY = 0.82

export interface PhotoChooserProps {
  /** What the picture shows, as a key of `basics/photoKeys`. */
  photoKey: string
  /** The name of the unit, list or game that it is taken for. */
  title: string
  /** How many units of the list share the picture. */
  copies?: number
}

interface ChooserProps extends PhotoChooserProps {
  /** What opens the picture, or lets the player choose the first one. */
  children: (press: () => void, hasPhoto: boolean) => ReactNode
}

/** All that a player does with the picture of one thing; nothing where no pictures are kept. */
export function PhotoChooser(props: ChooserProps) {
  const photos = use(PhotosContext)
  return photos && <Chooser {...props} photos={photos} />
}

function Chooser({ photos, photoKey, title, copies = 1, children }: ChooserProps & { photos: Photos }) {
  const photo = useStoreOfPage(photos.data, (state) => photos.resolve(photoKey, state))
  const [isOpen, setOpen] = useState(false)
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()
  const [framing, setFraming] = useState<Framing & { key: string; isNew: boolean }>()
  const syncOn = useStore(photos.sync.data, ({ enabled }) => enabled)
  /** The sheets are there from the first use on: a page can have many of these buttons. */
  const [isUsed, setUsed] = useState(false)
  const target = photo?.key ?? sheetKeyOf(photoKey)
  const ownCopy = isCopyKey(target)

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
      if (isOpen) setProblem(message)
      else confirm({ eyebrow: tr('UNIT PHOTO'), title: tr('No Photo Added'), message })
    }
    setBusy(false)
  }

  async function choose(key: string): Promise<void> {
    if (busy) return
    await attempt(async () => {
      const isBanner = isBannerKey(key)
      const picked = await pickPhoto({ aspect: isBanner ? BANNER_ASPECT : SQUARE, quality: QUALITY })
      if (!picked) return
      const { uri, width, height } = picked
      if (isBanner && needsBand(width, height)) setFraming({ ...picked, key, isNew: true })
      else await photos.put(key, uri, { width, height, unitName: title })
      setOpen(false)
    })
  }

  async function frame(band: number): Promise<void> {
    setFraming(undefined)
    if (!framing) return
    const { key, uri, width, height, isNew } = framing
    await attempt(() =>
      isNew ? photos.put(key, uri, { width, height, unitName: title, band }) : photos.setBand(key, band),
    )
  }

  function press(): void {
    setUsed(true)
    if (photo) setOpen(true)
    else void choose(target)
  }

  const address = photo && photos.originalOf(photo)
  const reframe =
    photo && address && isBannerKey(target) && needsBand(photo.width, photo.height)
      ? () => {
          setOpen(false)
          const { width, height, band } = photo
          setFraming({ uri: address, width, height, band, key: target, isNew: false })
        }
      : undefined
  const forThisCopy = isCopyKey(photoKey) && !ownCopy && copies > 1 ? () => void choose(photoKey) : undefined
  return (
    <>
      {children(press, photo !== undefined)}
      {isUsed && (
        <>
          <PhotoViewer
            visible={isOpen && photo !== undefined}
            onClose={() => setOpen(false)}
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
              setOpen(false)
              void photos.remove(target)
            }}
          />
          <PhotoBandSheet
            framing={framing}
            onDone={(band) => void frame(band)}
            onCancel={() => setFraming(undefined)}
          />
        </>
      )}
    </>
  )
}
