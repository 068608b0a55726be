/*
 * Builds the stylesheet of the themed sheet as one string from two accent colours and the font
 * rules. The layout is made for A4 at 96 dpi, which is about 794 by 1123 px, and the star
 * background is generated and embedded as a data URI. The class names are those that
 * `prettySheet.ts` writes, so a rename has to happen in both places. The media queries stand at
 * the end because they override earlier rules of the same specificity; moved up, they would lose.
 */
import { hexToRgba } from '@/theme/colour'
import type { PrettyOptions } from './prettySheet'
import { seededRandom } from './stars'

/**
 * Each star adds a circle element to the data URI, so this number also drives the size of the
 * document.
 */
const STARS = 110
/**
 * Slightly larger than the 794 by 1123 px page, so a single copy covers a sheet of one page. On a
 * longer sheet the background repeats.
 */
const [SKY_WIDTH, SKY_HEIGHT] = [800, 1130]

/** A picture of stars, as a data URI. */
function starfield(): string {
  // Each call starts a new generator from the same seed and so draws the same picture. A star uses
  // four draws in a fixed order: x, y, radius, opacity. An added or swapped draw would change the
  // whole pattern.
  const draw = seededRandom()
  const stars = Array.from({ length: STARS }, () => {
    const [x, y] = [Math.round(draw() * SKY_WIDTH), Math.round(draw() * SKY_HEIGHT)]
    // About 82 of 100 stars get the small radius, the others the large one.
    const radius = draw() < 0.82 ? 0.7 : 1.2
    // Opacity lies between 0.12 and 0.42, rounded to two decimals, which keeps the markup short. A
    // draw of 0.5 gives 0.12 + 0.15 = 0.27.
    const opacity = Math.round((0.12 + draw() * 0.3) * 100) / 100
    return `<circle cx="${x}" cy="${y}" r="${radius}" fill="#9FC2E8" opacity="${opacity}"/>`
  })
  const size = `width="${SKY_WIDTH}" height="${SKY_HEIGHT}"`
  const sky = `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${stars.join('')}</svg>`
  // The encoding is required: a bare `#` from the fill colour would start a URL fragment, and a
  // double quote would end the `url("…")` that the string is placed in.
  return `data:image/svg+xml,${encodeURIComponent(sky)}`
}

/**
 * The text is plain CSS in a template literal, so neither the compiler nor the `html` tag checks
 * it. `fontCss` is put in unchanged and comes first. It has to supply the font families named
 * below, or the generic fallbacks `sans-serif` and `monospace` are used.
 */
