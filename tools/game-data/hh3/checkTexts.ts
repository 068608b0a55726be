// Compares our rules texts with the sources:
// npx tsx --tsconfig tools/tsconfig.json tools/game-data/hh3/checkTexts.ts SOURCES [NAME | --checked]
// Lists texts that share a run of words with a source, and rules whose wording in the sources has changed since their
// text was last checked. With NAME, it prints the wordings of that rule beside our text. `--checked` records that all
// texts have been checked.
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { copiedWordSequence, wordSequencesInSources } from '../checkTexts.ts'
import { wordingHash } from '../source/factions.ts'
import { fold } from '../source/names.ts'
import { type HeresySources, readHeresySources } from './catalogues.ts'
import { convertHeresy } from './convert.ts'
import { ruleKey } from './texts.ts'

const CHECKED = join(import.meta.dirname, 'texts/checked.txt')

/** Fields of the pack that contain sentences of our own. */
const TEXT_FIELDS = new Set([
  'description',
  'text',
  'ruleText',
  'wargearText',
  'effect',
  'trigger',
  'note',
  'Access Points',
])

interface Passage {
  name: string
  text: string
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Every distinct text in the pack, with the name of the record that contains it. */
export function passagesIn(value: unknown, found = new Map<string, Passage>()): Passage[] {
  if (Array.isArray(value)) for (const each of value) passagesIn(each, found)
  else if (isRecord(value)) {
    const name = String(value.name ?? '')
    for (const [key, inner] of Object.entries(value)) {
      if (typeof inner !== 'string') passagesIn(inner, found)
      else if (TEXT_FIELDS.has(key) && !found.has(inner)) found.set(inner, { name: name || key, text: inner })
    }
  }
  return [...found.values()]
}

/** The texts in the sources, by the name of what they describe. */
export function wordingsIn(value: unknown, found = new Map<string, Set<string>>()): Map<string, Set<string>> {
  const add = (name: unknown, text: unknown) => {
    if (typeof name !== 'string' || typeof text !== 'string' || text.split(' ').length < 5) return
    const key = ruleKey(name)
    found.set(key, (found.get(key) ?? new Set()).add(text))
  }
  if (Array.isArray(value)) for (const each of value) wordingsIn(each, found)
  else if (isRecord(value)) {
    add(value.name, value.description)
    if (Array.isArray(value.characteristics))
      for (const each of value.characteristics) if (isRecord(each)) add(value.name, each.$text)
    for (const inner of Object.values(value)) if (typeof inner === 'object') wordingsIn(inner, found)
  }
  return found
}

const wordingsOf = ({ all }: HeresySources) => wordingsIn(all.flatMap(({ files }) => [...files.values()]))

const hashOfWordings = (wordings: Iterable<string>): string =>
  wordingHash([...wordings].map(fold).sort().join(' '))

/** Names of rules whose wording in the sources no longer matches the recorded hash. */
export function changedNames(
  wordings: ReadonlyMap<string, ReadonlySet<string>>,
  noted: ReadonlyMap<string, string>,
): string[] {
  return [...wordings].filter(([key, texts]) => noted.get(key) !== hashOfWordings(texts)).map(([key]) => key)
}

function main(sourceDir: string, wanted?: string): void {
  const sources = readHeresySources(sourceDir)
  const passages = passagesIn(convertHeresy(sources).data)
  const wordings = wordingsOf(sources)
  const told = new Set(passages.map(({ name }) => ruleKey(name)))
  const ours = new Map([...wordings].filter(([key]) => told.has(key)))
  const lines = existsSync(CHECKED) ? readFileSync(CHECKED, 'utf8').split('\n').filter(Boolean) : []
  const noted = new Map(lines.map((line): [string, string] => [line.slice(9), line.slice(0, 8)]))
  if (wanted === '--checked') {
    const marks = [...ours].map(([key, texts]) => `${hashOfWordings(texts)} ${key}`)
    writeFileSync(CHECKED, `${marks.sort((a, b) => (a.slice(9) < b.slice(9) ? -1 : 1)).join('\n')}\n`)
    return
  }
  if (wanted) {
    for (const text of wordings.get(ruleKey(wanted)) ?? []) console.log(`- ${text}\n`)
    for (const { name, text } of passages) if (ruleKey(name) === ruleKey(wanted)) console.log(`= ${text}\n`)
    return
  }
  const known = wordSequencesInSources([...wordings.values()].flatMap((texts) => [...texts]))
  let findings = 0
  for (const { name, text } of passages) {
    const run = copiedWordSequence(text, known)
    if (run) console.log(`${name}: shares a run of words with a source: "${run}"`)
    if (run) findings++
  }
  const changed = changedNames(ours, noted)
  for (const key of changed) console.log(`${key}: the sources word it otherwise than when it was checked`)
  console.log(`${passages.length} texts, ${findings + changed.length} findings`)
  process.exitCode = findings + changed.length ? 1 : 0
}

if (process.argv[1] === import.meta.filename) {
  const [sourceDir, wanted] = process.argv.slice(2)
  if (!sourceDir) throw new Error('checkTexts.ts SOURCES [NAME | --checked]')
  main(sourceDir, wanted)
}
