// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { doubleTap } from '@/platform/testing/doubleTap'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { CardList } from './CardList'

vi.mock('@/ui/Icon', () => ({ Icon: () => null }))
vi.mock('expo-router/react-navigation', async () => ({
  NavigationContext: (await import('react')).createContext(undefined),
}))

test('a double tap on a card picks it once', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const pick = vi.fn()
  await act(async () =>
    root.render(
      <FactionThemeProvider>
        <CardList cards={[{ name: 'Beacon' }, { name: 'Plunder' }]} onPick={pick} />
      </FactionThemeProvider>,
    ),
  )
  await doubleTap(() => document.querySelector('button, [role=button]'))
  expect(pick.mock.calls).toEqual([['Beacon']])
  await act(async () => root.unmount())
})
