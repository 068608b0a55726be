import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Faction } from '@/w40k/data/records'

/**
 * Every datasheet id that was ever given out, by faction. Saved lists hold them, so an id that is gone must be
 * among the `legacyIds` of the datasheet that took its place.
 */
const file = join(import.meta.dirname, 'ids.txt')

const idsOf = (faction: Faction) => faction.units.map((unit) => `${faction.id}/${unit.id}`)

const given = (): string[] => (existsSync(file) ? readFileSync(file, 'utf8').split('\n').filter(Boolean) : [])

export function lostIds(factions: Faction[]): string[] {
  const known = new Set(
    factions.flatMap((faction) => [
      ...idsOf(faction),
      ...faction.units.flatMap((unit) => (unit.legacyIds ?? []).map((id) => `${faction.id}/${id}`)),
    ]),
  )
  return given()
    .filter((id) => !known.has(id))
    .map((id) => `the datasheet id "${id}" is gone: lists saved with it find nothing (\`legacyIds\`)`)
}

export function rememberIds(factions: Faction[]): void {
  const all = new Set([...given(), ...factions.flatMap(idsOf)])
  writeFileSync(file, `${[...all].sort().join('\n')}\n`)
}
