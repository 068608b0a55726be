import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type ContentPack, contentKey, isFoldableName } from '../../src/i18n/content'
import { glossaryTexts } from '../../src/i18n/glossary'
import { type Lang, TRANSLATED } from '../../src/i18n/tr'
import { builtinEdition } from '../../src/w40k/data/builtin'

/** A language's source file: English names and their translations. */
interface Names {
  factions: Record<string, string>
  keywords: Record<string, string>
  /** Abilities of weapons and units; most can be printed with a value. */
  rules: Record<string, string>
}

/** "6" dice carry another letter in some languages. */
const DIE: Partial<Record<Lang, string>> = { de: 'W', pl: 'K' }

/** Every short text of the game data: names, keywords, printed values. */
export function gameNames(): Set<string> {
  const names = new Set(glossaryTexts().filter(isFoldableName))
  const visit = (value: unknown) => {
    if (typeof value === 'string') {
      if (isFoldableName(value)) names.add(value)
    } else if (value && typeof value === 'object') Object.values(value).forEach(visit)
  }
  visit(builtinEdition(() => {}).factions)
  return names
}

/**
 * The pack of one language. `interfaceTexts` are the English texts of the screens: a game name that equals one is
 * listed even without a translation, so that the app can tell the two apart.
 */
export function buildPack(
  language: Lang,
  { factions, keywords, rules }: Names,
  names: Iterable<string>,
  interfaceTexts: Iterable<string>,
): ContentPack {
  const t: Record<string, string> = {}
  const f: Record<string, string> = {}
  const kw: [string, string][] = []
  const add = (english: string, local: string) => {
    t[contentKey(english)] = local
    f[contentKey(english.toLowerCase())] = contentKey(english)
  }
  for (const [english, local] of Object.entries({ ...factions, ...keywords, ...rules })) add(english, local)
  for (const [english, local] of Object.entries({ ...keywords, ...rules }))
    if (local !== english) kw.push([english, local])

  const byFold = (table: Record<string, string>) =>
    new Map(Object.entries(table).map(([english, local]) => [english.toLowerCase(), local]))
  const localRules = byFold(rules)
  const localKeywords = byFold(keywords)
  const said = new Set([...interfaceTexts].map((text) => text.toLowerCase()))
  for (const name of names) {
    if (t[contentKey(name)] || t[f[contentKey(name.toLowerCase())] ?? '']) continue
    const [, rule = '', value = ''] = /^(.+?)(\s+(?:\{X\}|D?\d+(?:\+\d*)?"?))$/.exec(name) ?? []
    const [, target = '', roll = ''] = /^Anti[- ](.+?)(\s+\d\+?)$/i.exec(name) ?? []
    const localRule = localRules.get(rule.toLowerCase())
    const localTarget = localKeywords.get(target.toLowerCase())
    if (localTarget) {
      add(name, `Anti-${localTarget}${roll}`)
      kw.push([name, `Anti-${localTarget}${roll}`])
    } else if (localRule) add(name, localRule + value.replace('D', DIE[language] ?? 'D'))
    else if (said.has(name.toLowerCase())) f[contentKey(name.toLowerCase())] = contentKey(name)
  }
  return { t, f, kw }
}

/** Writes what the web service gives out: a pack a language, and the manifest with their hashes. */
export function writePacks(root: string, interfaceTexts: Iterable<string>): void {
  const folder = join(root, 'server', 'files', 'i18n')
  mkdirSync(folder, { recursive: true })
  const names = gameNames()
  const packs: Record<string, { url: string; sha256: string }> = {}
  for (const language of TRANSLATED) {
    const source = readFileSync(join(root, 'tools', 'i18n', 'content', `${language}.json`), 'utf8')
    const text = JSON.stringify(buildPack(language, JSON.parse(source), names, interfaceTexts))
    writeFileSync(join(folder, `${language}.json`), text)
    packs[language] = {
      url: `/i18n/${language}.json`,
      sha256: createHash('sha256').update(text).digest('hex'),
    }
  }
  writeFileSync(join(folder, 'manifest.json'), `${JSON.stringify({ packs }, null, 2)}\n`)
}
