import type { Lang, TranslationCatalog } from './tr'

/** What is installed at the start and used by every text. Only the install functions write to it. */
export const installed = {
  language: 'en' as Lang,
  catalog: new Map() as TranslationCatalog,
  dataLanguage: 'en' as Lang,
  dataCatalog: new Map() as TranslationCatalog,
  /** Cached results of `tg`, by English text. */
  gameTexts: new Map<string, string>(),
  /** For English data in a translated app: tells which English texts belong to the game. */
  isGameText: null as ((english: string) => boolean) | null,
}
