// Draws the banners of factions, features and systems into assets/banners/: `npx tsx tools/art/banners.ts`.
// With a folder as argument it also leaves an overview there.
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { hexToHsv, hsvToHex } from '../../src/theme/colour'
import {
  DEFAULT_FACTION,
  FactionList,
  HH3_DEFAULT_THEME,
  HH3_FACTION_THEMES,
} from '../../src/theme/factionThemes'
import { HH3_MOTIFS } from './hh3Motifs'
import { type BannerColours, MOTIFS, type Motif } from './motifs'
import { render } from './render'
import { seededRandomBetween } from './shapes'

const WIDTH = 1080
const HEIGHT = 396
/**
 * Resolved from this module's own location, so the working directory doesn't matter.
 */
const FOLDER = fileURLToPath(new URL('../../assets/banners/', import.meta.url))

/**
 * Derives both tints from the accent's hue. `light` keeps 22% of its saturation at full value;
 * `dark` gets 10% more saturation, capped at 1: 0.95 would become 1.045 and is cut to 1.
 */
function inkOf(accent: string, bright: string): BannerColours {
  const { h, s } = hexToHsv(accent)
  return { accent, bright, light: hsvToHex(h, s * 0.22, 1), dark: hsvToHex(h, Math.min(1, s * 1.1), 0.1) }
}

/**
 * An undefined `motif` also triggers the default, so an id that `HH3_MOTIFS` lacks is looked up in
 * `MOTIFS` before the error is thrown.
 */
function banner(id: string, accent: string, bright: string, motif: Motif | undefined = MOTIFS[id]): string {
  const ink = inkOf(accent, bright)
  const { h, s } = hexToHsv(accent)
  // Adding 360 before the remainder keeps a turned hue from going negative: hue 3 with turn -8
  // gives 355.
  const shade = (value: number, turn = 0) => hsvToHex((h + turn + 360) % 360, Math.min(1, s * 1.05), value)
  if (!motif) throw new Error(`No motif for ${id}`)
  // Later elements paint over earlier ones: ground, glow, blurred motif, sharp motif, then the two
  // dark fades. The motif is drawn twice, each time with a new generator seeded by the same id, so
  // that the blur lies under the same shapes; one shared generator would carry on its sequence in
  // the second call.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}" viewBox="0 0 ${WIDTH} ${HEIGHT}">
<defs>
  <linearGradient id="ground" x1="0" y1="0" x2="1" y2="0.4"><stop offset="0" stop-color="${shade(0.08)}"/><stop offset="0.6" stop-color="${shade(0.36, -8)}"/><stop offset="1" stop-color="${shade(0.17, 14)}"/></linearGradient>
  <radialGradient id="glow" gradientUnits="userSpaceOnUse" cx="760" cy="190" r="420"><stop offset="0" stop-color="${bright}" stop-opacity="0.62"/><stop offset="0.5" stop-color="${accent}" stop-opacity="0.2"/><stop offset="1" stop-color="${accent}" stop-opacity="0"/></radialGradient>
  <linearGradient id="title" x1="0" y1="0" x2="1" y2="0"><stop offset="0" stop-color="${ink.dark}" stop-opacity="0.95"/><stop offset="0.38" stop-color="${ink.dark}" stop-opacity="0.72"/><stop offset="0.72" stop-color="${ink.dark}" stop-opacity="0"/></linearGradient>
  <linearGradient id="floor" x1="0" y1="0" x2="0" y2="1"><stop offset="0.55" stop-color="${ink.dark}" stop-opacity="0"/><stop offset="1" stop-color="${ink.dark}" stop-opacity="0.6"/></linearGradient>
  <filter id="soft" x="-20%" y="-20%" width="140%" height="140%"><feGaussianBlur stdDeviation="16"/></filter>
</defs>
<rect width="${WIDTH}" height="${HEIGHT}" fill="url(#ground)"/>
<rect width="${WIDTH}" height="${HEIGHT}" fill="url(#glow)"/>
<g filter="url(#soft)" opacity="0.7">${motif(ink, seededRandomBetween(id))}</g>
<g opacity="0.86">${motif(ink, seededRandomBetween(id))}</g>
<rect width="${WIDTH}" height="${HEIGHT}" fill="url(#title)"/>
<rect width="${WIDTH}" height="${HEIGHT}" fill="url(#floor)"/>
</svg>`
}

async function draw(overview?: string) {
  const { accent, accentBright } = DEFAULT_FACTION
  // The SVGs are built before anything is written, so a missing motif stops the run with the old
  // banners untouched.
  const pictures = [
    ...FactionList.map((faction) => ({
      file: `${faction.id}.webp`,
      svg: banner(faction.id, faction.accent, faction.accentBright),
    })),
    { file: 'threat-range.webp', svg: banner('threat-range', accent, accentBright) },
    ...Object.values(HH3_FACTION_THEMES).map((force) => ({
      file: `hh3/${force.id}.webp`,
      svg: banner(force.id, force.accent, force.accentBright, HH3_MOTIFS[force.id]),
    })),
    ...['hero', 'hero-b'].map((id) => ({
      file: `hh3/${id}.webp`,
      svg: banner(id, HH3_DEFAULT_THEME.accent, HH3_DEFAULT_THEME.accentBright, HH3_MOTIFS[id]),
    })),
    { file: 'systems/w40k-11e.webp', svg: banner('w40k-11e', '#C9A227', '#E3C15A') },
  ]
  // Results are matched to `pictures` by index, so both must keep the same order.
  const files = await render(
    pictures.map(({ svg }) => ({ svg, width: WIDTH, height: HEIGHT, type: 'image/webp', quality: 0.62 })),
  )
  let size = 0
  for (const [index, { file }] of pictures.entries()) {
    const data = files[index]!
    size += data.length
    // Some names contain a subfolder, such as `hh3/`, which must exist before the write.
    mkdirSync(dirname(join(FOLDER, file)), { recursive: true })
    writeFileSync(join(FOLDER, file), data)
  }
  console.log(`${files.length} banners, ${Math.round(size / 1024)} KB`)

  if (overview) {
    // Cells show the banners at half size, 540 by 198, in three columns with gaps of 8 and 6.
    // Index 4 lands at x 548, y 204.
    const cells = files.map((data, index) => {
      const at = `x="${(index % 3) * 548}" y="${Math.floor(index / 3) * 204}"`
      // Embedding the image data lets the sheet render without reading the files back.
      return `<image ${at} width="540" height="198" href="data:image/webp;base64,${data.toString('base64')}"/>`
    })
    // A part-filled last row still counts: 10 banners need 4 rows, so 816 pixels.
    const height = Math.ceil(files.length / 3) * 204
    // The width is three steps of 548 less the last gap: 1644 - 8 = 1636.
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1636" height="${height}">${cells.join('')}</svg>`
    const [sheet] = await render([{ svg, width: 1636, height, type: 'image/png' }])
    // The folder isn't created here, so it must already exist.
    writeFileSync(join(overview, 'banners.png'), sheet!)
  }
}

void draw(process.argv[2])
