import { englishDate, tr } from '@/i18n/tr'
import { prepareCapture } from '@/platform/capture'
import type { SharedFile, StagedFile } from '@/platform/share'
import { getFactionBanner } from '@/theme/banners'
import { listTheme } from '@/theme/factionThemes'
import type { Roster } from '@/w40k/lists/records'
import { exportRoster } from '../export/exportRoster'
import { LINKS_OFFERED, linksAvailable, qrPayloadFor, shareCodeOf } from '../listLinks'
import { bannerData } from '../paper/bannerData'
import { listFigures } from '../paper/listFigures'
import { layoutPrettyImage } from './prettyImage'
import { FACES, type Scene } from './scene'

/** The picture of a list as a file, of which the last one is kept: an unchanged list is not drawn twice. */

let held: { key: string; file: StagedFile } | undefined

const dateLabel = () => `Mustered ${englishDate(new Date())}`

/** All that the picture and its scan code show of a list. */
export const prettyKey = (roster: Roster, player = ''): string =>
  [
    roster.factionId,
    getFactionBanner(roster.factionId) !== undefined,
    dateLabel(),
    player,
    ...listFigures(roster).dispositions,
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

/** Gets ready what a picture takes, while the player still chooses how to share the list. */
export function preparePicture(roster: Roster): void {
  void bannerData(roster.factionId)
  void linksAvailable()
  prepareCapture(Object.values(FACES))
  shareCodeOf(roster)
}

interface Built {
  scene: Scene
  /** Its code lacks a link that the next picture may have. */
  lacksLink: boolean
}

/** Lays the picture out, with the banner and a code that a camera can read. */
export async function buildScene(roster: Roster, player?: string): Promise<Built> {
  const { accent, accentBright } = listTheme(roster.factionId)
  // The whole list makes too fine a code for most cameras; a link takes its place where one can be had.
  const [bannerSrc, code] = await Promise.all([
    bannerData(roster.factionId),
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
  return { scene, lacksLink: LINKS_OFFERED && !code.short }
}

const MOST_BYTES = 80 * 2 ** 20
const LARGEST_SCALE = 2

/** How many pixels a unit of the scene gets: a very long list has to do with fewer. */
export const rasterScale = ({ width, height }: Pick<Scene, 'width' | 'height'>): number =>
  Math.min(LARGEST_SCALE, Math.sqrt(MOST_BYTES / (4 * width * height)))
