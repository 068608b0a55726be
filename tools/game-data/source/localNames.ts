import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fold, straight } from './names.ts'
import { rowsOf } from './tables.ts'

export const LANGUAGES = ['de', 'fr', 'es', 'it'] as const

/** "(Upgrade)" and "(Once per battle)" are remarks of the card. */
const REMARK = / \((?:upgrade|once per[^)]*)\)$/i

/** What is printed in other languages, a line a name: English, German, French, Spanish, Italian. */
export function localNames(dir: string, more: Record<string, string>[] = []): string {
  const names = new Map<string, string>()
  for (const row of [...rowsOf(readFileSync(join(dir, '11e-cards', 'names.tsv'), 'utf8')), ...more]) {
    const english = straight(row.en ?? '')
    const has = REMARK.test(english)
    const bare = (text = '') => (has ? text.replace(/ \([^)]*\)$/, '') : text).trim()
    const line = [bare(english), ...LANGUAGES.map((language) => bare(row[language]))].join('\t')
    if (!names.has(fold(english))) names.set(fold(english), line)
  }
  return `${['en', ...LANGUAGES].join('\t')}\n${[...names.values()].sort().join('\n')}\n`
}
