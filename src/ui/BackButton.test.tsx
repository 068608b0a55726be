// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useGoBack } from './BackButton'
import { SectionHomeContext } from './sectionHome'

/**
 * Vitest moves `vi.mock` calls above the imports, so the object they share has to be created up
 * there too.
 */
const router = vi.hoisted(() => ({ canGoBack: vi.fn(), back: vi.fn(), replace: vi.fn() }))
vi.mock('expo-router', () => ({ useRouter: () => router }))
vi.mock('expo-router/react-navigation', async () => ({
  NavigationContext: (await import('react')).createContext(undefined),
}))
// `homeOf` gives the last fallback, `/`, used when there is neither a parent page nor a section.
vi.mock('@/prefs/gameSystems', () => ({ lastSystem: () => undefined, homeOf: () => '/' }))

/**
 * `Page` hands its callback out here, so that the test can call it without a button.
 */
let goBack: () => void

function Page({ above }: { above?: '/rules' }) {
  goBack = useGoBack(above)
  return null
}

test.each([
  ['/killteam', undefined, '/killteam'],
  [undefined, undefined, '/'],
  [undefined, '/rules', '/rules'],
] as const)(
  'in section %s, a page with no open page beneath it and the parent page %s leads back to %s',
  async (section, above, home) => {
    vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
    await act(async () =>
      createRoot(document.createElement('div')).render(
        <SectionHomeContext value={section}>
          <Page above={above} />
        </SectionHomeContext>,
      ),
    )
    // With a page to return to, the router's own `back` is used and both fallbacks are ignored.
    router.canGoBack.mockReturnValue(true)
    goBack()
    expect(router.back).toHaveBeenCalledOnce()
    // Clears the count, so that the last check sees only the second call.
    router.back.mockClear()
    router.canGoBack.mockReturnValue(false)
    goBack()
    expect(router.replace).toHaveBeenLastCalledWith(home)
    expect(router.back).not.toHaveBeenCalled()
  },
)
