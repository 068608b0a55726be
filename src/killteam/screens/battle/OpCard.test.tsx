// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { hitsWhatAppeared } from '@/platform/doubleTap'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { rosters } from '../../lists/rosters'
import { testBattle, testRoster } from '../../testing'
import { OpCard } from './OpCard'

vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

test.each(['Activate', 'Incapacitated'])('a double tap on "%s" presses once', async (name) => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  rosters.follow('anon', null)
  await vi.waitFor(() => expect(rosters.view().loaded).toBe(true))
  const battle = testBattle(1)
  rosters.add(testRoster(battle.rosterId))
  rosters.setBattle(battle)
  const page = document.createElement('div')
  const way = () => ({ onPress: () => {} })
  await act(async () =>
    createRoot(page).render(
      <FactionThemeProvider>
        <OpCard
          op={battle.ops[0]!}
          fighting
          active={false}
          mayActivate
          mayCounteract={false}
          reach={(_, change) => ({ onPressIn: () => {}, onPress: () => rosters.editBattle(change) })}
          datacard={{ way } as never}
        />
      </FactionThemeProvider>,
    ),
  )
  expect(hitsWhatAppeared(false)).toBe(false)
  const button = [...page.querySelectorAll<HTMLElement>('[role=button], button, [role=switch]')].find(
    ({ textContent }) => textContent === name,
  )!
  await act(async () => button.click())
  expect(rosters.view().battle).not.toBe(battle)
  expect(hitsWhatAppeared(true)).toBe(true)
})
