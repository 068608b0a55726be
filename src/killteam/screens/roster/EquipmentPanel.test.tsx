// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { ktOperative, ktTeam, ktUniversalEquipment } from '../../data/teams'
import type { KTRoster } from '../../lists/records'
import { addOperative, equipmentMax, newRoster, toggleEquipment } from '../../lists/roster'
import { EquipmentPanel } from './EquipmentPanel'

// Icons draw nothing here, so the text of the page and its buttons consists of words alone.
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

const team = ktTeam('deathwatch')!
const sergeant = ktOperative(team, 'watch-sergeant')!
/**
 * The sergeant raises the equipment limit from four to five, which the first test relies on.
 */
const led = addOperative(newRoster('r', team, 'R', ''), sergeant, 's')

function openPanel() {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.createElement('div')
  const root = createRoot(page)
  // Each call renders into the same root, so a second call updates the mounted panel as a roster
  // edit would. Awaiting `act` lets React finish before the text is read.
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
  return { page, draw }
}

test('surplus equipment is reported once the operative that allowed it has left', async () => {
  const { page, draw } = openPanel()
  // Adds five names one after another, each to the roster that the previous step returned.
  const equipped = ktUniversalEquipment().slice(0, 5).reduce(toggleEquipment, led)
  await draw(equipped)
  expect(page.textContent).toContain('5/5')
  expect(page.textContent).not.toContain('taken')
  // Only the operatives go. The five pieces stay, while `equipmentMax` falls back to four.
  await draw({ ...equipped, ops: [] })
  expect(page.textContent).toContain('Equipment: 5 taken, 4 allowed.')
})

test('equipment that the team can no longer take has a button to remove it from the roster', async () => {
  const { page, draw } = openPanel()
  // The name is set directly, as neither the team's list nor the universal one offers it.
  await draw({ ...led, equipment: ['Banned Relic'] })
  const buttons = [...page.querySelectorAll('[role=button], button')]
  expect(buttons.map((button) => button.textContent)).toContain('Banned Relic')
})
