// Brings the translations up to date: `npm run i18n`. Adds an empty entry for every new text of the app and every new
// sentence of the rules, checks all translations, and writes the content packs. `-- --check` writes nothing, `-- --prune`
// drops what the app no longer says.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PLURAL_PREFIX, TRANSLATED } from '../../src/i18n/tr'
import { entryFaults, pluralCategories, type TranslationEntry, withLocalSpacing } from './entryFaults'
import { headingsWithPlaceholders } from './optionHeadings'
import { readTranslations, translatableRulesTexts, untranslatedStratagems, writePacks } from './packs'
import { readRulesTable, rowFaults, updateRulesTable } from './rulesTable'
import { sourceTexts } from './sourceTexts'

const root = join(import.meta.dirname, '..', '..')
const options = process.argv.slice(2)
const { keys, unread } = sourceTexts(root)
const order = new Intl.Collator('en', { sensitivity: 'base' })
/**
 * A plural entry counts as empty only while all its forms are blank. One filled form is enough to
 * keep it.
 */
const isEmpty = (entry: TranslationEntry) =>
  typeof entry === 'string' ? entry === '' : !Object.values(entry).some(Boolean)

const eachForm = (entry: TranslationEntry, change: (text: string) => string): TranslationEntry =>
  typeof entry === 'string'
    ? change(entry)
    : Object.fromEntries(Object.entries(entry).map(([category, form]) => [category, change(form)]))

for (const place of unread) console.warn(`${place}: not a plain text, so no catalog gets it`)

let faulty = 0
for (const language of TRANSLATED) {
  const file = join(root, 'src', 'i18n', 'catalogs', `${language}.json`)
  const entries = new Map(
    Object.entries(JSON.parse(readFileSync(file, 'utf8')) as Record<string, TranslationEntry>),
  )
  const unused = [...entries.keys()].filter((key) => !keys.has(key))
  // A translated text that the app no longer uses stays until `--prune`, so that the work on it
  // isn't lost. Blank entries hold no work and go at once.
  for (const key of unused)
    if (isEmpty(entries.get(key) ?? '') || options.includes('--prune')) entries.delete(key)
  // All new plural keys of a language share this object at first. eachForm below builds a new one
  // for each key.
  const blank = Object.fromEntries(pluralCategories(language).map((category) => [category, '']))
  for (const key of keys) if (!entries.has(key)) entries.set(key, key.startsWith(PLURAL_PREFIX) ? blank : '')
  for (const [key, written] of entries) {
    // Spaces are set before the check, so a plain space typed before a French colon is no fault.
    // Setting them again changes nothing, which keeps repeated runs stable. Replacing the value of
    // an existing key doesn't disturb the loop over the Map.
    const entry = eachForm(written, (text) => withLocalSpacing(language, text))
    entries.set(key, entry)
    for (const fault of entryFaults(language, key, entry)) {
      console.error(`${language}: ${JSON.stringify(key)} ${fault}`)
      faulty += 1
    }
  }
  for (const name of untranslatedStratagems(readTranslations(root, language))) {
    console.error(`${language}: the core stratagem ${JSON.stringify(name)} has no translation`)
    faulty += 1
  }
  const missing = [...keys].filter((key) => isEmpty(entries.get(key) ?? '')).length
  console.log(`${language}: ${missing} of ${keys.size} texts missing, ${unused.length} unused`)
  // Skips only the writing: faults and missing texts have been reported by now.
  if (options.includes('--check')) continue
  // The collator treats "On" and "on" as equal. Comparing the strings themselves then settles the
  // order, so it doesn't depend on how the file was sorted before.
  const sorted = [...entries].sort(([a], [b]) => order.compare(a, b) || (a < b ? -1 : 1))
  writeFileSync(file, `${JSON.stringify(Object.fromEntries(sorted), null, 1)}\n`)
}
// The table is checked as it is on disk, before updateRulesTable changes it further down.
for (const fault of [...readRulesTable(root).values()].flatMap(rowFaults)) {
  console.error(fault)
  faulty += 1
}
if (!options.includes('--check')) {
  const spoken = translatableRulesTexts(root)
  const said = [...spoken.sentences, ...headingsWithPlaceholders(spoken.headings)]
  // updateRulesTable runs first, being an argument, and its result goes into the packs.
  writePacks(root, keys, spoken, updateRulesTable(root, said, options.includes('--prune')))
}
// Faults don't stop the writing above; they only make the command fail at its end.
process.exitCode = faulty > 0 ? 1 : 0
