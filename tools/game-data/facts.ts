import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { FactionFacts } from './source/factions'

// Stores what the build has taken from the sources, in the folder `facts`: one file for each faction, with one line for
// each unit or detachment, so that diffs stay readable.

const factsDir = join(import.meta.dirname, 'facts')

export function writeFactionFacts({ units, detachments, ...faction }: FactionFacts): void {
  const lines = (list: unknown[]) => list.map((item) => JSON.stringify(item)).join(',\n')
  const text = `{"faction":${JSON.stringify(faction)},\n"units":[\n${lines(units)}\n],\n"detachments":[\n${lines(detachments)}\n]}\n`
  mkdirSync(factsDir, { recursive: true })
  writeFileSync(join(factsDir, `${faction.id}.json`), text)
}

export const readFactionFacts = (): FactionFacts[] =>
  readdirSync(factsDir)
    .filter((file) => file.endsWith('.json'))
    .map((file) => {
      const { faction, units, detachments } = JSON.parse(readFileSync(join(factsDir, file), 'utf8'))
      return { ...faction, units, detachments }
    })
