/*
 * Checks which languages the app installs at its start, and how long it waits for translated game
 * texts. The device's locale, the Polish catalog and the download of game texts are mocked, and
 * the shared `device` object steers them while a test runs. Each call of `start` is a new run of
 * the app: it stores the given choices, initialises the language and returns three sample texts.
 * These are an interface word, a game name and the name of a stat, which can each be in a
 * different language.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { contentKey } from '@/i18n/content'

/**
 * Vitest moves `vi.mock` above the imports, so what the mocks use is hoisted too. The fields are
 * read at each call, so a test can change them halfway.
 */
const device = vi.hoisted(() => ({ locale: 'nl-NL', failing: '', stalled: false }))
const pack = {
  t: { [contentKey('Warlord')]: 'Wódz', [contentKey('Leader')]: 'Przywódca' },
  n: [contentKey('warlord')],
}

vi.mock('@/platform/environment', () => ({
  locale: () => device.locale,
  pageLanguage: () => null,
  setPageLanguage: () => {},
}))
/** Answers at once with translated game texts, or never if `device.stalled` is set. */
const fetchFromService = vi.hoisted(() => async (_: string, onAsking: () => void) => {
  // This call starts the time limit in `patiently`. Without it, a stalled download would keep the
  // start waiting for ever.
  onAsking()
  return device.stalled ? new Promise(() => {}) : pack
})
vi.mock('@/i18n/contentPack', () => ({
  fetchNames: vi.fn(fetchFromService),
  fetchRules: fetchFromService,
}))
vi.mock('@/i18n/catalogs/pl.json', () => ({
  // A getter, so that the error is thrown when `loadCatalog` reads `default`. That rejects its
  // promise, which `activate` treats as a missing catalog.
  get default() {
    if (device.failing === 'pl') throw new Error('no catalog')
    return { Warlord: 'Herszt', Language: 'Język', 'stat::Move': 'Ruch' }
  },
}))

/** Starts the app with these stored choices. */
async function start(stored: Record<string, string>) {
  // `./language` keeps its state in module variables, such as the cached start and the wait that
  // has run out. Only modules imported after this reset are fresh.
  vi.resetModules()
  const { storage } = await import('@/platform/storage')
  await storage.setMany(Object.entries(stored).map(([key, value]) => [`quorvel.prefs.${key}`, value]))
  const language = await import('./language')
  const texts = await import('@/i18n/tr')
  const { tg } = await import('@/i18n/content')
  const { fetchNames } = await import('@/i18n/contentPack')
  const installed = await language.initLanguage()
  const data = texts.dataLanguage()
  // Warlord is Herszt in the catalog but Wódz in the pack, so the sample shows which of them was
  // used.
  const shown = [texts.tr('Language'), tg('Warlord'), texts.trc('stat', 'Move')].join(' ')
  return {
    language,
    storage,
    installed,
    data,
    shown,
    packs: vi.mocked(fetchNames).mock.calls.map(([code]) => code),
  }
}

beforeEach(() => {
  // This locale has no catalog, so a test that stores no language starts in English.
  device.locale = 'nl-NL'
  device.failing = ''
  device.stalled = false
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('starting in English loads no language packs', async () => {
  const app = await start({ dataLanguage: '' })
  expect([app.installed, app.data, app.shown, app.packs]).toEqual(['en', 'en', 'Language Warlord Move', []])
  // `toBe` compares the promises themselves: a second call must return the first one, not install
  // again.
  expect(app.language.initLanguage()).toBe(app.language.initLanguage())
})

test('a player who has not chosen a language gets the device’s', async () => {
  device.locale = 'pl_PL'
  // Neither stored text is valid: the game data then follows the interface, and 'true' doesn't
  // count as on, so names are translated.
  const app = await start({ dataLanguage: 'xx', englishNames: 'true' })
  expect([app.installed, app.data, app.shown]).toEqual(['pl', 'pl', 'Język Wódz Ruch'])
})

test('Polish app with English game data: a game name that is also an interface word stays English', async () => {
  // The Polish names are fetched even so, as an index by which Warlord is recognised as a game
  // name. Without them, the catalog's Herszt appears, as in the next test.
  const app = await start({ language: 'pl', dataLanguage: 'en' })
  expect([app.installed, app.data, app.shown]).toEqual(['pl', 'en', 'Język Warlord Move'])
})

test('Polish app with English game data: a game name shown in Polish changes to English once the late list of game names has loaded', async () => {
  device.stalled = true
  // `waitedInVain` cuts the time limit to 0 ms, so the start ends without the names and remembers
  // that they are missing.
  const { language, shown } = await start({ language: 'pl', dataLanguage: 'en', waitedInVain: '1' })
  expect(shown).toBe('Język Herszt Move')
  device.stalled = false
  // The wait has already run out in this run, so this promise resolves to false without waiting
  // for the download. Hence the polling below.
  void language.ensureRuleTexts()
  const { tg } = await import('@/i18n/content')
  await vi.waitFor(() => expect(tg('Warlord')).toBe('Warlord'))
})

test('unit names can stay in English', async () => {
  expect((await start({ language: 'pl', englishNames: '1' })).shown).toBe('Język Warlord Ruch')
})

test('if the Polish interface texts can’t be loaded, the interface is in English, but game names are still in Polish', async () => {
  device.failing = 'pl'
  const app = await start({ language: 'pl' })
  // The stat stays in English as well, since its Polish text is in the catalog that failed.
  expect([app.installed, app.data, app.shown]).toEqual(['en', 'pl', 'Language Wódz Move'])
})

test('a choice that could not be stored is reported, and applies until the app ends', async () => {
  const { language, storage } = await start({})
  expect(await language.setLanguagePref('de')).toBe(true)
  vi.spyOn(storage, 'setMany').mockRejectedValue(new Error('full'))
  expect(await language.setLanguagePref('fr')).toBe(false)
  expect(language.languagePref()).toBe('fr')
  expect(language.resolveDataLanguage('same', 'fr')).toBe('fr')
})

test('if translated game texts never arrive, the app’s start and its pages wait 4000 ms in total, and the next start doesn’t wait', async () => {
  vi.useFakeTimers()
  const stored: Record<string, string> = { language: 'pl' }
  /** How long it takes until the app has started, and until a page with rules has opened. */
  const waits = async () => {
    // The fake timers also replace `Date`, so the differences are exact.
    const since = Date.now()
    const starting = start(stored)
    // The timers must run before `starting` is awaited, or the stalled start would never end.
    await vi.runAllTimersAsync()
    const { language, storage } = await starting
    const started = Date.now() - since
    const opening = language.loadWithRuleTexts(Promise.resolve())
    await vi.runAllTimersAsync()
    await opening
    // Carries the flag over to the next run by hand, as a device would keep it.
    stored.waitedInVain = (await storage.get('quorvel.prefs.waitedInVain')) ?? ''
    return [started, Date.now() - since]
  }
  device.stalled = true
  // The start uses up the whole wait, so opening the page adds nothing to the 4000 ms.
  expect(await waits()).toEqual([4000, 4000])
  expect(await waits()).toEqual([0, 0])
  device.stalled = false
  // The flag is still set here, but the texts arrive at once and clear it. That is why the stalled
  // run below waits in full again.
  expect(await waits()).toEqual([0, 0])
  device.stalled = true
  expect(await waits()).toEqual([4000, 4000])
})
