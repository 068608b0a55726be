// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { rosters } from '../../lists/rosters'
import { testRoster } from '../../testing'
import { BattleSetup } from './BattleSetup'

vi.mock('expo-router', () => ({ useRouter: () => ({}), useIsFocused: () => true }))
vi.mock('expo-router/react-navigation', async () => {
  const { createContext } = await import('react')
  return { NavigationContext: createContext(undefined), useFocusEffect: () => {} }
})
vi.mock('react-native-safe-area-context', () => ({
  useSafeAreaInsets: () => ({ top: 0, right: 0, bottom: 0, left: 0 }),
}))
vi.mock('@/ui/Screen', () => ({ Screen: ({ children }: { children: unknown }) => children }))
vi.mock('@/ui/ScreenHeader', () => ({ ScreenHeader: () => null }))
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

test('a roster taken to battle from its own page is used, even if another one was chosen in the battle setup before', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  rosters.follow('anon', null)
  await vi.waitFor(() => expect(rosters.view().loaded).toBe(true))
  for (const id of ['First', 'Second'])
    rosters.add(testRoster(id, { teamId: 'kommandos', ops: [{ uid: id, opId: 'kommando-boy' }] }))
  const page = document.createElement('div')
  await act(async () =>
    createRoot(page).render(
      <FactionThemeProvider>
        <BattleSetup />
      </FactionThemeProvider>,
    ),
  )
  const press = (role: string, text: string) =>
    act(async () =>
      [...page.querySelectorAll<HTMLElement>(`[role=${role}]`)]
        .find(({ textContent }) => textContent?.startsWith(text))!
        .click(),
    )
  await press('radio', 'First')
  await act(async () => rosters.setActive('Second'))
  await press('button', 'Start Battle')
  expect(rosters.view().battle?.rosterId).toBe('Second')
})
