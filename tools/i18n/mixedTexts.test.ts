/*
 * Checks that no rules text comes out half English and half translated. The English prose is
 * gathered from the data once; then, for each language, its translations are installed, every text
 * is translated and formatted, and names are masked before mixedLanguageSentences looks for
 * sentences with common words of both languages. The installed catalog and content are shared
 * module state, so the installs must come before the calls to tg, and afterEach puts English back.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { formatRulesText, type RulesSpan } from '../../src/datasheets/rulesFormat'
import { translatedSpanText } from '../../src/datasheets/translatedSpanText'
import { installContent, installRuleTexts, isFoldableName, tg } from '../../src/i18n/content'
import { glossaryNames, glossaryTexts } from '../../src/i18n/glossary'
import { installCatalog, TRANSLATED } from '../../src/i18n/tr'
import killTeamRules from '../../src/killteam/data/rules.json'
import killTeams from '../../src/killteam/data/teams.json'
import { CORE_STRATAGEMS } from '../../src/w40k/data/coreStratagems'
import { CORE_STRATAGEMS_10E } from '../../src/w40k/data/coreStratagems10e'
import primaryMissions from '../../src/w40k/data/primaryMissions.json'
import { SECONDARY_INFO } from '../../src/w40k/data/secondaryCards'
import { TWISTS } from '../../src/w40k/data/twists'
import { mixedLanguageSentences } from './mixedTexts'
import { factionsOfAllEditions } from './packs'

const root = join(import.meta.dirname, '..', '..')
const stored = (path: string) => JSON.parse(readFileSync(join(root, path), 'utf8'))

afterEach(() => {
  installCatalog('en', new Map())
  installContent(null)
})

/** All rules prose that the app can show, in English. */
function rulesTexts(): Set<string> {
  const texts = new Set<string>(glossaryTexts())
  // Walks nested data of any shape and adds to `texts`. Array indexes arrive as `field` too, so
  // only a property called "name" is skipped, with all that is inside it. Numbers, booleans and
  // null are passed over. The pattern wants a quote or another bracket after the first one, so a
  // text that begins with "[LETHAL" isn't parsed as JSON.
  const visit = (value: unknown) => {
    if (typeof value === 'string') {
      // Some files store a record as a JSON string.
      if (/^(\{"|\[[{"])/.test(value)) visit(JSON.parse(value))
      else if (!isFoldableName(value)) texts.add(value)
    } else if (value && typeof value === 'object')
      // Skip names: some mix languages on purpose.
      for (const [field, inner] of Object.entries(value)) if (field !== 'name') visit(inner)
  }
  visit([factionsOfAllEditions(), stored('server/files/data/hh3.json'), killTeamRules, killTeams])
  visit([CORE_STRATAGEMS, CORE_STRATAGEMS_10E, SECONDARY_INFO, primaryMissions, TWISTS])
  return texts
}

/** Masks keywords and names of rules, which may be in another language than the sentence around them. */
const prose = (span: RulesSpan) => (span.caps || span.keyword || span.bold ? 'X' : translatedSpanText(span))

test('a sentence with a foreign word in its middle is found, one with foreign names is not', () => {
  // In the first sentence "friendly" and "unit" are English and "oder" is German, so it is found.
  // In the last, "Oath of Moment" is dropped as a name together with its "of", which leaves no
  // English word.
  for (const [language, text, found] of [
    ['de', 'Pick a friendly MONSTER oder FAHRZEUG unit.', true],
    ['pl', 'Your unit can shoot w tej turze.', true],
    ['de', 'Pick a friendly MONSTER or FAHRZEUG unit.', false],
    ['de', 'Die Einheit hat Oath of Moment oder TARNUNG.', false],
  ] as const)
    expect([text, mixedLanguageSentences(text, language).length > 0]).toEqual([text, found])
})

/** Weapons such as "Teeth and claws", whose English names appear in sentences of any language. */
function pairedWeapons(): RegExp {
  // The pattern for names needs a capital on both sides of "and", so "Teeth and claws" would leave
  // an English "and" in a German sentence.
  const names = factionsOfAllEditions().flatMap(({ units }) => units.flatMap((unit) => unit.weapons))
  return new RegExp(
    [...new Set(names.map(({ name }) => name))].filter((name) => / and /.test(name)).join('|'),
    'gi',
  )
}

test('no rules text mixes two languages', () => {
  const texts = rulesTexts()
  const weapons = pairedWeapons()
  const mixed = TRANSLATED.flatMap((language) => {
    installCatalog(language, new Map(Object.entries(stored(`src/i18n/catalogs/${language}.json`))))
    installContent(stored(`server/files/i18n/${language}.json`))
    installRuleTexts(stored(`server/files/i18n/${language}-rules.json`))
    const names = glossaryNames()
    return [...texts].flatMap((text) => {
      // Runs are joined without a gap, since they are pieces of one line. Lines are joined with a
      // line break, which ends a sentence, so words of two lines don't count as mixed.
      const shown = formatRulesText(tg(text), { names }).map((runs) => runs.map(prose).join(''))
      // The capital X is no lower-case word, so a masked name counts for neither language.
      return mixedLanguageSentences(shown.join('\n').replace(weapons, 'X'), language).map(
        (sentence) => `${language}: ${sentence}`,
      )
    })
  })
  // Comparing with an empty list makes a failure show the sentences and their languages.
  expect(mixed).toEqual([])
})
