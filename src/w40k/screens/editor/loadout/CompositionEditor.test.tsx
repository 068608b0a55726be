// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { datasheet, group, model, unit, weapon } from '@/w40k/data/testing'
import type { UnitComp } from '@/w40k/lists/records'
import { CompositionEditor } from './CompositionEditor'

// The assertions read the text content of the page, so icons and keyword cards are replaced by
// components that render nothing.
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))
vi.mock('@/datasheets/KeywordCard', () => ({ KeywordCard: () => null }))

/**
 * With fill set and no other type in the unit, all three models of the unit are Guards. Because of
 * perModel, their picks are kept one by one under inst.Guard. Claws is fixed and belongs to no
 * group, so it never shows up in the picks.
 */
const guard = model('Guard', [group('Arms', ['Talons', 'Whip'])], {
  fill: true,
  perModel: true,
  fixedWeapons: [weapon('Claws', 'melee')],
})
const guards = unit([guard])

let root: Root
let comp: UnitComp | undefined

/**
 * Feeds each reported loadout back as the comp prop, since the editor keeps no loadout of its own.
 * Each render also copies it to the outer variable, where the test can read it after a press.
 */
function Owner() {
  const [chosen, setChosen] = useState<UnitComp>()
  comp = chosen
  return (
    <CompositionEditor
      datasheet={datasheet('tyrant-guard')}
      composition={guards}
      size={3}
      comp={chosen}
      onChange={setChosen}
    />
  )
}

beforeEach(async () => {
  const page = document.body.appendChild(document.createElement('div'))
  root = createRoot(page)
  await act(async () =>
    root.render(
      <FactionThemeProvider>
        <Owner />
      </FactionThemeProvider>,
    ),
  )
})
afterEach(() => act(async () => root.unmount()))

const press = (text: string) =>
  act(async () => {
    const controls = [...document.querySelectorAll<HTMLElement>('[role=button], [role=radio]')]
    // Takes the first match in document order, so 'Whip' reaches the first model. If nothing
    // matches, nothing is pressed and the expectations that follow have to catch it.
    controls.find((control) => control.textContent?.startsWith(text))?.click()
  })

test('the models of a large unit are collapsed, and the first model’s choices can be copied to all', async () => {
  const shown = () => document.body.textContent
  await press('Whip')
  expect(comp?.inst?.Guard).toEqual([{ Whip: 1 }, { Talons: 1 }, { Talons: 1 }])
  await press('Copy loadout to all')
  expect(comp?.inst?.Guard).toEqual([{ Whip: 1 }, { Whip: 1 }, { Whip: 1 }])
  // Wargear that every model carries stays visible when all models are collapsed.
  await press('Guard 1')
  // This depends on the copy before it: a collapsed model still names its picks in its heading, so
  // a model left with Talons would keep that word on the page.
  expect(shown()).not.toContain('Talons')
  expect(shown()).toContain('Claws')
})
