import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { HH3Data, HH3Unit } from '@/hh3/data/records'
import { currentModelName } from '@/hh3/lists/nameChanges'
import { slug } from '../source/names.ts'
import { ARMY_LISTS } from './lists.ts'
import { correctedSpelling } from './names.ts'
import type { UnitEntry } from './units.ts'

/**
 * Every unit id ever assigned, with the unit's id in the sources. Saved forces contain these ids, so a unit keeps its
 * id if it is renamed, and has the same one in every list that fields it. A unit that has been recreated in the sources
 * still counts as the same.
 */
const FILE = join(import.meta.dirname, 'ids.txt')

const given = (): [source: string, id: string][] =>
  existsSync(FILE)
    ? readFileSync(FILE, 'utf8')
        .split('\n')
        .filter(Boolean)
        .map((line) => line.split(' ') as [string, string])
    : []

export function unitIds(entries: readonly UnitEntry[]): ReadonlyMap<string, string> {
  const ids = new Map(given())
  const taken = new Set(entries.flatMap(({ node }) => ids.get(node.id) ?? []))
  const names = new Map<string, Set<string>>()
  for (const { node } of entries) {
    const name = slug(correctedSpelling(node.name ?? ''))
    names.set(name, (names.get(name) ?? new Set()).add(node.id))
  }
  for (const { node, list } of entries) {
    if (ids.has(node.id)) continue
    const name = slug(correctedSpelling(node.name ?? ''))
    // Units with the same name get their army's id in front: "iron-hands-inductii-squad".
    const isShared = names.get(name)!.size > 1 && ARMY_LISTS.has(list)
    const id = isShared || taken.has(name) ? `${list}-${name}` : name
    ids.set(node.id, id)
    taken.add(id)
  }
  return ids
}

export function writeUnitIds(ids: ReadonlyMap<string, string>): void {
  const lines = [...ids].sort(([, a], [, b]) => (a < b ? -1 : 1)).map((line) => line.join(' '))
  writeFileSync(FILE, `${lines.join('\n')}\n`)
}

/** Reports units that the new data no longer has. Saved forces would lose them. */
export function missingUnitIds(ids: ReadonlyMap<string, string>, { factions }: HH3Data): string[] {
  const known = new Set(factions.flatMap(({ units }) => units.map(({ id }) => id)))
  return [...new Set(ids.values())]
    .filter((id) => !known.has(id))
    .map((id) => `the unit "${id}" is gone: saved forces hold it`)
}

/**
 * Reports models that seem to have been renamed since the last pack. Saved forces would lose their numbers and wargear.
 */
export function renamedModels(before: HH3Data, { factions }: HH3Data): string[] {
  const last = new Map<string, HH3Unit>(
    before.factions.flatMap(({ id, units }) => units.map((unit) => [`${id}/${unit.id}`, unit] as const)),
  )
  return factions.flatMap(({ id, units }) =>
    units.flatMap((unit) => {
      const place = `${id}/${unit.id}`
      const names = unit.models.map(({ name }) => name)
      const known = last.get(place)?.models.map(({ name }) => currentModelName(unit, name)) ?? []
      const gone = known.filter((name) => !names.includes(name))
      const added = names.filter((name) => !known.includes(name))
      return gone.length && added.length
        ? `${place}: saved forces hold "${gone.join('", "')}", now "${added.join('", "')}" (\`HH3_MODEL_RENAMES\`)`
        : []
    }),
  )
}
