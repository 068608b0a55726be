/*
 * Answers which keywords an edition has and what they say. An edition without its own texts uses
 * the glossary directly; otherwise its texts are laid over each entry as it is read.
 */
import { memoize } from '@/basics/memoize'
import { keywordEnglish } from '@/i18n/content'
import {
  allGlossaryEntries,
  type GlossaryEntry,
  glossaryKey,
  glossaryNames,
  lookupKeyword,
} from '@/i18n/glossary'
import { tr } from '@/i18n/tr'
import type { EditionId } from '@/w40k/data/records'
import type { PlayRules } from '@/w40k/lists/editions/records'
import { playRulesOf } from '@/w40k/lists/playRules'

/** The keywords of an edition. The glossary covers the 11th; other editions only define what differs. */
export interface EditionKeywords {
  /** The keywords that rules texts highlight. */
  names: () => readonly string[]
  lookup: (keyword: string) => GlossaryEntry | null
  entries: () => GlossaryEntry[]
}

const GLOSSARY: EditionKeywords = {
  names: glossaryNames,
  lookup: lookupKeyword,
  entries: allGlossaryEntries,
}

type Texts = NonNullable<PlayRules['keywords']>

function inEdition(texts: Texts, entry: GlossaryEntry | null, key: string): GlossaryEntry | null {
  // A text replaces the glossary's, null removes the keyword, and a missing key leaves the entry
  // as it is.
  const text = texts.get(key)
  return entry && text ? { ...entry, text: tr(text) } : text === null ? null : entry
}

const ofTexts = memoize((texts: Texts): EditionKeywords => {
  const lookup = (keyword: string) =>
    inEdition(texts, lookupKeyword(keyword), glossaryKey(keywordEnglish(keyword)))
  return {
    // A name stays only if its lookup finds an entry, so removed keywords aren't highlighted.
    names: () => glossaryNames().filter(lookup),
    lookup,
    // Titles can end in a placeholder: "Cleave {X}" is looked up by the part before the brace.
    entries: () =>
      allGlossaryEntries().flatMap(
        (entry) => inEdition(texts, entry, glossaryKey(entry.title.split('{')[0])) ?? [],
      ),
  }
})

export function keywordsOf(edition: EditionId | undefined): EditionKeywords {
  const { keywords } = playRulesOf({ edition })
  return keywords ? ofTexts(keywords) : GLOSSARY
}
