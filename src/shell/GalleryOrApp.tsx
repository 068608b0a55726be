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
    ? require('@/w40k/screens/shared/gallery').W40K_GALLERY_SECTIONS
    : undefined

/**
 * In development and test builds, `?gallery=sheets` in the address shows the gallery of UI components instead of the
 * app.
 */
export function GalleryOrApp({ children }: { children: ReactNode }) {
  // Read the address only once: if the gallery rendered one of the app's pages in advance, the address would change and
  // the gallery would close.
  const [{ gallery }] = useState(useGlobalSearchParams<{ gallery?: string }>())
  return Gallery && gallery !== undefined ? (
    <Gallery section={gallery || undefined} more={SHARED} />
  ) : (
    children
  )
}
