// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { ktOperative, ktTeam, ktUniversalEquipment } from '../../data/teams'
import type { KTRoster } from '../../lists/records'
import { addOperative, equipmentMax, newRoster, toggleEquipment } from '../../lists/roster'
import { EquipmentPanel } from './EquipmentPanel'

vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

test('surplus equipment is reported once the operative that allowed it has left', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const team = ktTeam('deathwatch')!
  const page = document.createElement('div')
  const root = createRoot(page)
  const draw = (roster: KTRoster) =>
    act(async () =>
      root.render(
        <FactionThemeProvider>
          <EquipmentPanel
            rosterId={roster.id}
            team={team}
            equipment={roster.equipment}
            most={equipmentMax(roster)}
          />
        </FactionThemeProvider>,
      ),
    )
  const sergeant = ktOperative(team, 'watch-sergeant')!
  const led = ktUniversalEquipment()
    .slice(0, 5)
    .reduce(toggleEquipment, addOperative(newRoster('r', team, 'R', ''), sergeant, 's'))
  await draw(led)
  expect(page.textContent).toContain('5/5')
  expect(page.textContent).not.toContain('taken')
  await draw({ ...led, ops: [] })
  expect(page.textContent).toContain('Equipment: 5 taken, 4 allowed.')
})
