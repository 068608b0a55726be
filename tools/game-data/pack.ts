import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { packSearchIndex } from '@/w40k/screens/search/searchIndex'
import type { CoreRulesChapter } from '../../src/w40k/data/coreRules.ts'
import type { Datasheet, Faction, WeaponProfile } from '../../src/w40k/data/records.ts'
import type { CombatPatrol } from '../../src/w40k/lists/formats/patrols.ts'

/** JSON in plain ASCII, which engines store with one byte per character. */
const ascii = (value: unknown) =>
  JSON.stringify(value).replace(
    /[\u0080-\uffff]/g,
    (char) => `\\u${char.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )

/** A record as a JSON string, to be parsed only when needed. */
export const line = (value: unknown) => ascii(ascii(value))

/** A datasheet whose models refer to its weapons by index. */
function packed(sheet: Datasheet): unknown {
  const weapons = [...sheet.weapons]
  const places = new Map(
    weapons.map((weapon, place) => [JSON.stringify({ ...weapon, ref: undefined }), place]),
  )
  const placesOf = (list: WeaponProfile[]) =>
    list.map((weapon) => {
      const key = JSON.stringify({ ...weapon, ref: undefined })
      const place = places.get(key) ?? weapons.push(weapon) - 1
      places.set(key, place)
      return place
    })
  const models = sheet.composition?.models.map((model) => ({
    ...model,
    fixedWeapons: placesOf(model.fixedWeapons),
    weaponGroups: model.weaponGroups.map((group) => ({
      ...group,
      options: group.options.map((option) => ({ ...option, weapons: placesOf(option.weapons) })),
    })),
  }))
  return { ...sheet, weapons, ...(models && { composition: { ...sheet.composition, models } }) }
}

/**
 * Writes the app's data files: one for each faction, with a line for each unit; one for the Combat Patrol boxes; one
 * for build-your-own characters; one for the search over all factions; and an index.
 */
export function writeBuiltinEdition(
  dir: string,
  factions: Faction[],
  patrols: CombatPatrol[],
  crucibles: ReadonlyMap<string, unknown>,
): void {
  mkdirSync(dir, { recursive: true })
  for (const file of readdirSync(dir)) if (file.endsWith('.json')) rmSync(join(dir, file))
  for (const { units, ...head } of factions) {
    writeFileSync(
      join(dir, `${head.id}.json`),
      `[\n${[head, ...units.map(packed)].map(line).join(',\n')}\n]\n`,
    )
  }
  const homes = Object.fromEntries(patrols.map(({ id, factionId }) => [id, factionId]))
  writeFileSync(join(dir, 'combat-patrols.json'), `[\n${[homes, ...patrols].map(line).join(',\n')}\n]\n`)
  const books = [[...crucibles.keys()], ...crucibles.values()]
  writeFileSync(join(dir, 'crucible.json'), `[\n${books.map(line).join(',\n')}\n]\n`)
  writeFileSync(join(dir, 'search.json'), `[\n${line(packSearchIndex(factions))}\n]\n`)
  const quote = (text = '') => (text.includes("'") ? JSON.stringify(text) : `'${text}'`)
  const rows = factions.map((faction) =>
    [
      '  {',
      `    id: ${quote(faction.id)},`,
      `    name: ${quote(faction.name)},`,
      `    version: ${quote(faction.version)},`,
      `    generatedAt: ${quote(faction.generatedAt)},`,
      `    unitCount: ${faction.units.length},`,
      '  },',
    ].join('\n'),
  )
  writeFileSync(
    join(dir, 'index.ts'),
    `// Written by tools/game-data.

export interface FactionEntry {
  id: string
  name: string
  version: string
  generatedAt: string
  unitCount: number
}

export const FACTIONS: FactionEntry[] = [
${rows.join('\n')}
]
`,
  )
  const ids = [...factions.map(({ id }) => id), 'combat-patrols', 'crucible', 'search']
  writeFileSync(
    join(dir, 'records.ts'),
    `// Written by tools/game-data. Loads each JSON file with game data when it is first needed.

export const FACTION_FILE_READERS: ReadonlyMap<string, () => string[]> = new Map([
${ids.map((id) => `  ['${id}', () => require('./${id}.json')],`).join('\n')}
])
`,
  )
  writeFileSync(
    join(dir, 'fetches.ts'),
    `// Written by tools/game-data. In a browser each file is fetched when it is first needed.

export const FACTION_FILE_FETCHERS: ReadonlyMap<string, () => Promise<{ default: string[] }>> = new Map([
${ids.map((id) => `  ['${id}', () => import('./${id}.json')],`).join('\n')}
])
`,
  )
}

/** Writes an edition as one file for the server, and the manifest that announces it. */
export function writePack<T extends { id: string }>(dir: string, edition: T, schemaVersion = 1): void {
  mkdirSync(dir, { recursive: true })
  // One record per line, so that diffs stay readable.
  const text = ascii({ schemaVersion, ...edition }).replaceAll('},{"id":', '},\n{"id":')
  writeFileSync(join(dir, `${edition.id}.json`), text)
  const manifest = {
    schemaVersion,
    url: `/data/${edition.id}.json`,
    bytes: text.length,
    sha256: createHash('sha256').update(text).digest('hex'),
    generatedAt: new Date().toISOString(),
  }
  writeFileSync(join(dir, `${edition.id}-manifest.json`), `${JSON.stringify(manifest, null, 2)}\n`)
}

/** Writes the index of the core rules, with a line for each chapter. */
export function writeCoreRules(chapters: CoreRulesChapter[]): void {
  const file = join(import.meta.dirname, '../../src/w40k/data/coreRules.json')
  if (chapters.length)
    writeFileSync(file, `[\n${chapters.map((each) => JSON.stringify(each)).join(',\n')}\n]\n`)
}
