// Helps to write texts: prints each text that is missing or whose card has been reworded since it was last checked,
// with the card's words beside ours.
// Usage: `npx tsx tools/game-data/compare.ts SOURCES FOLDER[,FOLDER] [WORDS] [--kind stratagem] [--checked]`
// FOLDER is one in `texts/`: a faction's, or one that several factions share ("astartes", "chaos", "all"). WORDS limit
// the output to a datasheet, a detachment or a rule. With `--checked`, the reworded texts in the output are then marked
// as checked against today's cards. Without FOLDER, it prints for each folder how many texts need work.
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { builtinFactions, printedBooks } from './books'
import { folderOf, markAsChecked, parseFolderNames, textsNeedingWork } from './checkedTexts'
import { lostValues } from './checkTexts'
import { printedTexts } from './printedTexts'
import { fold } from './source/names'
import { type WantedText, wantedTexts } from './textSources'
import { readRulesTexts } from './texts'

// Exit quietly if the reader of the output closes the pipe early, as `head` does.
process.stdout.on('error', () => process.exit())

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { kind: { type: 'string' }, checked: { type: 'boolean', default: false } },
})
const [sourceDir, where, ...words] = positionals
if (!sourceDir) throw new Error('compare.ts SOURCES FOLDER[,FOLDER] [WORDS] [--kind KIND] [--checked]')

const dir = join(import.meta.dirname, 'texts')
const folders = where ? parseFolderNames(where, dir) : []
const texts = readRulesTexts(dir)
const printed = wantedTexts(printedTexts(builtinFactions(), printedBooks(sourceDir)))
const waiting = textsNeedingWork(dir, printed)

/** Prints the heading of a text, the card's words and ours. */
function show({ names, owners, places, wording }: WantedText): void {
  const indented = (text: string) => text.replace(/\n/g, '\n    ')
  const bearers = [...new Set(places.map((place) => place.owner))].filter(Boolean).join('; ')
  console.log(`\n## ${names.join('; ')}`)
  if (bearers) console.log(owners.length ? `@ ${bearers}` : `(${bearers})`)
  console.log(`  card: ${indented(wording)}`)
  for (const entry of new Set(places.flatMap((place) => texts.entryFor(place) ?? []))) {
    console.log(`  ours, ${entry.file}:${entry.line}: ${indented(entry.text)}`)
    const lost = lostValues(wording, entry.text)
    if (lost.length) console.log(`  the card has ${lost.join(', ')}, the text has not`)
  }
}

function chosen(list: WantedText[]): WantedText[] {
  const wanted = fold(words.join(' '))
  const place = ({ file, places: [first] }: WantedText) => `${file} ${first?.owner}`
  return list
    .filter((text) => folders.includes(folderOf(text)))
    .filter(({ places }) => !values.kind || places[0]?.kind === values.kind)
    .filter(({ places }) => places.some(({ owner, name }) => fold(`${owner} ${name}`).includes(wanted)))
    .sort((a, b) => (place(a) < place(b) ? -1 : 1))
}

function print(title: string, list: WantedText[]): void {
  let file = ''
  for (const text of list) {
    if (text.file !== file) console.log(`\n=== ${text.file}: ${title}`)
    file = text.file
    show(text)
  }
}

if (folders.length) {
  const [missing, reworded] = [chosen(waiting.missing), chosen(waiting.reworded)]
  print('missing', missing)
  print('to hold against the card', reworded)
  console.log(`\n${missing.length} texts are missing, ${reworded.length} are to be held against their card`)
  if (values.checked) markAsChecked(dir, reworded, printed)
} else {
  for (const folder of [...new Set(printed.map(folderOf))].sort()) {
    const count = (list: WantedText[]) => list.filter((text) => folderOf(text) === folder).length
    console.log(
      `${folder}: ${count(waiting.missing)} missing, ${count(waiting.reworded)} to hold against the card`,
    )
  }
}
