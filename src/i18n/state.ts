import type { Lang, TranslationCatalog } from './tr'

/** What is installed at start and read by every text. Written only by the install operations. */
export const installed = {
  language: 'en' as Lang,
  catalog: new Map() as TranslationCatalog,
  dataLanguage: 'en' as Lang,
  dataCatalog: new Map() as TranslationCatalog,
  /** Answers of `tg`, by English text. */
  gameTexts: new Map<string, string>(),
  /** With English data in a translated app: tells which English texts are game content. */
  isGameText: null as ((english: string) => boolean) | null,
}
