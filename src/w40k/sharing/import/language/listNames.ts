import { hasTranslatedUnitNames, nameInPack, shownName } from '@/i18n/content'
import { loadContentPack } from '@/i18n/contentPack'
import { dataLanguage } from '@/i18n/tr'
import { loadCatalog } from '@/prefs/language'
import type { LocalNames } from './readingRules'

const loading = new Map<string, Promise<LocalNames | undefined>>()

async function loadNames(language: string): Promise<LocalNames | undefined> {
  const [pack, catalog] = await Promise.all([
    loadContentPack(language).catch(() => null),
    loadCatalog(language).catch(() => undefined),
  ])
  return pack ? (name) => nameInPack(pack, name, catalog) : undefined
}

/** The names of the game in another language, to read lists that are written in it. */
export async function listNamesOf(language: string): Promise<LocalNames | undefined> {
  if (language === 'en') return undefined
  // Use the names that the app already shows in this language. They may be missing after an offline start.
  if (language === dataLanguage() && hasTranslatedUnitNames()) return shownName
  const names = loading.get(language) ?? loadNames(language)
  loading.set(language, names)
  const found = await names
  // Forget a failed download, to try again next time.
  if (!found) loading.delete(language)
  return found
}
