import type { PropsWithChildren, ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, vi } from 'vitest'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import type { ConfirmRequest } from '@/ui/confirm'

// Presses random buttons of a page, and checks after each press that a newly opened page would show the same.

const questions = vi.hoisted(() => {
  // Use React's production build, which renders twice as fast.
  process.env.NODE_ENV = 'production'
  return [] as ConfirmRequest[]
})

vi.mock('react/jsx-dev-runtime', async () => {
  const { jsx, Fragment } = await import('react/jsx-runtime')
  return { jsxDEV: jsx, Fragment }
})

vi.mock('expo-router', () => ({ useRouter: () => ({}), useNavigation: () => ({}), useIsFocused: () => true }))
vi.mock('expo-router/react-navigation', async () => {
  const { createContext } = await import('react')
  return { NavigationContext: createContext(undefined), useFocusEffect: () => {} }
})
vi.mock('react-native-safe-area-context', () => ({
  useSafeAreaInsets: () => ({ top: 0, right: 0, bottom: 0, left: 0 }),
}))
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))
vi.mock('@/ui/Screen', () => ({
  Screen: ({ children, overlays }: Record<string, ReactNode>) => (
    <>
      <main>{children}</main>
      {overlays}
    </>
  ),
}))
vi.mock('@/ui/Panel', () => ({
  Panel: ({ title, headerRight, children }: Record<string, ReactNode>) => (
    <section>
      {title}
      {headerRight}
      {children}
    </section>
  ),
}))
vi.mock('@/ui/CrusadeSheet', () => ({
  CrusadeSheet: ({ visible, title, children, onClose }: SheetProps) =>
    visible && (
      <dialog>
        {title}
        {children}
        <button type="button" aria-label="Close" onClick={onClose} />
      </dialog>
    ),
}))
// Leave this panel out. The tests compare the page with a newly opened one, which has lost the panel's selection.
vi.mock('@/battle/RememberPanel', () => ({ RememberPanel: () => null }))
vi.mock('@/ui/confirm', () => ({ confirm: (question: ConfirmRequest) => questions.push(question) }))

interface SheetProps extends PropsWithChildren {
  visible: boolean
  title: string
  onClose: () => void
}

const { setImmediate } = globalThis

/** Runs `what`, then waits until React has rendered the result, which needs real timers. */
async function act(what: () => unknown) {
  await what()
  for (let round = 0; round < 8; round++) await new Promise((drawn) => setImmediate(drawn))
}

async function openPage(page: ReactNode) {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  await act(async () => root.render(<FactionThemeProvider>{page}</FactionThemeProvider>))
  return {
    place,
    /** The texts of the page, and the states of its buttons. */
    shown: () =>
      [...place.querySelectorAll('main *')].flatMap((element) => {
        if (element.closest('dialog')) return []
        const own = [...element.childNodes].flatMap((node) => (node.nodeType === 3 ? node.textContent : []))
        const states = ['aria-label', 'aria-checked', 'aria-selected', 'aria-disabled'].map((name) =>
          element.getAttribute(name),
        )
        return [...own, ...states].filter(Boolean).join(' ') || []
      }),
    async press(button: HTMLElement) {
      await act(async () => button.click())
      await act(() => vi.advanceTimersByTimeAsync(500))
      for (const { buttons = [] } of questions.splice(0)) {
        const yes = buttons.findLast(({ style }) => style !== 'destructive')
        await act(async () => yes?.onPress?.())
      }
    },
    async close() {
      await act(async () => root.unmount())
      place.remove()
    },
  }
}

type OpenPage = Awaited<ReturnType<typeof openPage>>

const nameOf = (button: HTMLElement) => button.getAttribute('aria-label') ?? button.textContent

const LEADS_ON = /^(Start |Next |End |You$|Action Phase|Close)|Activat/
/** Which buttons to press. Most of them advance the battle: otherwise few battles would get past their first steps. */
const WANTED = [LEADS_ON, LEADS_ON, LEADS_ON, /^Undo/, /./, /./]

/**
 * Names of buttons that the test never presses, since they unfold options or the Bottle check. After each press, it
 * compares the page with a newly opened one, where these parts are still folded.
 */
const OF_THIS_PAGE = /^SHOW|^End Round$/

const pressAny: CourseMove<OpenPage> = async (page, chance) => {
  const buttons = [...page.place.querySelectorAll<HTMLElement>('[role], button')].filter(
    (button) =>
      nameOf(button) &&
      !OF_THIS_PAGE.test(nameOf(button)) &&
      !button.matches('[aria-disabled=true], [disabled], [aria-expanded]'),
  )
  const wanted = chance.oneOf(WANTED)
  const found = buttons.filter((button) => wanted.test(nameOf(button)))
  const button = chance.oneOf(found.length ? found : buttons)
  if (!button) return
  const name = nameOf(button)
  await page.press(button)
  return name
}

// Skip setting styles: they aren't checked, and would take a third of the time.
Object.defineProperty(HTMLElement.prototype, 'style', { value: { setProperty() {} } })

/** Plays random battles by pressing buttons. `begin` sets up a battle and returns its page. */
export function playBattlesOnPage(begin: (chance: RandomSource) => Promise<ReactNode>): void {
  playRandomCourses<OpenPage & { page: ReactNode }>(
    'after each press, the page shows the same as a newly opened one',
    {
      times: 4,
      length: 60,
      async begin(chance) {
        const page = await begin(chance)
        return { ...(await openPage(page)), page }
      },
      moves: [[1, pressAny]],
      async always({ page, shown }) {
        const anew = await openPage(page)
        const expected = anew.shown()
        await anew.close()
        expect(shown()).toEqual(expected)
      },
      clear: ({ close }) => close(),
    },
  )
}
