import { createContext } from 'react'
import { Dimensions } from 'react-native'
import { account } from '@/account/identity'
import { lazyBackend } from '@/backend/lazyBackend'
import { trk } from '@/i18n/tr'
import { photoFiles } from '@/platform/photoFiles'
import { storage } from '@/platform/storage'
import { isWebApp } from '@/platform/webApp'
import { createPhotoStore, type PhotoStore } from './photoStore'
import type { FindOlderKeys } from './records'
import { createPhotoSync, type PhotoSync } from './sync/session'

export interface Photos extends PhotoStore {
  sync: PhotoSync
}

/** Null outside `UnitPhotoProvider`. */
export const PhotosContext = createContext<Photos | null>(null)

const TABLET_FROM = 600

/** The name of this device on the player's other devices, which translate it. */
function deviceLabel(): string {
  if (isWebApp) return trk('your browser')
  const { width, height } = Dimensions.get('screen')
  return Math.min(width, height) < TABLET_FROM ? trk('your Android phone') : trk('your Android tablet')
}

/** Kept outside React, so that it survives a restart of the screens after a crash. */
let photos: Photos | undefined

export function openPhotoStore(olderKeys: FindOlderKeys): Photos {
  if (photos) return photos
  const keepsTombstones = () => sync.isOn()
  const store = createPhotoStore({ storage, files: photoFiles, olderKeys, keepsTombstones })
  const sync = createPhotoSync(lazyBackend, store, deviceLabel())
  sync.follow(account.getState().session?.user ?? null)
  account.subscribe(({ session }) => sync.follow(session?.user ?? null))
  void store.start()
  photos = { ...store, sync }
  return photos
}
