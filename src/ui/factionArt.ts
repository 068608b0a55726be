import { type ComponentType, createContext, use } from 'react'
import { factionArtKey, featureArtKey, listCoverKey, systemArtKey } from '@/basics/photoKeys'
import { getFactionBanner, getFeatureBanner, getSystemBanner } from '@/theme/banners'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import type { CoverSource } from './CoverImage'
import type { BandedImageSource } from './coverFit'

// Banner art: the player's own pictures, or else those that come with the app.

export interface ArtButtonProps {
  /** What the picture shows, as a key of `basics/photoKeys`. */
  artKey: string
  title: string
  /** `tint` is the colour of the frame, `tintBright` that of the icon if there is no picture behind it. */
  tint: string
  tintBright: string
  onArt: boolean
}

/**
 * The player's own photos. The components in `ui` know nothing of their storage, so the app provides them by context.
 */
export interface OwnPictures {
  /** A hook that returns the picture to show for a key, if there is one that can be drawn. */
  usePicture(key: string | null | undefined): BandedImageSource | undefined
  /** The small button on a banner that lets the player choose their own picture. */
  ArtButton: ComponentType<ArtButtonProps>
}

export const OwnPicturesContext = createContext<OwnPictures>({
  usePicture: () => undefined,
  ArtButton: () => null,
})

/** The player's own picture for this key, if there is one. */
export function useOwnPicture(key: string | null | undefined): BandedImageSource | undefined {
  const { usePicture } = use(OwnPicturesContext)
  return usePicture(key)
}

export interface FactionArt {
  image?: CoverSource
  /** The picture is the player's own. */
  own: boolean
}

function useArt(key: string | null | undefined, shipped: () => CoverSource | undefined): FactionArt {
  useThemeRepaint()
  const own = useOwnPicture(key)
  return own ? { image: own, own: true } : { image: shipped(), own: false }
}

export const useFactionArt = (factionId?: string | null): FactionArt =>
  useArt(factionId && factionArtKey(factionId), () => getFactionBanner(factionId))

export const useFeatureArt = (feature: string): FactionArt =>
  useArt(featureArtKey(feature), () => getFeatureBanner(feature))

export const useSystemArt = (systemId: string, otherwise?: CoverSource): FactionArt =>
  useArt(systemArtKey(systemId), () => getSystemBanner(systemId) ?? otherwise)

/** A list's cover, or else its faction's art; without a list, the art of `factionId`. */
export function useListArt(
  list: { id: string; factionId: string } | null | undefined,
  factionId?: string | null,
): FactionArt {
  const cover = useOwnPicture(list && listCoverKey(list.id))
  const art = useFactionArt(list?.factionId ?? factionId)
  return cover ? { image: cover, own: true } : art
}
