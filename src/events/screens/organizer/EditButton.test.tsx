// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { EditButton } from './EditButton'

/**
 * Vitest moves `vi.mock` above the imports, so the objects that its factories use have to be
 * created in `vi.hoisted`. The test swaps `view.event` to imitate a reload.
 */
const { service, view } = vi.hoisted(() => ({
  service: { updateEvent: vi.fn(() => ({ data: true, error: null })) },
  view: { event: {} as object },
}))
vi.mock('@/events/service/organizing', () => service)
vi.mock('@/ui/confirm', () => ({ confirm: vi.fn() }))
vi.mock('@/ui/CrusadeSheet', () => ({
  CrusadeSheet: (sheet: { children: ReactNode; primary: { onPress: () => void } }) => (
    <div>
      {sheet.children}
      <button type="button" id="save" onClick={sheet.primary.onPress} />
    </div>
  ),
}))
// One button stands for all the fields and sends the patch that typing a new name would.
vi.mock('../EventFields', () => ({
  EventFields: ({ change }: { change: (patch: object) => void }) => (
    <button type="button" id="rename" onClick={() => change({ name: 'Summer' })} />
  ),
}))
// Reads `view` on each render, so a new `view.event` arrives with the next one.
vi.mock('../EventProvider', () => ({
  useEvent: () => ({ ...view, pairings: [], matches: [] }),
  useEventAction: () => ({ run: async (change: () => Promise<unknown>) => Boolean(await change()) }),
}))

test('renaming a league keeps the rules that another organizer has changed in the meantime', async () => {
  // React warns about `act` unless this flag is set.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.body)
  const show = (league: object) => {
    view.event = { id: 'e', name: 'Spring', kind: 'league', pairing: 'open', registrationOpen: true, league }
    return act(async () =>
      root.render(
        <FactionThemeProvider>
          <EditButton busy={false} />
        </FactionThemeProvider>,
      ),
    )
  }
  const press = (selector: string) => act(async () => document.querySelector<HTMLElement>(selector)!.click())
  await show({ seasonEnd: '2036-03-01' })
  await press('[role=button]')
  await press('#rename')
  // The other organizer's changes arrive while the open sheet already holds the new name.
  await show({ seasonEnd: '2036-04-01', lockLists: true })
  await press('#save')
  // With `league` in the patch, saving would put back the old season end and drop `lockLists`.
  expect(service.updateEvent.mock.lastCall).toEqual(['e', { name: 'Summer' }])
  await act(async () => root.unmount())
})
