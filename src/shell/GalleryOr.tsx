import { useGlobalSearchParams } from 'expo-router'
import { type ComponentType, type ReactNode, useState } from 'react'

type Sections = Readonly<Record<string, () => ReactNode>>

interface GalleryProps {
  section?: string
  more?: Sections
}

/** Only development and test builds carry the gallery of all components. */
const Gallery: ComponentType<GalleryProps> | null =
  process.env.EXPO_PUBLIC_GALLERY === '1' ? require('@/ui/gallery/Gallery').Gallery : null

const SHARED: Sections | undefined =
  process.env.EXPO_PUBLIC_GALLERY === '1'
    ? require('@/w40k/screens/shared/gallery').SHARED_SECTIONS
    : undefined

/** Shows the gallery when the address asks for it (`?gallery=sheets`), else the app. */
export function GalleryOr({ children }: { children: ReactNode }) {
  // Read only once: the gallery replaces the app's pages, and one that is rendered in advance would change the address.
  const [{ gallery }] = useState(useGlobalSearchParams<{ gallery?: string }>())
  return Gallery && gallery !== undefined ? (
    <Gallery section={gallery || undefined} more={SHARED} />
  ) : (
    children
  )
}
