// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { rosters } from '../lists/rosters'
import { RostersScreen } from './RostersScreen'

// Stands in for the router, so the page can render without a navigator around it.
vi.mock('expo-router', () => ({
  useLocalSearchParams: () => ({}),
  useNavigation: () => ({}),
  useRouter: () => ({}),
}))
vi.mock('expo-router/react-navigation', async () => {
  // Imported inside the factory because `vi.mock` is moved above the imports, where a top-level
  // `createContext` wouldn't be ready.
  const { createContext } = await import('react')
  return { NavigationContext: createContext(undefined), useFocusEffect: () => {} }
})
// Passes the children through. With the header and icons rendering nothing, the page's text is
// just its own content.
vi.mock('@/ui/Screen', () => ({ Screen: ({ children }: { children: unknown }) => children }))
vi.mock('@/ui/ScreenHeader', () => ({ ScreenHeader: () => null }))
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

test('the teams are only shown once the rosters above them have loaded, so that they don’t move under the finger', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.createElement('div')
  await act(async () =>
    createRoot(page).render(
      <FactionThemeProvider>
        <RostersScreen />
      </FactionThemeProvider>,
    ),
  )
  // An exact match, so it also proves that no team is shown yet.
  expect(page.textContent).toBe('Loading…')
  // Starts loading the rosters; the teams may appear a little later, hence the wait.
  await act(async () => rosters.follow('anon', null))
  await vi.waitFor(() => expect(page.textContent).toContain('Angels of Death'))
})
