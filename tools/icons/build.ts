// Writes src/ui/icons.ts: the pictures that the app draws, taken from two open icon sets.
//
//   npm install --prefix FOLDER @iconify-json/game-icons @iconify-json/ph
//   npx tsx tools/icons/build.ts FOLDER
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const PICTURES: Record<string, string> = {
  banner: 'game-icons:knight-banner',
  battle: 'game-icons:crossed-swords',
  bug: 'ph:bug-fill',
  camera: 'ph:camera-fill',
  check: 'ph:check-bold',
  'chevron-down': 'ph:caret-down-bold',
  'chevron-right': 'ph:caret-right-bold',
  close: 'ph:x-bold',
  community: 'ph:users-three-fill',
  copy: 'ph:copy-bold',
  crusade: 'game-icons:templar-shield',
  datasheets: 'ph:file-text-fill',
  dice: 'ph:dice-five-fill',
  edit: 'ph:pencil-simple-fill',
  folder: 'ph:folder-fill',
  forces: 'ph:medal-military-fill',
  gears: 'ph:gear-six-fill',
  hq: 'game-icons:barracks-tent',
  install: 'ph:download-simple-bold',
  keywords: 'ph:tag-fill',
  laurel: 'game-icons:laurels',
  lock: 'ph:lock-fill',
  'lock-open': 'ph:lock-open-fill',
  melee: 'ph:sword-fill',
  'mode-auto': 'ph:circle-half-fill',
  moon: 'ph:moon-fill',
  palette: 'ph:palette-fill',
  'patch-notes': 'game-icons:scroll-unfurled',
  plus: 'ph:plus-bold',
  qr: 'ph:qr-code-bold',
  ranged: 'ph:crosshair-bold',
  redo: 'ph:arrow-u-up-right-bold',
  rosters: 'ph:list-checks-bold',
  search: 'ph:magnifying-glass-bold',
  share: 'ph:share-network-fill',
  shield: 'game-icons:checked-shield',
  skull: 'ph:skull-fill',
  spark: 'ph:sparkle-fill',
  split: 'ph:arrows-split-bold',
  star: 'ph:star-fill',
  'star-outline': 'ph:star-bold',
  sun: 'ph:sun-fill',
  swap: 'ph:swap-bold',
  trash: 'ph:trash-fill',
  undo: 'ph:arrow-u-up-left-bold',
}

interface IconSet {
  width?: number
  icons: Record<string, { body: string; width?: number }>
}

const folder = process.argv[2] ?? '.'
const sets = new Map<string, IconSet>()
function setOf(name: string): IconSet {
  const path = join(folder, 'node_modules/@iconify-json', name, 'icons.json')
  const set = sets.get(name) ?? (JSON.parse(readFileSync(path, 'utf8')) as IconSet)
  sets.set(name, set)
  return set
}

const rows = Object.entries(PICTURES).map(([name, picture]) => {
  const [prefix = '', id = ''] = picture.split(':')
  const set = setOf(prefix)
  const icon = set.icons[id]
  if (!icon) throw new Error(`No picture ${picture}`)
  const body = icon.body.replaceAll("'", '&apos;')
  return `  ${/\W/.test(name) ? `'${name}'` : name}: {\n    viewBox: ${icon.width ?? set.width ?? 16},\n    body: '${body}',\n  },\n`
})

writeFileSync(
  new URL('../../src/ui/icons.ts', import.meta.url),
  `// Written by tools/icons/build.ts.

/**
 * The pictures come from Game Icons (game-icons.net, by Lorc, Delapouite and contributors, CC BY 3.0) and from
 * Phosphor Icons (Copyright (c) 2023 Phosphor Icons, MIT License).
 */
export const ICON_CREDIT = 'Icons: game-icons.net (CC BY 3.0), Phosphor Icons (MIT)'

export const Icons = {
${rows.join('')}} satisfies Record<string, { viewBox: number; body: string }>

export type IconName = keyof typeof Icons
`,
)
