// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import type { HH3Unit } from '../../data/records'
import type { HH3FillConfig } from '../../lists/records'
import { model, unit } from '../../testing/records'
import type { EditConfig } from './editConfig'
import { SquadSize } from './sizePanels'

vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

const ROVER: HH3Unit = {
  ...unit('Rover', 'Recon'),
  models: [model('Buggy', { min: 0 }), model('Truck', { min: 0 })],
  modelPools: [{ models: ['Buggy', 'Truck'], min: 1, max: 1 }],
}

test.each<[string, HH3Unit, HH3FillConfig | undefined, string[], object]>([
  ['another model', ROVER, undefined, ['Fewer Buggy', 'More Truck'], { Buggy: 0, Truck: 1 }],
  [
    'the number that newer data has fixed',
    { ...unit('Tank', 'Armour'), models: [model('Tank', { min: 1, max: 1 })] },
    { modelCounts: { Tank: 2 } },
    ['Fewer Tank'],
    { Tank: 1 },
  ],
])('in the squad size panel, a unit can be changed to %s', async (_, of, stored, taps, counts) => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.createElement('div')
  const root = createRoot(page)
  let config = stored
  const edit: EditConfig = (change) => {
    config = change(config)
  }
  const show = () =>
    act(async () =>
      root.render(
        <FactionThemeProvider>
          <SquadSize unit={of} config={config} edit={edit} />
        </FactionThemeProvider>,
      ),
    )
  await show()
  for (const tap of taps) {
    page.querySelector<HTMLElement>(`[aria-label="${tap}"]`)!.click()
    await show()
  }
  expect(config?.modelCounts).toEqual(counts)
  await act(async () => root.unmount())
})
