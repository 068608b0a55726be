import { createContext, use } from 'react'
import type { ImageSourcePropType } from 'react-native'
import { getFactionBanner } from '@/theme/banners'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import type { BandedImageSource } from './coverFit'

export interface FactionArt {
  image?: ImageSourcePropType | BandedImageSource
  /** The picture is the user's own photo. */
  own: boolean
  /** To be called when the picture cannot be loaded. */
  onError?: () => void
}

type ArtLookup = (factionId?: string | null) => FactionArt

function useShippedArt(factionId?: string | null): FactionArt {
  useThemeRepaint()
  return { image: getFactionBanner(factionId), own: false }
}

/** The lookup itself is a hook. Who keeps the user's photos hands down one that prefers them. */
export const FactionArtContext = createContext<ArtLookup>(useShippedArt)

export function useFactionArt(factionId?: string | null): FactionArt {
  const useArt = use(FactionArtContext)
  return useArt(factionId)
}
