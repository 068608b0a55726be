import { beforeEach, expect, test, vi } from 'vitest'
import { contentKey } from '@/i18n/content'

const device = vi.hoisted(() => ({ locale: 'nl-NL', failing: '' }))
const pack = {
  t: { [contentKey('Warlord')]: 'Wódz', [contentKey('Leader')]: 'Przywódca' },
  n: [contentKey('warlord')],
}

vi.mock('@/platform/environment', () => ({
  locale: () => device.locale,
  pageLanguage: () => null,
  tellLanguage: () => {},
}))
vi.mock('@/i18n/contentPack', () => ({
  loadContentPack: vi.fn(async (code: string) => (code === 'en' ? null : pack)),
}))
vi.mock('@/i18n/catalogs/pl.json', () => ({
  get default() {
    if (device.failing === 'pl') throw new Error('no catalog')
    return { Warlord: 'Herszt', Language: 'Język', 'stat::Move': 'Ruch' }
  },
}))

/** The app as it starts with these stored choices. */
async function start(stored: Record<string, string>) {
  vi.resetModules()
  const { storage } = await import('@/platform/storage')
  await storage.setMany(Object.entries(stored).map(([key, value]) => [`quorvel.prefs.${key}`, value]))
  const language = await import('./language')
  const texts = await import('@/i18n/tr')
  const { tg } = await import('@/i18n/content')
  const { loadContentPack } = await import('@/i18n/contentPack')
  const installed = await language.initLanguage()
  const data = texts.dataLanguage()
  const shown = [texts.tr('Language'), tg('Warlord'), texts.trc('stat', 'Move')].join(' ')
  return { language, storage, installed, data, shown, packs: vi.mocked(loadContentPack).mock.calls.flat() }
}

beforeEach(() => {
  device.locale = 'nl-NL'
  device.failing = ''
})

test('an English start loads nothing', async () => {
  const app = await start({ dataLanguage: '' })
  expect([app.installed, app.data, app.shown, app.packs]).toEqual(['en', 'en', 'Language Warlord Move', []])
  expect(app.language.initLanguage()).toBe(app.language.initLanguage())
})

test('the device chooses for a player who has not', async () => {
  device.locale = 'pl_PL'
  const app = await start({ dataLanguage: 'xx', englishNames: 'true' })
  expect([app.installed, app.data, app.shown]).toEqual(['pl', 'pl', 'Język Wódz Ruch'])
})

test('Polish app with English game data: a game name that is also an interface word stays English', async () => {
  const app = await start({ language: 'pl', dataLanguage: 'en' })
  expect([app.installed, app.data, app.shown]).toEqual(['pl', 'en', 'Język Warlord Move'])
})

test('unit names in English', async () => {
  expect((await start({ language: 'pl', englishNames: '1' })).shown).toBe('Język Warlord Ruch')
})

test('without its catalog the interface is English and the game data keeps its language', async () => {
  device.failing = 'pl'
  const app = await start({ language: 'pl' })
  expect([app.installed, app.data, app.shown]).toEqual(['en', 'pl', 'Language Wódz Move'])
})

test('a choice that could not be stored is told, and stands until the app ends', async () => {
  const { language, storage } = await start({})
  expect(await language.setLanguagePref('de')).toBe(true)
  vi.spyOn(storage, 'setMany').mockRejectedValue(new Error('full'))
  expect(await language.setLanguagePref('fr')).toBe(false)
  expect(language.languagePref()).toBe('fr')
  expect(language.resolveDataLanguage('same', 'fr')).toBe('fr')
})
