import { keywordEnglish } from '@/i18n/content'
import {
  allGlossaryEntries,
  type GlossaryEntry,
  glossaryKey,
  glossaryNames,
  lookupKeyword,
} from '@/i18n/glossary'
import { tr, trk } from '@/i18n/tr'
import type { EditionId } from '@/w40k/data/records'

/** The keywords of an edition. The glossary tells those of the 11th. */
export interface EditionKeywords {
  /** Those that rules texts highlight. */
  names: () => readonly string[]
  lookup: (keyword: string) => GlossaryEntry | null
  entries: () => GlossaryEntry[]
}

const ELEVENTH: EditionKeywords = {
  names: glossaryNames,
  lookup: lookupKeyword,
  entries: allGlossaryEntries,
}

/** Where the 10th edition has another rule under a name; null where it has none, or none that the sources tell. */
const TENTH_TEXTS: ReadonlyMap<string, string | null> = new Map([
  [
    'indirect fire',
    trk(
      'This weapon can be fired at units that the bearer cannot see. Where its whole unit sees no model of the target, subtract 1 from the hit rolls, unmodified rolls of 1-3 fail, and the target has the benefit of cover.',
    ),
  ],
  [
    'psychic',
    trk('Wounds caused by this weapon come from a psychic attack. Some rules protect against those.'),
  ],
  ...['aircraft', 'cleave', 'close quarters', 'fly', 'frame', 'hunter', 'mobile', 'towering'].map(
    (key) => [key, null] as const,
  ),
])

function inTenth(entry: GlossaryEntry | null, key: string): GlossaryEntry | null {
  const text = TENTH_TEXTS.get(key)
  return entry && text ? { ...entry, text: tr(text) } : text === null ? null : entry
}

const TENTH: EditionKeywords = {
  names: () => glossaryNames().filter((name) => TENTH.lookup(name)),
  lookup: (keyword) => inTenth(lookupKeyword(keyword), glossaryKey(keywordEnglish(keyword))),
  entries: () =>
    allGlossaryEntries().flatMap((entry) => inTenth(entry, glossaryKey(entry.title.split('{')[0])) ?? []),
}

export const keywordsOf = (edition: EditionId | undefined): EditionKeywords =>
  edition === '10e' ? TENTH : ELEVENTH
