import type { Lang, TranslationCatalog } from './tr'

/** The installed languages and texts, which every translation uses. Only the install functions write to it. */
export const languageState = {
  language: 'en' as Lang,
  catalog: new Map() as TranslationCatalog,
  dataLanguage: 'en' as Lang,
  dataCatalog: new Map() as TranslationCatalog,
  /** Cached results of `tg`, by English text. */
  gameTexts: new Map<string, string>(),
  /** For English data in a translated app: whether an English text belongs to the game. */
  isGameText: null as ((english: string) => boolean) | null,
}
