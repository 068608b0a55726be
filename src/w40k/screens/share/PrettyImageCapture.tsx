import { type Ref, useRef, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import type Svg from 'react-native-svg'
import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { svgToPngFile } from '@/platform/capture'
import { shareStagedFile } from '@/platform/share'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'
import { showExportError, tryShare } from '@/ui/tryShare'
import type { Roster } from '@/w40k/lists/records'
import { SceneSvg } from '@/w40k/sharing/picture/SceneSvg'
import type { Scene } from '@/w40k/sharing/picture/scene'
import {
  buildScene,
  cachedSheet,
  dropSheet,
  holdSheet,
  prettyKey,
  rasterScale,
  sheetFile,
} from '@/w40k/sharing/picture/sheetFile'

/** A banner that takes longer to load is left out, since the player is waiting for the share sheet. */
const MAX_BANNER_WAIT_MS = 3000
/** The off-screen picture is small, since the capture renders it again in full size. */
const SHOWN_WIDTH = 135

interface PrettyImageCaptureProps {
  roster: Roster
  /** Resolves once no sheet covers the page any more. */
  pageFree: Promise<void>
  /** Called when the picture was handed over, or could not be made. */
  onEnd: () => void
}

/** Renders the list's picture off-screen and shares it. Until then, a pill shows that it is being made. */
export function PrettyImageCapture(props: PrettyImageCaptureProps) {
  const player = useAuth().profile?.displayName ?? undefined
  // The list as it was when the player tapped.
  const task = useRef({ ...props, player })
  const drawing = useRef<Svg>(null)
  const [backstage, setBackstage] = useState<{ scene: Scene; onDrawn: () => void }>()
  const [ready, setReady] = useState(false)

  usePageEffect(() => {
    const { roster, player, pageFree, onEnd } = task.current
    const file = sheetFile(roster)
    let wanted = true
    const failed = (error: unknown) => {
      dropSheet()
      showExportError(tr('Couldn’t Build The Sheet'), error)
    }
    const draw = async (key: string) => {
      const { scene, lacksLink } = await buildScene(roster, player)
      await new Promise<void>((onDrawn) => setBackstage({ scene, onDrawn }))
      const scale = rasterScale(scene)
      const [width, height] = [scene.width, scene.height].map((side) => Math.round(side * scale))
      const picture = await svgToPngFile(drawing.current, { width, height, opaque: true }, file)
      if (!lacksLink) holdSheet(key, picture)
      return picture
    }
    const run = async () => {
      const key = prettyKey(roster, player)
      const picture = cachedSheet(key) ?? (await draw(key))
      await pageFree
      if (!wanted) return
      setReady(true)
      await tryShare(() => shareStagedFile(picture, file), failed)
    }
    // Start only once the message "Drawing your list…" has appeared.
    const timer = setTimeout(() => {
      run()
        .catch((error) => wanted && failed(error))
        .finally(() => wanted && onEnd())
    }, 32)
    return () => {
      wanted = false
      clearTimeout(timer)
    }
  }, [])

  return (
    <>
      {backstage && !ready && <Backstage ref={drawing} {...backstage} />}
      {!ready && <WorkPill />}
    </>
  )
}

interface BackstageProps {
  scene: Scene
  /** Called once the whole picture has been rendered. */
  onDrawn: () => void
  ref: Ref<Svg>
}

function Backstage({ scene, onDrawn, ref }: BackstageProps) {
  const hasBanner = scene.prims.some(({ k }) => k === 'img')
  usePageEffect(() => {
    const timer = setTimeout(onDrawn, hasBanner ? MAX_BANNER_WAIT_MS : 0)
    return () => clearTimeout(timer)
  }, [hasBanner, onDrawn])
  return (
    <View aria-hidden style={styles.away}>
      <SceneSvg ref={ref} scene={scene} width={SHOWN_WIDTH} onPicture={onDrawn} />
    </View>
  )
}

function WorkPill() {
  const { accent } = useFactionTheme().faction
  const { bottom } = useSafeAreaInsets()
  return (
    <View style={[styles.place, { bottom: bottom + Spacing.four }]}>
      <View accessibilityLiveRegion="polite" style={styles.pill}>
        <ActivityIndicator size="small" color={accent} />
        <Text variant="bodySm">{tr('Drawing your list…')}</Text>
      </View>
    </View>
  )
}

const styles = themedSheet(() => ({
  away: { position: 'absolute', left: -10_000, top: 0, pointerEvents: 'none' },
  place: { position: 'absolute', left: 0, right: 0, alignItems: 'center', pointerEvents: 'none' },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.two,
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    borderRadius: Radius.pill,
    backgroundColor: Palette.surfaceElevated,
  },
}))
