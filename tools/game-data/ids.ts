import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Faction } from '@/w40k/data/records'
import { fold } from './source/names'

/**
 * Every datasheet id ever used, by faction. Saved lists contain these ids, so a removed one must be in `gone.txt`, or
 * among the `legacyIds` of the datasheet that replaced it.
 */
const file = join(import.meta.dirname, 'ids.txt')

const idsOf = (faction: Faction) => faction.units.map((unit) => `${faction.id}/${unit.id}`)

const linesOf = (path: string): string[] =>
  existsSync(path) ? readFileSync(path, 'utf8').split('\n').filter(Boolean) : []

/** Datasheets that are in no book any more, with their last name: "orks/wurrboy Wurrboy". */
const goneUnits = linesOf(join(import.meta.dirname, 'gone.txt')).map((line) => {
  const [id = ''] = line.split(' ', 1)
  return { id, name: line.slice(id.length + 1) }
})

/** Names of removed datasheets, which rules and lists of leaders may still mention. */
export const REMOVED_DATASHEET_NAMES: ReadonlySet<string> = new Set(goneUnits.map(({ name }) => fold(name)))

export function missingDatasheetIds(factions: Faction[]): string[] {
  const ids = new Set(factions.flatMap(idsOf))
  const legacy = factions.flatMap((faction) =>
    faction.units.flatMap((unit) => (unit.legacyIds ?? []).map((id) => `${faction.id}/${id}`)),
  )
  const known = new Set([...ids, ...legacy, ...goneUnits.map(({ id }) => id)])
  const lost = linesOf(file).filter((id) => !known.has(id))
  const back = goneUnits.filter(({ id }) => ids.has(id))
  return [
    ...lost.map((id) => `the datasheet id "${id}" is gone: lists saved with it find nothing (\`legacyIds\`)`),
    ...back.map(({ id }) => `the datasheet "${id}" is back: take it out of gone.txt`),
  ]
}

export function writeDatasheetIds(factions: Faction[]): void {
  const all = new Set([...linesOf(file), ...factions.flatMap(idsOf)])
  writeFileSync(file, `${[...all].sort().join('\n')}\n`)
}