export function prettySheetCss({ accent, accentBright, fontCss }: Omit<PrettyOptions, 'player'>): string {
  // `tint` is the accent at a given opacity and colours the gradients, fills and borders. `glow`
  // does the same for the bright accent and is used for text shadows.
  const tint = (opacity: number) => hexToRgba(accent, opacity)
  const glow = (opacity: number) => hexToRgba(accentBright, opacity)
  // `print-color-adjust: exact` keeps the dark backgrounds, which browsers may drop on paper, and
  // `box-decoration-break: clone` repeats the padding on every printed page. The corner classes
  // need `!important`, since `.panel > i` is more specific and sets their border width to 0. The
  // negative top margin of `.head` pulls the title 58px up over the banner. `main` takes the spare
  // height, so the footer of a short list sits at the bottom of the page. Units and families still
  // refuse to be split in print, where only sections may break.
  return `${fontCss}
* { margin: 0; padding: 0; box-sizing: border-box; -webkit-print-color-adjust: exact;
  print-color-adjust: exact; }
@page { size: A4; margin: 0; }
html { background: #06090E; }
body { width: 794px; max-width: 100%; margin: 0 auto; color: #EAF0F8; font: 12px/1.35 'Chakra Petch', sans-serif;
  overflow-wrap: anywhere; }
.page { position: relative; -webkit-box-decoration-break: clone; box-decoration-break: clone; min-height: 1123px; padding: 22px; display: flex; flex-direction: column; gap: 16px;
  background: radial-gradient(circle at 100% 0, ${tint(0.17)}, transparent 420px),
    radial-gradient(circle at 0 100%, ${tint(0.1)}, transparent 380px), #0A0E14; }
.page > * { position: relative; }
.stars { position: absolute !important; inset: 0; opacity: 0.55; background: url("${starfield()}"); }

.panel { background: rgba(16, 23, 36, 0.92); border: 1px solid rgba(159, 194, 232, 0.1); }
.panel > i { position: absolute; z-index: 1; width: 11px; height: 11px; border: 0 solid ${accentBright}; }
.tl { top: -1px; left: -1px; border-width: 2px 0 0 2px !important; }
.tr { top: -1px; right: -1px; border-width: 2px 2px 0 0 !important; }
.bl { bottom: -1px; left: -1px; border-width: 0 0 2px 2px !important; }
.br { bottom: -1px; right: -1px; border-width: 0 2px 2px 0 !important; }

.banner { position: relative; height: 148px; overflow: hidden;
  background: linear-gradient(120deg, ${tint(0.5)}, ${tint(0.12)} 60%, transparent); }
.banner img { width: 100%; height: 100%; object-fit: cover;
  filter: grayscale(30%) contrast(1.04) brightness(0.82); }
.banner::after { content: ''; position: absolute; inset: 0;
  background: repeating-linear-gradient(rgba(6, 9, 14, 0.14) 0 1px, transparent 1px 4px),
    linear-gradient(${tint(0.2)}, rgba(10, 14, 20, 0.94)); }
.head { position: relative; display: flex; justify-content: space-between; align-items: flex-end; gap: 20px;
  margin-top: -58px; padding: 0 18px; }
.eyebrow, .by, .figures, .chip, h2 span, .tag, .joint, .pick b, .brand span, .brand small {
  font-family: 'Share Tech Mono', monospace; }
.eyebrow { font-size: 10px; letter-spacing: 2.4px; color: ${accentBright}; }
h1 { font-size: 30px; line-height: 1.1; font-weight: 700; margin: 3px 0; }
.faction, .total, .pts, .models { font-family: 'Rajdhani', sans-serif; }
.faction { font-size: 15px; font-weight: 600; }
.faction b { color: ${accentBright}; }
.by { font-size: 9px; letter-spacing: 1.6px; opacity: 0.6; margin-top: 3px; }
.total { text-align: right; white-space: nowrap; }
.total b { display: block; font-size: 42px; line-height: 1; text-shadow: 0 0 18px ${glow(0.55)}; }
.total span { font-size: 13px; opacity: 0.62; }
.chips { display: flex; flex-wrap: wrap; gap: 6px; padding: 12px 18px 14px; }
.chip { font-size: 9.5px; letter-spacing: 1px; padding: 2px 8px; border-radius: 3px; white-space: nowrap;
  color: ${accentBright}; border: 1px solid ${tint(0.55)}; background: ${tint(0.12)}; }
.legal { color: #63E8A2; border-color: rgba(99, 232, 162, 0.5); background: rgba(46, 180, 110, 0.12); }
.issues { color: #F0C452; border-color: rgba(240, 196, 82, 0.5); background: rgba(240, 196, 82, 0.1); }
.warlord { color: #FFF; background: ${tint(0.32)}; }

main { flex: 1; }
.two { columns: 2; column-gap: 16px; }
section, .unit, .family { break-inside: avoid; }
section { margin-bottom: 14px; }
h2 { break-after: avoid; display: flex; align-items: center; gap: 8px; font-size: 12px; font-weight: 600; letter-spacing: 2.2px;
  color: ${accentBright}; margin-bottom: 7px; }
h2 span { font-size: 9px; font-weight: 400; letter-spacing: 1px; color: rgba(234, 240, 248, 0.62); white-space: nowrap; }
h2::after { content: ''; flex: 1; height: 1px;
  background: linear-gradient(90deg, ${tint(0.65)}, transparent); }
.unit { background: #101724; border: 1px solid rgba(159, 194, 232, 0.1); border-radius: 6px; padding: 7px 10px;
  margin-bottom: 7px; }
.top { display: flex; flex-wrap: wrap; align-items: baseline; gap: 2px 7px; }
.name { font-size: 13.5px; font-weight: 600; }
.models { font-size: 13px; font-weight: 600; opacity: 0.62; }
.pts { margin-left: auto; font-size: 16px; font-weight: 700; color: ${accentBright}; }
.pts small { font-size: 9px; margin-left: 3px; opacity: 0.7; }
.nick { font-weight: 600; color: ${accentBright}; }
.loadout { font-size: 11px; color: rgba(234, 240, 248, 0.62); }
.named { font-size: 11px; }
.pick { display: flex; align-items: baseline; gap: 8px; margin-top: 5px; padding: 2px 7px; font-size: 11px;
  background: ${tint(0.1)}; border-left: 2px solid ${tint(0.7)}; }
.pick b { font-size: 8.5px; font-weight: 400; letter-spacing: 1.2px; color: ${accentBright}; }
.pick span:last-child { margin-left: auto; white-space: nowrap; }
.family { position: relative; background: #131B29; border: 1px solid ${tint(0.32)};
  border-left: 2px solid ${accent}; border-radius: 6px; padding: 10px 8px 3px; margin: 6px 0 9px; }
.family .unit { background: #0D141F; }
.tag { position: absolute; top: -7px; right: 8px; font-size: 8px; letter-spacing: 1.6px; padding: 1px 5px;
  color: ${accentBright}; background: #0E1520; border: 1px solid ${tint(0.4)}; border-radius: 2.5px; }
.joint { font-size: 9.5px; letter-spacing: 2px; color: ${accentBright}; margin: -2px 4px 4px; }

footer { display: flex; align-items: center; gap: 16px; padding: 14px; break-inside: avoid; }
.code { flex: none; width: 88px; height: 88px; padding: 5px; border-radius: 3px; background: #FFF; }
.code svg { display: block; width: 100%; height: 100%; }
.scan { flex: 1; }
.scan b { font-size: 11px; letter-spacing: 2px; color: ${accentBright}; }
.scan p { font-size: 10.5px; color: rgba(234, 240, 248, 0.62); }
.figures { font-size: 9px; letter-spacing: 1px; opacity: 0.6; margin-top: 6px; }
.brand { display: flex; flex-direction: column; text-align: right; }
.brand b { font-size: 18px; letter-spacing: 3.5px; text-shadow: 0 0 14px ${glow(0.6)}; }
.brand span { font-size: 10px; color: ${accentBright}; }
.brand small { font-size: 8.5px; opacity: 0.6; }

/* On paper a long section would leave most of a page empty. */
@media print { section { break-inside: auto; } }

@media screen and (max-width: 640px) {
  body { width: auto; font-size: 13px; }
  .page { min-height: 0; padding: 10px; }
  .two { columns: auto; }
  .banner { height: 120px; }
  .head { flex-direction: column; align-items: flex-start; gap: 6px; padding: 0 12px; }
  h1 { font-size: 24px; }
  .total { text-align: left; }
  .eyebrow, .by, .figures, .chip, h2 span { font-size: 10.5px; }
  .chips { padding: 10px 12px 12px; }
  footer { flex-wrap: wrap; }
  .scan { flex-basis: 200px; }
  .brand { margin-left: auto; }
}
`
}
