import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { CARD_FILES, cardsFolderIn } from './cards.ts'
import { fold, normalizedSpelling } from './names.ts'
import { rowsOf } from './tables.ts'

export const LANGUAGES = ['de', 'fr', 'es', 'it'] as const

/** Remarks on a card such as "(Upgrade)" and "(Once per battle)". */
const REMARK = / \((?:upgrade|once per[^)]*)\)$/i

/** Separates a weapon from its profile: "Black Sword – Strike". */
const PROFILE = ' – '

/** Misprints on single cards: all others spell these names differently. */
const SLIPS: readonly (readonly [printed: string, meant: string])[] = [
  ['Akskars', 'Askars'],
  ['Angriffstreitmacht', 'Angriffsstreitmacht'],
  ['Kombi-Wumme', 'Kombiwumme'],
  ['Zarkans Dämonensippe', 'Zarkans Dämonenbund'],
]
const spelt = (text: string) => SLIPS.reduce((name, [printed, meant]) => name.replace(printed, meant), text)

/**
 * The English and local names in a row. For a weapon's profile, only the profile's name: the weapon has a row of its
 * own.
 */
function cellsOf(row: Record<string, string>): string[] {
  const printed = normalizedSpelling(row.en ?? '')
  const remark = REMARK.test(printed)
  const partsOf = (text: string) =>
    (remark ? text.replace(/ \([^)]*\)$/, '') : text).replace(/[\s,:]+$/, '').split(PROFILE)
  const [weapon = '', ...profile] = partsOf(printed)
  const english = profile.at(-1) ?? weapon
  const locals = LANGUAGES.map((language) => {
    // The card has a line break in "Sonnenfinsternis- Speerspitze".
    const printedName = (row[language] ?? '').replace(/(?<=\p{L}-) (?=\p{Lu})/gu, '')
    const [first = '', ...more] = partsOf(spelt(printedName))
    if (!profile.length) return first.trim()
    // The profile's translated name. Drop it if the card only repeats the weapon's name, or the profile's English name.
    const local = more.at(-1) ?? ''
    return local === first || local === english ? '' : local.trim()
  })
  return [english, ...locals]
}

/** One line for each name: English, German, French, Spanish, Italian. */
function tableOf(rows: Record<string, string>[], known: string[] = []): string {
  const names = new Map(known.map((line) => [fold(line.split('\t')[0]!), line]))
  for (const row of rows) {
    const cells = cellsOf(row)
    const name = fold(cells[0]!)
    if (!names.has(name) && cells.slice(1).some(Boolean)) names.set(name, cells.join('\t'))
  }
  return `${['en', ...LANGUAGES].join('\t')}\n${[...names.values()].sort().join('\n')}\n`
}

/** The table of names as cards in other languages print them. */
export const localNames = (dir: string, more: Record<string, string>[] = []): string =>
  tableOf([...rowsOf(readFileSync(join(cardsFolderIn(dir), 'names.tsv'), 'utf8')), ...more])

/** The known names, together with those that newer cards print in several languages. */
export function withNewerNames(known: string, dir: string): string {
  const printed: Record<string, string>[] = []
  for (const folder of [join(dir, '11e-codex'), cardsFolderIn(dir)])
    for (const file of Object.values(CARD_FILES).map((name) => `${name}.json`))
      if (existsSync(join(folder, file)))
        JSON.parse(readFileSync(join(folder, file), 'utf8'), (key, value) => {
          if (key === 'name' && value?.en && value.de)
            printed.push(
              Object.fromEntries(
                ['en', ...LANGUAGES].map((each) => [each, normalizedSpelling(value[each] ?? '')]),
              ),
            )
          return value
        })
  return tableOf(printed, known.trimEnd().split('\n').slice(1))
}
