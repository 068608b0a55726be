import type { Lang, TranslationCatalog } from './tr'

/** The installed languages and texts, which every translation uses. Only the install functions write to it. */
export const languageState = {
  language: 'en' as Lang,
  catalog: new Map() as TranslationCatalog,
  dataLanguage: 'en' as Lang,
  dataCatalog: new Map() as TranslationCatalog,
  /** Cached results of `tg`, by English text. */
  gameTexts: new Map<string, string>(),
  /** Recognises game texts. Only set if the app is translated, but the game data stays in English. */
  isGameText: null as ((english: string) => boolean) | null,
}
