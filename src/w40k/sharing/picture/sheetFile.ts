import { englishDate, tr } from '@/i18n/tr'
import { preloadPictureFonts } from '@/platform/capture'
import type { SharedFile, StagedFile } from '@/platform/share'
import { getFactionBanner } from '@/theme/banners'
import { listTheme } from '@/theme/factionThemes'
import type { Roster } from '@/w40k/lists/records'
import { exportRoster } from '../export/exportRoster'
import { ARE_LIST_LINKS_OFFERED, linksAvailable, qrPayloadFor, shareCodeOf } from '../listLinks'
import { bannerDataUri } from '../paper/bannerData'
import { listSummaryOf } from '../paper/listSummary'
import { layoutPrettyImage } from './prettyImage'
import { PICTURE_FONTS, type Scene } from './scene'

// The last picture that was made of a list, as a file. Kept so that an unchanged list isn't drawn twice.

let held: { key: string; file: StagedFile } | undefined

const dateLabel = () => `Mustered ${englishDate(new Date())}`

/** The key of a picture: everything in the list that the picture and its QR code show. */
export const prettyKey = (roster: Roster, player = ''): string =>
  [
    roster.factionId,
    getFactionBanner(roster.factionId) !== undefined,
    dateLabel(),
    player,
    ...listSummaryOf(roster).dispositions,
    exportRoster(roster, 'quorvel', { player }),
    shareCodeOf(roster),
  ].join('\0')

export const cachedSheet = (key: string): StagedFile | undefined =>
  held?.key === key ? held.file : undefined

export function holdSheet(key: string, file: StagedFile): void {
  held = { key, file }
}

export function dropSheet(): void {
  held = undefined
}

export const sheetFile = ({ id, name }: Roster): SharedFile => ({
  fileName: `quorvel-sheet-${id}.png`,
  mimeType: 'image/png',
  title: tr('{name}: army sheet', { name }),
})

/** Loads what a picture needs while the player is still choosing how to share the list. */
export function preparePicture(roster: Roster): void {
  void bannerDataUri(roster.factionId)
  void linksAvailable()
  preloadPictureFonts(Object.values(PICTURE_FONTS))
  shareCodeOf(roster)
}

interface Built {
  scene: Scene
  /** Whether the QR code has no short link yet. The next picture may have one. */
  lacksLink: boolean
}

/** Lays the picture out, with the banner and a code that a camera can read. */
export async function buildScene(roster: Roster, player?: string): Promise<Built> {
  const { accent, accentBright } = listTheme(roster.factionId)
  // A QR code of the whole list is too fine for most cameras, so it contains a link if possible.
  const [bannerSrc, code] = await Promise.all([
    bannerDataUri(roster.factionId),
    qrPayloadFor(shareCodeOf(roster)),
  ])
  const scene = layoutPrettyImage(roster, {
    accent,
    accentBright,
    bannerSrc,
    player,
    dateLabel: dateLabel(),
    codeText: code.value,
  })
  return { scene, lacksLink: ARE_LIST_LINKS_OFFERED && !code.short }
}

const MOST_BYTES = 80 * 2 ** 20
const LARGEST_SCALE = 2

/** Pixels for each unit of length in the scene. A very long list gets fewer. */
export const rasterScale = ({ width, height }: Pick<Scene, 'width' | 'height'>): number =>
  Math.min(LARGEST_SCALE, Math.sqrt(MOST_BYTES / (4 * width * height)))
