// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { Registration } from '@/events/registrations'
import { editRefused } from '@/lists/refusals'
import type { RostersState } from '@/w40k/lists/RostersProvider'
import { list } from '@/w40k/lists/testing'
import { SubmissionsWatch } from './SubmissionsWatch'

const held: Registration = { eventId: 'e', event: 'Cup', locked: true, armyName: 'Horde', factionId: null }
let registration = held
const syncSubmissions = vi.fn()
const confirm = vi.hoisted(() => vi.fn())
vi.mock('@/ui/confirm', () => ({ confirm }))
vi.mock('@/account/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'ann' } }) }))
vi.mock('@/events/registrations', () => ({ listMyRegistrations: async () => ({ data: [registration] }) }))
vi.mock('@/w40k/lists/RostersProvider', () => ({
  useRosters: (select: (state: Partial<RostersState>) => unknown) =>
    select({ loaded: true, rosters: [list([], { submittedTo: [held] })], syncSubmissions }),
}))

test('a list that an event had locked when the app started is unlocked once the event has ended', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<SubmissionsWatch />))
  expect(syncSubmissions.mock.calls).toEqual([[[held]]])
  registration = { ...held, event: 'Cup, moved to May' }
  const refuse = () =>
    act(async () => editRefused({ name: 'Horde', kind: 'roster', reason: 'submitted', events: [held] }))
  await refuse()
  expect(confirm).not.toHaveBeenCalled()
  registration = { ...held, locked: false }
  await refuse()
  expect(syncSubmissions).toHaveBeenLastCalledWith([registration])
  // The dialog says that the list has been released.
  expect(confirm).toHaveBeenCalledOnce()
  await act(async () => root.unmount())
})
