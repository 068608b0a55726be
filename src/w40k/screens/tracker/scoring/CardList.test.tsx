// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { hitsWhatAppeared } from '@/platform/doubleTap'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { CardList } from './CardList'

vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

test('a double tap on a card picks no other one that moves up', async () => {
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
  hitsWhatAppeared(false)
  await act(async () => document.querySelector<HTMLElement>('button, [role=button]')?.click())
  expect([pick.mock.calls, hitsWhatAppeared(true)]).toEqual([[['Beacon']], true])
  await act(async () => root.unmount())
})
