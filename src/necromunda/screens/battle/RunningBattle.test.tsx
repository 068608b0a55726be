// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { gangs } from '../../lists/gangs'
import { RunningBattle } from './RunningBattle'

vi.mock('expo-router', () => ({ useRouter: () => ({}) }))
// The context is created inside the factory because vi.mock is hoisted above the imports, where an
// imported createContext wouldn't be ready yet.
vi.mock('expo-router/react-navigation', async () => {
  const { createContext } = await import('react')
  return { NavigationContext: createContext(undefined), useFocusEffect: () => {} }
})
vi.mock('react-native-safe-area-context', () => ({
  useSafeAreaInsets: () => ({ top: 0, right: 0, bottom: 0, left: 0 }),
}))

// With Screen rendering nothing, neither the parts of the page nor its overlays mount, so the test
// sees only the effects of RunningBattle itself.
vi.mock('@/ui/Screen', () => ({ Screen: () => null }))

test('the page of a running battle watches its gang for changes on other devices until it closes', async () => {
  const leave = vi.fn()
  // The page gets this spy as the function that stops watching, which lets the test check the
  // clean-up on unmount.
  const watch = vi.spyOn(gangs, 'watch').mockReturnValue(leave)
  const root = createRoot(document.createElement('div'))
  ;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
  await act(async () => root.render(<RunningBattle gangId="Roses" />))
  expect(watch).toHaveBeenCalledWith('Roses')
  await act(async () => root.unmount())
  expect(leave).toHaveBeenCalled()
})
