// Helps to write the 10th edition's texts: prints the source's wording for every rule without a text, and the faults of
// the texts in `texts10e`. Exits with 1 if there are any.
// Usage: `npx tsx --tsconfig tools/tsconfig.json tools/game-data/tenthTexts.ts SOURCES`
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { checkTextFormats, copiedWordSequence, wordSequencesInSources } from './checkTexts'
import { mergeTenthEdition, TENTH_TEXTS_DIR } from './mergeTenth'
import { CATALOGUES, convertFaction, wordingHash } from './source/factions'
import { rowsOf } from './source/tables'
import { readTenthSources } from './source/tenth'
import { readRulesTexts } from './texts'

const [sourceDir] = process.argv.slice(2)
if (!sourceDir) throw new Error('tenthTexts.ts SOURCES')
const sources = readTenthSources(sourceDir)
const facts = Object.keys(CATALOGUES).map((id) => convertFaction(id, sources, '10e').facts)

/** Source wordings by their hash. */
const wordings = new Map<string, string>()
function gather(node: unknown): void {
  if (typeof node === 'string') wordings.set(wordingHash(node), node)
  else if (node && typeof node === 'object') Object.values(node).forEach(gather)
}
for (const { files } of sources.editions) gather([...files.values()])

const { untold, untoldStratagems } = mergeTenthEdition(sourceDir, facts)
for (const { id, units, detachments } of facts) {
  for (const { name: owner, wordings: marks } of [...units, ...detachments]) {
    for (const [name, mark] of Object.entries(marks)) {
      if (untold.get(id)?.includes(`${owner}: ${name}`))
        console.log(`\n${id}\n# ${owner}\n## ${name}\n${wordings.get(mark) ?? ''}`)
    }
  }
}
const cards = rowsOf(readFileSync(join(sourceDir, '10e-tables', 'Stratagems.tsv'), 'utf8'))
for (const { detachment, name, description = '' } of cards) {
  if (untoldStratagems.has(`${detachment}: ${name}`))
    console.log(`\n# ${detachment}\n## ${name}\n${description}`)
}

const texts = readRulesTexts(TENTH_TEXTS_DIR)
const known = wordSequencesInSources([
  ...wordings.values(),
  ...cards.map(({ description = '' }) => description),
])
const faults = [
  ...checkTextFormats(texts).map(({ where, fault }) => `${where}: ${fault}`),
  ...texts.entries.flatMap((entry) => {
    const run = entry.names[0] === 'Transport' ? undefined : copiedWordSequence(entry.text, known)
    return run
      ? [`${entry.file}:${entry.line} ${entry.names[0]}: shares a run of words with a source: "${run}"`]
      : []
  }),
]
for (const fault of faults) console.log(fault)
const missing = [...untold.values()].flat().length + untoldStratagems.size
console.log(`${missing} texts are missing, ${faults.length} findings in ${texts.entries.length} texts`)
process.exitCode = missing || faults.length ? 1 : 0
