import { type ContentPack, installContent, installLateTexts, installRuleTexts } from '@/i18n/content'
import { fetchNames, fetchRules } from '@/i18n/contentPack'
import {
  chosenLanguagePref,
  currentLanguage,
  type DataLangPref,
  dataLanguage,
  installCatalog,
  installDataLanguage,
  isDataLangPref,
  isLangPref,
  type Lang,
  type LangPref,
  matchLanguage,
  type PluralForms,
  type TranslationCatalog,
} from '@/i18n/tr'
import { locale, pageLanguage, setPageLanguage } from '@/platform/environment'
import { type Pref, pref, reloadAndSavePrefs, whenPrefsLoaded } from './pref'
import { isOn, validatedBy } from './readers'

const language = pref({ key: 'language', first: 'auto', read: validatedBy(isLangPref), synced: false })
const gameLanguage = pref({
  key: 'dataLanguage',
  first: 'same',
  read: validatedBy(isDataLangPref),
  synced: false,
})
const englishNames = pref({ key: 'englishNames', first: false, read: isOn, synced: true })

/**
 * If a web page hosts the app, the page's language applies to the interface and to the game data, whatever the player
 * has chosen.
 */
export const languagePref = (): LangPref => chosenLanguagePref(pageLanguage(), language.get())
export const dataLanguagePref = (): DataLangPref => (pageLanguage() ? 'same' : gameLanguage.get())
export const englishNamesPref = englishNames.get

export const deviceLanguage = (): Lang => matchLanguage(locale()) ?? 'en'

export const resolveLanguagePref = (choice: LangPref): Lang => (choice === 'auto' ? deviceLanguage() : choice)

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

/** The interface texts of a language; undefined if the app doesn't support it. */
export async function loadCatalog(language: string): Promise<TranslationCatalog | undefined> {
  if (language === 'en') return new Map()
  const file = await CATALOGS.get(language)?.()
  return file && new Map(Object.entries(file.default))
}

let starting: Promise<Lang> | null = null

/** Installs the chosen languages, once per run of the app; resolves to the language of the interface. */
export function initLanguage(): Promise<Lang> {
  starting ??= start()
  return starting
}

async function start(): Promise<Lang> {
  await whenPrefsLoaded()
  const chosen = languagePref()
  await activate(resolveLanguagePref(chosen), resolveDataLanguage(dataLanguagePref(), chosen))
  setPageLanguage(currentLanguage())
  return currentLanguage()
}

/**
 * How long the app's start or a page waits for translated game texts from the web service. Texts that arrive later
 * still appear on the open page.
 */
const PATIENCE_MS = 4000

/**
 * Set if translated game texts didn't arrive in time: later starts don't wait for them until a download has succeeded.
 */
const waitedInVain = pref({ key: 'waitedInVain', first: false, read: isOn, synced: false })

let waitNoMore = () => {}
/** Resolves once the wait for translated game texts has timed out, so that no page waits for them again. */
const waitedEnough = new Promise<null>((resolve) => {
  waitNoMore = () => resolve(null)
})

/** Limits the wait for the web service only: reading from the device may take as long as it takes. */
async function patiently<T>(get: (onAsking: () => void) => Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const giveUp = () => {
    waitNoMore()
    waitedInVain.set(true)
  }
  try {
    const texts = await get(() => {
      timer ??= setTimeout(giveUp, waitedInVain.get() ? 0 : PATIENCE_MS)
    })
    if (timer && waitedInVain.get()) waitedInVain.set(false)
    return texts
  } finally {
    clearTimeout(timer)
  }
}

/** The language whose game names couldn't be loaded when the app started; null if none are missing. */
let missingNamesLanguage: Lang | null = null

/**
 * Installs translated game names. If the game data stays in English, `names` only serves to recognise names that
 * mustn't be translated.
 */
function installNames(names: ContentPack | null): void {
  const english = dataLanguage() === 'en'
  installContent(english ? null : names, {
    englishNames: englishNames.get(),
    index: english ? names : null,
  })
}

async function getLateTexts(): Promise<void> {
  await initLanguage()
  const language = dataLanguage()
  const lacking = missingNamesLanguage
  if (language === 'en' && !lacking) return
  const [names, rules] = await patiently((onAsking) =>
    Promise.all([
      lacking && fetchNames(lacking, onAsking),
      language === 'en' ? null : fetchRules(language, onAsking),
    ]),
  )
  missingNamesLanguage = null
  installLateTexts(() => {
    if (names) installNames(names)
    installRuleTexts(rules)
  })
}

let installing: Promise<boolean> | undefined

/**
 * Installs the texts of rules in the language of the game data; the start doesn't wait for them. Resolves to false if
 * they aren't available: rules are then in English until a later call succeeds.
 */
export async function ensureRuleTexts(): Promise<boolean> {
  installing ??= getLateTexts().then(
    () => true,
    () => {
      installing = undefined
      return false
    },
  )
  return (await Promise.race([installing, waitedEnough])) ?? false
}

/** Wraps the loading of a page that shows rules, so that it opens with rules in the reader's language. */
export async function loadWithRuleTexts<T>(loading: Promise<T>): Promise<T> {
  void ensureRuleTexts()
  const loaded = await loading
  await ensureRuleTexts()
  return loaded
}

async function activate(language: Lang, data: Lang): Promise<void> {
  if (language === 'en' && data === 'en') {
    installCatalog('en', new Map())
    installContent(null)
    return
  }
  const catalogOf = (wanted: Lang) => loadCatalog(wanted).catch(() => undefined)
  const named = data === 'en' ? language : data
  const [catalog, dataCatalog, names] = await Promise.all([
    catalogOf(language),
    data === language || data === 'en' ? undefined : catalogOf(data),
    Promise.race([patiently((onAsking) => fetchNames(named, onAsking)).catch(() => null), waitedEnough]),
  ])
  if (catalog) installCatalog(language, catalog)
  else installCatalog('en', new Map())
  if (data !== currentLanguage())
    installDataLanguage(data, (data === language ? catalog : dataCatalog) ?? new Map())
  installNames(names)
  missingNamesLanguage = names ? null : named
}

/**
 * Makes the setter of a language preference. A choice takes effect at the next start; the setter resolves to true if it
 * was stored.
 */
const chooser =
  <T>({ set }: Pref<T>) =>
  (choice: T) => {
    set(choice)
    return reloadAndSavePrefs()
  }

export const setLanguagePref = chooser(language)
export const setDataLanguagePref = chooser(gameLanguage)
export const setEnglishNamesPref = chooser(englishNames)
