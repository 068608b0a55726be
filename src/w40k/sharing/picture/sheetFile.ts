import { tr } from '@/i18n/tr'
import type { SharedFile } from '@/platform/share'
import { listTheme } from '@/theme/factionThemes'
import type { Roster } from '@/w40k/lists/records'
import { exportRoster } from '../export/exportRoster'
import { qrPayloadFor, shareCodeOf } from '../listLinks'
import { bannerData } from '../paper/bannerData'
import { englishDate } from '../paper/musteredLabel'
import { layoutPrettyImage } from './prettyImage'
import type { Scene } from './scene'

/** The picture of a list as a file, of which the last one is kept: an unchanged list is not drawn twice. */

let held: { key: string; location: string } | undefined

/** All that the picture and its scan code show of a list. */
export const prettyKey = (roster: Roster, player = ''): string =>
  [roster.factionId, player, exportRoster(roster, 'quorvel', { player }), shareCodeOf(roster)].join('\0')

export const cachedSheet = (key: string): string | undefined =>
  held?.key === key ? held.location : undefined

export function holdSheet(key: string, location: string): void {
  held = { key, location }
}

export function dropSheet(): void {
  held = undefined
}

export const sheetFile = ({ id, name }: Roster): SharedFile => ({
  fileName: `quorvel-sheet-${id}.png`,
  mimeType: 'image/png',
  title: tr('{name}: army sheet', { name }),
})

/** Lays the picture out, with the banner and a code that a camera can read. */
export async function buildScene(roster: Roster, player?: string): Promise<Scene> {
  const { accent, accentBright } = listTheme(roster.factionId)
  // The whole list makes too fine a code for most cameras; a link takes its place where one can be had.
  const [bannerSrc, code] = await Promise.all([
    bannerData(roster.factionId),
    qrPayloadFor(shareCodeOf(roster)),
  ])
  const dateLabel = `Mustered ${englishDate(new Date())}`
  return layoutPrettyImage(roster, {
    accent,
    accentBright,
    bannerSrc,
    player,
    dateLabel,
    codeText: code.value,
  })
}

const MOST_BYTES = 80 * 2 ** 20
const LARGEST_SCALE = 2

/** How many pixels a unit of the scene gets: a very long list has to do with fewer. */
export const rasterScale = ({ width, height }: Pick<Scene, 'width' | 'height'>): number =>
  Math.min(LARGEST_SCALE, Math.sqrt(MOST_BYTES / (4 * width * height)))
