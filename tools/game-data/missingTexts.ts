// Prints the source wordings for which we have no text yet, under the headings that the text files need.
// Usage: `npx tsx tools/game-data/missingTexts.ts SOURCES [FACTION[,FACTION]] [KIND[,KIND]]`
// FACTION can also be a shared folder of `texts/` ("astartes", "all"). Without a FACTION, only counts the missing
// texts.
import path from 'node:path'
import { hasText, readSourceTexts, wantedTexts } from './textSources'
import { readRulesTexts } from './texts'

const [sourceDir, where, kinds] = process.argv.slice(2)
if (!sourceDir) throw new Error('missingTexts.ts SOURCES [FACTION[,FACTION]] [KIND[,KIND]]')
const texts = readRulesTexts(path.join(import.meta.dirname, 'texts'))
const missing = wantedTexts(readSourceTexts(sourceDir)).filter(
  ({ places }) => !places.every((place) => hasText(texts, place)),
)

if (!where) {
  const count = new Map<string, { texts: number; words: number }>()
  for (const { file, wording } of missing) {
    const row = count.get(file) ?? { texts: 0, words: 0 }
    count.set(file, { texts: row.texts + 1, words: row.words + wording.split(' ').length })
  }
  for (const [file, row] of [...count].sort()) console.log(`${file}: ${row.texts} texts, ${row.words} words`)
} else {
  const folders = where.split(',')
  const wanted = missing.filter(
    ({ file, places }) =>
      (folders.includes(file.split('/')[0]!) || places.some((place) => folders.includes(place.faction))) &&
      (!kinds || kinds.split(',').includes(places[0]!.kind)),
  )
  wanted.sort((a, b) => (a.file < b.file ? -1 : a.file > b.file ? 1 : 0))
  let file = ''
  let owner = ''
  for (const text of wanted) {
    if (text.file !== file) console.log(`\n=== ${text.file}`)
    const heading = text.places[0]!.owner
    if ((text.file !== file || heading !== owner) && !text.owners.length) console.log(`(${heading})`)
    file = text.file
    owner = heading
    console.log(
      `## ${text.names.join('; ')}${text.owners.length ? `\n@ ${text.owners.join('; ')}` : ''}\n${text.wording}`,
    )
  }
  console.log(`\n${wanted.length} texts`)
}
