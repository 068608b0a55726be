import { installContent } from '@/i18n/content'
import { loadContentPack } from '@/i18n/contentPack'
import {
  chosenLanguagePref,
  currentLanguage,
  DATA_LANGUAGE_PREF_KEY,
  type DataLangPref,
  ENGLISH_NAMES_KEY,
  installCatalog,
  installDataLanguage,
  isDataLangPref,
  LANGUAGE_PREF_KEY,
  type Lang,
  type LangPref,
  matchLanguage,
  type PluralForms,
  type TranslationCatalog,
} from '@/i18n/tr'
import { locale, pageLanguage, tellLanguage } from '@/platform/environment'
import { kvGet, kvSet } from '@/platform/kv'
import { storage } from '@/platform/storage'
import { touchPrefs } from '@/prefs/prefsSync'

const chosen = { language: 'auto' as LangPref, data: 'same' as DataLangPref, englishNames: false }

export const languagePref = (): LangPref => chosen.language
export const dataLanguagePref = (): DataLangPref => chosen.data
export const englishNamesPref = (): boolean => chosen.englishNames

export const deviceLanguage = (): Lang => matchLanguage(locale()) ?? 'en'

export const resolveLanguagePref = (pref: LangPref): Lang => (pref === 'auto' ? deviceLanguage() : pref)

export const resolveDataLanguage = (data: DataLangPref, language: LangPref): Lang =>
  data === 'same' ? resolveLanguagePref(language) : data

type CatalogFile = Promise<{ default: Record<string, string | PluralForms> }>

const CATALOGS: ReadonlyMap<string, () => CatalogFile> = new Map([
  ['de', () => import('@/i18n/catalogs/de.json') as CatalogFile],
  ['fr', () => import('@/i18n/catalogs/fr.json') as CatalogFile],
  ['es', () => import('@/i18n/catalogs/es.json') as CatalogFile],
  ['it', () => import('@/i18n/catalogs/it.json') as CatalogFile],
  ['pl', () => import('@/i18n/catalogs/pl.json') as CatalogFile],
])

/** The interface texts of a language; nothing for one that the app does not speak. */
export async function loadCatalog(language: string): Promise<TranslationCatalog | undefined> {
  if (language === 'en') return new Map()
  const file = await CATALOGS.get(language)?.()
  return file && new Map(Object.entries(file.default))
}

let starting: Promise<Lang> | null = null

/** Installs the chosen languages, once for the life of the app; resolves with the interface's. */
export function initLanguage(): Promise<Lang> {
  starting ??= start()
  return starting
}

async function start(): Promise<Lang> {
  const [language, data, englishNames] = await storage
    .getMany([LANGUAGE_PREF_KEY, DATA_LANGUAGE_PREF_KEY, ENGLISH_NAMES_KEY])
    .catch(() => [])
  const page = pageLanguage()
  chosen.language = chosenLanguagePref(page, language)
  chosen.data = !page && isDataLangPref(data) ? data : 'same'
  chosen.englishNames = englishNames === '1'
  await activate(resolveLanguagePref(chosen.language), resolveDataLanguage(chosen.data, chosen.language))
  tellLanguage(currentLanguage())
  return currentLanguage()
}

async function activate(language: Lang, data: Lang): Promise<void> {
  if (language === 'en' && data === 'en') {
    installCatalog('en', new Map())
    installContent(null)
    return
  }
  const catalogOf = (wanted: Lang) => loadCatalog(wanted).catch(() => undefined)
  const [catalog, dataCatalog, pack, index] = await Promise.all([
    catalogOf(language),
    data === language || data === 'en' ? undefined : catalogOf(data),
    loadContentPack(data),
    // The game stays English: the app language's pack only tells which texts are the game's.
    data === 'en' ? loadContentPack(language) : null,
  ])
  if (catalog) installCatalog(language, catalog)
  else installCatalog('en', new Map())
  if (data !== currentLanguage())
    installDataLanguage(data, (data === language ? catalog : dataCatalog) ?? new Map())
  installContent(pack, { englishNames: chosen.englishNames, index })
}

/** True when the choice is stored. It counts from the next start on. */
async function store(key: string, value: string): Promise<boolean> {
  await kvSet(key, value)
  return (await kvGet(key)) === value
}

export function setLanguagePref(pref: LangPref): Promise<boolean> {
  chosen.language = pref
  return store(LANGUAGE_PREF_KEY, pref)
}

export function setDataLanguagePref(pref: DataLangPref): Promise<boolean> {
  chosen.data = pref
  return store(DATA_LANGUAGE_PREF_KEY, pref)
}

export async function setEnglishNamesPref(on: boolean): Promise<boolean> {
  chosen.englishNames = on
  const stored = await store(ENGLISH_NAMES_KEY, on ? '1' : '0')
  touchPrefs()
  return stored
}
