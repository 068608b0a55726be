import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fold, straight } from './names.ts'
import { rowsOf } from './tables.ts'

export const LANGUAGES = ['de', 'fr', 'es', 'it'] as const

/** "(Upgrade)" and "(Once per battle)" are remarks of the card. */
const REMARK = / \((?:upgrade|once per[^)]*)\)$/i

/** "Black Sword – Strike" */
const PROFILE = ' – '

/** Slips of single cards: all others spell these names otherwise. */
const SLIPS: readonly (readonly [printed: string, meant: string])[] = [
  ['Akskars', 'Askars'],
  ['Angriffstreitmacht', 'Angriffsstreitmacht'],
  ['Kombi-Wumme', 'Kombiwumme'],
  ['Zarkans Dämonensippe', 'Zarkans Dämonenbund'],
]
const spelt = (text: string) => SLIPS.reduce((name, [printed, meant]) => name.replace(printed, meant), text)

/** The weapon has a row of its own, so what names one of its profiles tells of that alone. */
function cellsOf(row: Record<string, string>): string[] {
  const printed = straight(row.en ?? '')
  const remark = REMARK.test(printed)
  const partsOf = (text: string) =>
    (remark ? text.replace(/ \([^)]*\)$/, '') : text).replace(/[\s,:]+$/, '').split(PROFILE)
  const [weapon = '', ...profile] = partsOf(printed)
  const english = profile.at(-1) ?? weapon
  const locals = LANGUAGES.map((language) => {
    // "Sonnenfinsternis- Speerspitze": the card breaks its line there.
    const printedName = (row[language] ?? '').replace(/(?<=\p{L}-) (?=\p{Lu})/gu, '')
    const [first = '', ...more] = partsOf(spelt(printedName))
    if (!profile.length) return first.trim()
    // Some repeat the weapon, or have the profile in English.
    const local = more.at(-1) ?? ''
    return local === first || local === english ? '' : local.trim()
  })
  return [english, ...locals]
}

/** What is printed in other languages, a line a name: English, German, French, Spanish, Italian. */
export function localNames(dir: string, more: Record<string, string>[] = []): string {
  const names = new Map<string, string>()
  for (const row of [...rowsOf(readFileSync(join(dir, '11e-cards', 'names.tsv'), 'utf8')), ...more]) {
    const cells = cellsOf(row)
    const name = fold(cells[0]!)
    if (!names.has(name) && cells.slice(1).some(Boolean)) names.set(name, cells.join('\t'))
  }
  return `${['en', ...LANGUAGES].join('\t')}\n${[...names.values()].sort().join('\n')}\n`
}
