/**
 * Builds the game data that the app carries.
 *
 *     npm run data                 corrections and texts over the committed facts
 *     npm run data -- DIR          converts the catalogues of DIR into new facts first
 *     npm run data -- DIR --edition 10e [--out DIR]
 *
 * DIR holds `11e` and `10e` (datasheet catalogues), `mfm` (points document) and `10e-tables`.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { checkEdition } from './check'
import { mergeEdition } from './merge'
import { packEdition } from './pack'
import { CATALOGUES, convertFaction, type FactionFacts, readSources } from './source/factions'
import { readTexts } from './texts'

const here = import.meta.dirname
const factsDir = join(here, 'facts')

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    edition: { type: 'string', default: '11e' },
    out: { type: 'string' },
    force: { type: 'boolean' },
  },
})
const sourceDir = positionals[0]

function convert(dir: string): string[] {
  const sources = readSources(dir)
  const problems: string[] = []
  mkdirSync(factsDir, { recursive: true })
  for (const id of Object.keys(CATALOGUES)) {
    const { facts, problems: own } = convertFaction(id, sources)
    writeFileSync(join(factsDir, `${id}.json`), factsText(facts))
    problems.push(...own.map((problem) => `${id}: ${problem}`))
  }
  return problems
}

/** One unit, one detachment a line: a new catalogue shows as lines that changed. */
function factsText({ units, detachments, ...head }: FactionFacts): string {
  const lines = (list: unknown[]) => list.map((item) => JSON.stringify(item)).join(',\n')
  return `{"faction":${JSON.stringify(head)},\n"units":[\n${lines(units)}\n],\n"detachments":[\n${lines(detachments)}\n]}\n`
}

export function readFacts(dir = factsDir): FactionFacts[] {
  return readdirSync(dir)
    .filter((file) => file.endsWith('.json'))
    .map((file) => {
      const { faction, units, detachments } = JSON.parse(readFileSync(join(dir, file), 'utf8'))
      return { ...faction, units, detachments }
    })
}

const notes = sourceDir && existsSync(sourceDir) ? convert(sourceDir) : []
if (notes.length) console.log(`Told by the conversion:\n${notes.map((note) => `  ${note}`).join('\n')}`)
const { factions, problems, untold } = mergeEdition(readFacts(), readTexts(join(here, 'texts')))
const breaches = [...problems, ...checkEdition(factions)]
for (const [id, missing] of untold) if (missing.length) console.log(`${id}: ${missing.length} texts to write`)
if (breaches.length) {
  console.error(`${breaches.length} breaches:\n${breaches.map((breach) => `  ${breach}`).join('\n')}`)
  process.exitCode = 1
}
if (!breaches.length || values.force)
  packEdition(values.out ?? join(here, '../../src/data/editions/11e'), factions)
