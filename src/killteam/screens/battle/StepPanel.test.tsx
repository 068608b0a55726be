// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { activate, changeForm } from '../../battle/firefight'
import { setInitiative } from '../../battle/initiative'
import { startFirefight } from '../../battle/steps'
import { ktOperative, ktTeam } from '../../data/teams'
import type { KTBattle } from '../../lists/records'
import { testBattle } from '../../testing'
import { StepPanel } from './StepPanel'

vi.mock('expo-router', () => ({ useRouter: () => ({}) }))
vi.mock('expo-router/react-navigation', () => ({}))
vi.mock('react-native-safe-area-context', () => ({}))
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

test('who changes into another while it activates has the rules of the new datacard at once', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.body.appendChild(document.createElement('div'))
  const root = createRoot(page)
  const way = { onPress: () => {} }
  const draw = (battle: KTBattle) =>
    act(async () =>
      root.render(
        <FactionThemeProvider>
          <StepPanel
            battle={battle}
            reach={() => way}
            wayToEnd={way}
            datacard={{ way: () => way } as never}
          />
        </FactionThemeProvider>,
      ),
    )
  const { ops, ...rest } = testBattle(1, { teamId: 'chaos-cult' })
  const battle = { ...rest, ops: ops.map((op) => ({ ...op, opId: 'chaos-devotee' })) }
  const active = activate(startFirefight(setInitiative(battle, 'us')), 'op0')
  await draw(active)
  expect(page.textContent).toContain('Group Activation')
  await draw(changeForm(active, 'op0', ktOperative(ktTeam('chaos-cult'), 'chaos-mutant')!))
  expect(page.textContent).toContain('Accursed Mutant')
})
