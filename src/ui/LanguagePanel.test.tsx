// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { installCatalog } from '@/i18n/tr'
import { storage } from '@/platform/storage'
import { initLanguage, languagePref } from '@/prefs/language'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { LanguagePanel } from './LanguagePanel'

const { prefetched, restart } = vi.hoisted(() => ({
  prefetched: [] as string[],
  restart: { back: () => {} },
}))

vi.mock('@/ui/Icon', () => ({ Icon: () => null }))
vi.mock('@/platform/environment', () => ({
  locale: () => 'nl-NL',
  pageLanguage: () => null,
  setPageLanguage: () => {},
}))
vi.mock('@/i18n/contentPack', () => ({
  prefetchContentPack: async (language: string) => void prefetched.push(language),
}))
vi.mock('@/backend/restart', () => ({
  restartApp: () =>
    new Promise<void>((resolve) => {
      restart.back = resolve
    }),
}))

let root: Root
const page = () => document.body.textContent ?? ''

async function press(label: string, nth = 0) {
  const rows = [...document.querySelectorAll<HTMLElement>('button, [role=button]')]
  const row = rows.filter((element) => element.textContent?.startsWith(label))[nth]
  await act(async () => row?.click())
}

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await initLanguage()
  prefetched.length = 0
  const host = document.body.appendChild(document.createElement('div'))
  root = createRoot(host)
  await act(async () =>
    root.render(
      <FactionThemeProvider>
        <LanguagePanel />
      </FactionThemeProvider>,
    ),
  )
})
afterEach(async () => {
  await act(async () => root.unmount())
  installCatalog('en', new Map())
})

test('choosing a language stores it, fetches its pack and restarts the app; if the restart fails, the player can choose again', async () => {
  expect(page()).toContain('Match this device: English')
  expect(page()).not.toContain('Unit Names')
  await press('Automatic')
  expect(prefetched).toEqual([])

  await press('Polski')
  await press('Deutsch')
  expect(page()).toContain('Getting the language ready…')
  expect([languagePref(), await storage.get('quorvel.prefs.language')]).toEqual(['pl', 'pl'])

  await act(async () => restart.back())
  expect(page()).toContain('Changing the language restarts the app.')
  // Choose English for the game data. The app still fetches the Polish pack, which tells it which texts belong to the
  // game and stay in English.
  await press('English', 1)
  expect(prefetched).toEqual(['pl', 'pl'])
})
