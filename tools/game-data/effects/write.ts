import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Datasheet, Faction } from '@/w40k/data/records'
import type { CombatPatrol } from '@/w40k/lists/formats/patrols'
import type { StoredEffects } from '@/w40k/threat/effects/stored'
import { line } from '../pack'
import { type RulesTexts, readStratagem } from '../texts'
import { type FoundEffects, findEffects } from './findEffects'
import { type HandWrittenRows, rowsOf } from './rows'

// Writes the simulator's part of the game data.

interface Game {
  factions: readonly Faction[]
  patrols: readonly CombatPatrol[]
  /** The books of options from which players build their own characters, by faction id. */
  books: ReadonlyMap<string, unknown>
}

/**
 * Collects the abilities from an option tree. Texts that only list a specialism's changes are left out: those are
 * calculated from the option itself.
 */
function abilityTextsIn(value: unknown): string[] {
  if (typeof value === 'string')
    return /^(?!(?:This model|Models in this unit) gets? ).{20,}\.$/s.test(value) ? [value] : []
  return typeof value === 'object' && value ? Object.values(value).flatMap(abilityTextsIn) : []
}

export const handWrittenEffectsIn = (...texts: RulesTexts[]): HandWrittenRows =>
  rowsOf(
    texts.flatMap(({ entries }) => entries).filter(({ row }) => row),
    (entry) =>
      entry.kind === 'stratagem'
        ? readStratagem(entry, entry.owners[0] ?? '', entry.folder).effect
        : entry.text,
  )

export function findGameEffects({ factions, patrols, books }: Game, rows: HandWrittenRows): FoundEffects {
  const beside = (id: string) => {
    const boxes = patrols.filter(({ factionId }) => factionId === id)
    const units: Datasheet[] = boxes.flatMap((box) => box.units)
    return { units, texts: abilityTextsIn(books.get(id)) }
  }
  const withBoxes = factions.map((faction) => {
    const boxes = patrols
      .filter(({ factionId }) => factionId === faction.id)
      .map(({ detachment }) => detachment)
    return boxes.length ? { ...faction, detachments: [...(faction.detachments ?? []), ...boxes] } : faction
  })
  return findEffects(withBoxes, beside, rows)
}

const list = join(import.meta.dirname, 'found.txt')

/** Writes a file for each faction, the two modules that find them, and the list of all effects. */
export function writeEffects(dir: string, { files, lines }: FoundEffects): void {
  mkdirSync(dir, { recursive: true })
  for (const [id, file] of files) writeFileSync(join(dir, `${id}.json`), `[\n${line(file)}\n]\n`)
  const ids = [...files.keys()]
  writeFileSync(
    join(dir, 'records.ts'),
    `// Written by tools/game-data. Loads the JSON file with the effects of a faction's rules when it is first needed.

export const EFFECTS: ReadonlyMap<string, () => string[]> = new Map([
${ids.map((id) => `  ['${id}', () => require('./${id}.json')],`).join('\n')}
])
`,
  )
  writeFileSync(
    join(dir, 'fetches.ts'),
    `// Written by tools/game-data. In a browser each file is fetched when it is first needed.

export const EFFECT_FILE_FETCHERS: ReadonlyMap<string, () => Promise<{ default: string[] }>> = new Map([
${ids.map((id) => `  ['${id}', () => import('./${id}.json')],`).join('\n')}
])
`,
  )
  writeFileSync(list, `${[...lines].sort().join('\n')}\n`)
}

export const effectsByFaction = ({ files }: FoundEffects): Record<string, StoredEffects> =>
  Object.fromEntries(files)
