// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { doubleTap } from '@/platform/testing/doubleTap'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { changeFighter } from '../lists/gang'
import { gangs, useGang } from '../lists/gangs'
import { testBattle, testFighter, testGang } from '../testing'
import { BattleScreen } from './battle/BattleScreen'
import { SkillsPanel } from './fighter/SkillsPanel'
import { TextListPanel } from './gang/PossessionPanels'

// The parts render here without a router or native modules, so each mocked module returns just
// enough for that. The navigation context is created inside its factory because Vitest hoists
// `vi.mock` above the imports, where an ordinary import wouldn't be ready yet.
vi.mock('expo-router', () => ({ useRouter: () => ({}) }))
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

const gangNow = () => gangs.get('Roses')!

/**
 * Reads the skills through `useGang`, so the first removal re-renders the list and the next
 * skill's button becomes the first one on the page. That is the situation in which a second tap
 * could do harm.
 */
const Skills = () => (
  <SkillsPanel
    skills={useGang('Roses')!.fighters[0]!.skills}
    edit={(next) => gangs.edit('Roses', (gang) => changeFighter(gang, 'Ada', next))}
  />
)
const Stash = () => (
  <TextListPanel gangId="Roses" field="stash" items={useGang('Roses')!.stash} title="Stash" placeholder="" />
)

// Each row holds the words for the test's title, the part to render, the start of the button's
// accessibility label, and a function that reads from the store what is left. For tactics, what is
// left means those without a `played` value.
test.each<[string, () => ReactNode, string, () => readonly unknown[]]>([
  ['a skill', Skills, 'Remove', () => gangNow().fighters[0]!.skills],
  ['gear', Stash, 'Remove', () => gangNow().stash],
  [
    'a tactic in hand',
    BattleScreen,
    'PLAYED IT',
    () => gangs.view().battle!.tactics!.filter(({ played }) => played === undefined),
  ],
])('a double tap removes %s, but not the next one too', async (_, Part, button, left) => {
  // React expects this flag when `act` is used outside its own test tools, and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  gangs.follow('anon', null)
  await vi.waitFor(() => expect(gangs.view().loaded).toBe(true))
  // Two of each thing: one removal leaves 1, which the test expects, and a second would leave 0.
  // The two ropes have the same name, so removing by name alone would also fail.
  const tactics = ['Bait', 'Trap'].map((name) => ({ id: name, name }))
  const fighters = [testFighter('Ada', { skills: ['dodge', 'sprint'] })]
  const gang = testGang('Roses', { stash: ['Rope', 'Rope'], tactics, fighters })
  gangs.add(gang)
  gangs.setBattle(testBattle(gang, { step: 'setup', tactics }))
  const page = document.body.appendChild(document.createElement('div'))
  const root = createRoot(page)
  await act(async () =>
    root.render(
      <FactionThemeProvider>
        <Part />
      </FactionThemeProvider>,
    ),
  )
  // The button is looked up by a function because the first match on the page can be another row's
  // button after a removal.
  await doubleTap(() => page.querySelector(`[aria-label^="${button}"]`))
  expect(left()).toHaveLength(1)
  await act(async () => root.unmount())
  // The store is shared by all cases, so the gang is removed before the next case adds its own
  // under the same id.
  gangs.remove('Roses')
})
