// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { setChoice } from '../../battle/ruleState'
import { endTurningPoint } from '../../battle/steps'
import { ktTeamRules } from '../../data/rules'
import type { KTBattle } from '../../lists/records'
import { rosters } from '../../lists/rosters'
import { testBattle, testRoster } from '../../testing'
import { PicksPanel, PloysPanel } from './RulePanels'

vi.mock('expo-router', () => ({}))
vi.mock('expo-router/react-navigation', () => ({}))
vi.mock('react-native-safe-area-context', () => ({}))
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

function drawing() {
  // Tells React that updates are wrapped in act; otherwise it logs warnings.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.body.appendChild(document.createElement('div'))
  const root = createRoot(page)
  // Waiting for the async act lets effects and updates finish, so the page can be queried right
  // after it.
  const draw = (panel: ReactNode) =>
    act(async () => root.render(<FactionThemeProvider>{panel}</FactionThemeProvider>))
  return { page, draw }
}

test('the panel with the picks for a turning point collapses once they are made, and opens again in the next one', async () => {
  const { page, draw } = drawing()
  // Both calls draw into the same root. The second one therefore updates the panel that is already
  // there, which shows that a new turning point opens it without leaving the page.
  const isOpen = async ({ teamId, tp, ploys, choices }: KTBattle) => {
    await draw(<PicksPanel rules={ktTeamRules(teamId)} {...{ tp, ploys, choices }} />)
    return page.querySelector('[aria-expanded]')?.getAttribute('aria-expanded')
  }
  const battle = testBattle(1, { teamId: 'death-korps', tracking: 'manual' })
  const picked = setChoice(battle, 'Guardsman Orders', ['Take Aim!'])
  expect(await isOpen(picked)).toBe('false')
  expect(await isOpen(endTurningPoint(picked))).toBe('true')
})

test('a ploy that was opened is collapsed again when the next turning point begins', async () => {
  const { page, draw } = drawing()
  // The open PloysPanel reads the battle from the store and not from its props, so the store must
  // be loaded and hold a battle before anything is drawn.
  rosters.follow('anon', null)
  await vi.waitFor(() => expect(rosters.view().loaded).toBe(true))
  const battle = testBattle(1, { teamId: 'death-korps', tracking: 'manual' })
  rosters.add(testRoster(battle.rosterId))
  rosters.setBattle(battle)
  await draw(<PloysPanel rules={ktTeamRules(battle.teamId)} tracking="manual" cp={2} />)
  const names = () => page.querySelectorAll<HTMLElement>('[aria-expanded=false]')
  // Manual tracking starts with the panel open, so the ploys are there to be counted without a
  // tap.
  const all = names().length
  await act(async () => names()[0]!.click())
  expect(names()).toHaveLength(all - 1)
  await act(async () => rosters.editBattle(endTurningPoint))
  expect(names()).toHaveLength(all)
})
