// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { setChoice } from '../../battle/ruleState'
import { endTurningPoint } from '../../battle/steps'
import { ktTeamRules } from '../../data/rules'
import type { KTBattle } from '../../lists/records'
import { testBattle } from '../../testing'
import { PicksPanel } from './RulePanels'

vi.mock('expo-router', () => ({}))
vi.mock('expo-router/react-navigation', () => ({}))
vi.mock('react-native-safe-area-context', () => ({}))
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

test('what is picked for a turning point is folded, and the next one asks anew', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.body.appendChild(document.createElement('div'))
  const root = createRoot(page)
  const isOpen = async ({ teamId, tp, ploys, choices }: KTBattle) => {
    const panel = <PicksPanel rules={ktTeamRules(teamId)} {...{ tp, ploys, choices }} />
    await act(async () => root.render(<FactionThemeProvider>{panel}</FactionThemeProvider>))
    return page.querySelector('[aria-expanded]')?.getAttribute('aria-expanded')
  }
  const battle = testBattle(1, { teamId: 'death-korps', tracking: 'manual' })
  const picked = setChoice(battle, 'Guardsman Orders', ['Take Aim!'])
  expect(await isOpen(picked)).toBe('false')
  expect(await isOpen(endTurningPoint(picked))).toBe('true')
})
