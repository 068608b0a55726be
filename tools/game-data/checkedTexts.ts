// Remembers against which wording of a card each of our texts was checked, as hashes in `texts/FOLDER/checked.txt`. If
// a new data version words a card differently, its hash changes, and the text has to be checked again.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { wordingHash } from './source/factions'
import { fold } from './source/names'
import { hasText, type WantedText } from './textSources'
import { readRulesTexts } from './texts'

const wordingKeyOf = ({ wording, places }: WantedText): string =>
  `${wordingHash(fold(wording))} ${places[0]!.kind}`

/** The folder of `texts/` in which a text belongs. */
export const folderOf = ({ file }: WantedText): string => file.split('/')[0]!

/** Splits a list of folders such as "necrons,orks". Throws if a folder doesn't exist. */
export function parseFolderNames(names: string, dir: string): string[] {
  const [folders, known] = [names.split(','), readdirSync(dir)]
  const unknown = folders.find((name) => !known.includes(name))
  if (unknown !== undefined) throw new Error(`no folder "${unknown}" in ${dir}`)
  return folders
}

const linesOf = (file: string): string[] =>
  existsSync(file) ? readFileSync(file, 'utf8').split('\n').filter(Boolean) : []

/** The part of a line that identifies it: "1a2b3c4d ability" in "1a2b3c4d ability My Will Be Done". */
const wordingKeyIn = (line: string): string => line.split(' ', 2).join(' ')

function checkedKeys(dir: string): Set<string> {
  const folders = readdirSync(dir, { withFileTypes: true }).filter((entry) => entry.isDirectory())
  return new Set(folders.flatMap(({ name }) => linesOf(join(dir, name, 'checked.txt')).map(wordingKeyIn)))
}

export interface TextsNeedingWork {
  missing: WantedText[]
  /** Texts whose card has been reworded since they were last checked against it. */
  reworded: WantedText[]
}

export function textsNeedingWork(dir: string, printed: WantedText[]): TextsNeedingWork {
  const texts = readRulesTexts(dir)
  const marks = checkedKeys(dir)
  const isTold = ({ places }: WantedText) => places.every((place) => hasText(texts, place))
  return {
    missing: printed.filter((text) => !isTold(text)),
    reworded: printed.filter((text) => isTold(text) && !marks.has(wordingKeyOf(text))),
  }
}

/** Notes texts as checked, and removes wordings that are on no card any more. `all` has the texts of every card. */
export function markAsChecked(dir: string, checked: WantedText[], all: WantedText[]): void {
  const printed = new Set(all.map(wordingKeyOf))
  for (const folder of new Set(checked.map(folderOf))) {
    const file = join(dir, folder, 'checked.txt')
    const lines = new Map(linesOf(file).map((line) => [wordingKeyIn(line), line]))
    for (const text of checked.filter((each) => folderOf(each) === folder))
      lines.set(wordingKeyOf(text), `${wordingKeyOf(text)} ${text.names.join('; ')}`)
    const kept = [...lines].filter(([mark]) => printed.has(mark)).map(([, line]) => line)
    const nameOf = (line: string) => line.slice(wordingKeyIn(line).length)
    kept.sort((a, b) => (nameOf(a) < nameOf(b) ? -1 : nameOf(a) > nameOf(b) ? 1 : a < b ? -1 : 1))
    mkdirSync(join(dir, folder), { recursive: true })
    writeFileSync(file, `${kept.join('\n')}\n`)
  }
}
