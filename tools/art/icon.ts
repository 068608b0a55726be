// Draws assets/icon.png, the app's icon: `npx tsx tools/art/icon.ts`.
import { writeFileSync } from 'node:fs'
import { render } from './render'

const spark = (x: number, y: number, size: number) => {
  const waist = size * 0.16
  return `M${x} ${y - size}Q${x + waist} ${y - waist} ${x + size} ${y}Q${x + waist} ${y + waist} ${x} ${y + size}Q${x - waist} ${y + waist} ${x - size} ${y}Q${x - waist} ${y - waist} ${x} ${y - size}Z`
}

const ticks = Array.from({ length: 48 }, (_, index) => {
  const long = index % 4 === 0
  return `<line x1="512" y1="${long ? 172 : 180}" x2="512" y2="192" stroke="#37C6E8" stroke-opacity="${long ? 0.7 : 0.35}" stroke-width="5" transform="rotate(${index * 7.5} 512 512)"/>`
}).join('')

// The background has the splash screen's colour, so that the icon has no visible edge there. The symbol stays within
// the middle two thirds, since phones cut icons to their own shapes.
const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1024" height="1024" viewBox="0 0 1024 1024">
<defs>
  <linearGradient id="ring" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="#9BF0FF"/><stop offset="0.5" stop-color="#37C6E8"/><stop offset="1" stop-color="#1B7FB0"/></linearGradient>
  <linearGradient id="blade" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="#FFFFFF"/><stop offset="1" stop-color="#63E2FF"/></linearGradient>
</defs>
<rect width="1024" height="1024" fill="#0A0E14"/>
${ticks}
<circle cx="512" cy="512" r="222" fill="none" stroke="url(#ring)" stroke-width="62"/>
<path d="M560 606L606 560L770 738L778 778L738 770Z" fill="#0A0E14" stroke="#0A0E14" stroke-width="44" stroke-linejoin="round"/>
<path d="M560 606L606 560L770 738L778 778L738 770Z" fill="url(#blade)"/>
<path d="${spark(498, 498, 118)}" fill="url(#blade)"/>
</svg>`

async function draw() {
  const [icon] = await render([{ svg, width: 1024, height: 1024, type: 'image/png' }])
  if (icon) writeFileSync(new URL('../../assets/icon.png', import.meta.url), icon)
}

void draw()
