/*
 * Turns a battle summary into a PNG and hands it to the share sheet. Mounting `SummaryExport`
 * starts the work: it converts both banners to data URIs, draws the picture in a hidden view, and
 * counts the banners that have loaded. Once all of them are in, or the time limit has passed, it
 * captures the drawing through its ref, shares it and calls `onEnd`. `SummaryDrawing` only paints
 * what the summary picture and the banners give it.
 */
import { type Ref, useEffect, useRef, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import Svg, { Defs, Image, Line, LinearGradient, Rect, Stop, Text as SvgText } from 'react-native-svg'
import { tr } from '@/i18n/tr'
import { svgToPngBase64 } from '@/platform/capture'
import { asDataUri } from '@/platform/pictures'
import { shareBase64File } from '@/platform/share'
import { DarkPalette } from '@/theme/tokens'
import { confirm } from '@/ui/confirm'
import { showExportError, tryShare } from '@/ui/tryShare'
import type { BySide } from './sides'
import { ART_BAND_HEIGHT, PICTURE_WIDTH, type SummaryPicture } from './summaryPicture'

/** How long to wait for a banner before leaving it out, since the player is waiting for the share sheet. */
const BANNERS_AT_MOST_MS = 3000

/** A banner that comes with the app. */
type Art = Parameters<typeof asDataUri>[0]
/**
 * Data URIs by side. A side without a banner is missing or undefined, and isn't waited for.
 */
type Banners = Partial<BySide<string>>

const bannerOf = async (art: Art | undefined): Promise<string | undefined> =>
  art ? asDataUri(art, 'image/webp') : undefined

async function share(drawing: Svg | null, fileName: string): Promise<void> {
  // A rejected capture counts like an empty one: both lead to the dialog, so this function doesn't
  // throw here and `onEnd` still runs.
  const png = await svgToPngBase64(drawing).catch(() => undefined)
  if (!png) {
    confirm({
      title: tr('Export Unavailable'),
      message: tr('Image export isn’t available on this platform.'),
    })
    return
  }
  const file = {
    fileName,
    mimeType: 'image/png',
    title: tr('Battle Report'),
  }
  await tryShare(
    () => shareBase64File(png, file),
    (error) => showExportError(tr('Export Unavailable'), error),
  )
}

interface SummaryExportProps {
  picture: SummaryPicture
  art: Partial<BySide<Art>>
  fileName: string
  /**
   * Runs once the attempt to share has settled, whether or not a picture was shared.
   */
  onEnd: () => void
}

/** Draws the summary picture off-screen, and shares it. */
export function SummaryExport({ picture, art, fileName, onEnd }: SummaryExportProps) {
  const drawing = useRef<Svg>(null)
  const [banners, setBanners] = useState<Banners>()
  const [drawn, setDrawn] = useState(0)
  // Only banners that exist are counted: with art for one side, one load is enough, and with none
  // the picture is complete as soon as `banners` is set.
  const complete = banners !== undefined && drawn >= Object.values(banners).filter(Boolean).length
  // Holds the props of the first render, so the effects can read them without listing them as
  // dependencies. Props that change later don't affect an export under way.
  const latest = useRef({ art, fileName, onEnd })

  useEffect(() => {
    const { me, opponent } = latest.current.art
    void Promise.all([bannerOf(me), bannerOf(opponent)]).then(([me, opponent]) =>
      setBanners({ me, opponent }),
    )
    // Covers both a slow conversion and an image that never reports its load. Banners already
    // converted are kept, and the infinite count satisfies `complete` whatever their number.
    const timer = setTimeout(() => {
      setBanners((known) => known ?? {})
      setDrawn(Number.POSITIVE_INFINITY)
    }, BANNERS_AT_MOST_MS)
    return () => clearTimeout(timer)
  }, [])
  // `complete` never turns false again, because `banners` stays set and `drawn` only grows. So
  // late loads, or the timer firing after completion, don't share the picture a second time.
  useEffect(() => {
    const { fileName, onEnd } = latest.current
    if (complete) void share(drawing.current, fileName).finally(onEnd)
  }, [complete])

  // Until the banners are known there is no drawing and the ref is null. `complete` needs them
  // too, so sharing can't start before the drawing is mounted.
  if (!banners) return null
  return (
    <View aria-hidden style={styles.away}>
      <SummaryDrawing
        ref={drawing}
        picture={picture}
        banners={banners}
        onBanner={() => setDrawn((count) => count + 1)}
      />
    </View>
  )
}

interface SummaryDrawingProps {
  picture: SummaryPicture
  banners: Banners
  /** Called when a banner has loaded. */
  onBanner: () => void
  ref: Ref<Svg>
}

const HALF = PICTURE_WIDTH / 2
const { scrim } = DarkPalette

function SummaryDrawing({ picture, banners, onBanner, ref }: SummaryDrawingProps) {
  const { height, accents, texts, rules } = picture
  const half = { width: HALF, height: ART_BAND_HEIGHT }
  // Fills one half of the art band, cropping the banner around its centre instead of distorting
  // it. A missing banner leaves the plain ground visible.
  const banner = (href: string | undefined, x: number) =>
    href && <Image href={href} x={x} {...half} preserveAspectRatio="xMidYMid slice" onLoad={onBanner} />
  // Later elements paint over earlier ones, so the order matters: ground, banners, side colours,
  // shades, the dark seam between the halves, then lines and texts.
  return (
    <Svg ref={ref} width={PICTURE_WIDTH} height={height} viewBox={`0 0 ${PICTURE_WIDTH} ${height}`}>
      <Defs>
        <Fade id="mine" colour={accents.me} stops={[0.24, 0]} />
        <Fade id="theirs" colour={accents.opponent} stops={[0, 0.24]} />
        <Fade id="leftShade" colour={scrim} stops={[0.82, 0.34]} />
        <Fade id="rightShade" colour={scrim} stops={[0.34, 0.82]} />
        <Fade id="seam" colour={scrim} stops={[0, 0.9, 0]} from={0.26} to={0.74} />
      </Defs>
      <Rect width={PICTURE_WIDTH} height={height} fill={scrim} />
      {banner(banners.me, 0)}
      {banner(banners.opponent, HALF)}
      <Rect {...half} fill="url(#mine)" />
      <Rect {...half} x={HALF} fill="url(#theirs)" />
      <Rect {...half} fill="url(#leftShade)" />
      <Rect {...half} x={HALF} fill="url(#rightShade)" />
      <Rect width={PICTURE_WIDTH} height={ART_BAND_HEIGHT} fill="url(#seam)" />
      {rules.map(({ y, colour }) => (
        <Line key={y} x1={40} x2={720} y1={y} y2={y} stroke={colour} strokeWidth={1} />
      ))}
      {texts.map(({ text, x, y, size, colour, weight, spacing, anchor }) => (
        <SvgText
          key={`${x} ${y} ${anchor}`}
          x={x}
          y={y}
          fill={colour}
          fontFamily="sans-serif"
          fontSize={size}
          fontWeight={weight}
          letterSpacing={spacing}
          textAnchor={anchor}
        >
          {text}
        </SvgText>
      ))}
    </Svg>
  )
}

interface FadeProps {
  id: string
  colour: string
  /** The opacities from left to right, evenly spread. */
  stops: number[]
  /**
   * Where the first and last stops lie, as fractions of the width of the filled shape.
   */
  from?: number
  to?: number
}

const Fade = ({ id, colour, stops, from = 0, to = 1 }: FadeProps) => (
  <LinearGradient id={id} x1="0" y1="0" x2="1" y2="0">
    {stops.map((opacity, at) => {
      // Needs at least two stops, as a single one would divide by zero. For the seam, three stops
      // from 0.26 to 0.74 land at 0.26, 0.5 and 0.74, so it is darkest in the middle.
      const offset = from + ((to - from) * at) / (stops.length - 1)
      return <Stop key={offset} offset={offset} stopColor={colour} stopOpacity={opacity} />
    })}
  </LinearGradient>
)

/**
 * Moved far off the page and transparent, but still mounted, since the capture needs a live
 * drawing.
 */
const styles = StyleSheet.create({
  away: { position: 'absolute', left: -10_000, top: 0, opacity: 0, pointerEvents: 'none' },
})
