// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { account } from '@/account/identity'
import type { CrusadeList, CrusadeLogEntry } from '@/w40k/lists/crusade/records'
import { RostersProvider, type RostersState, useRosters } from '@/w40k/lists/RostersProvider'
import { crusadeForce, list } from '@/w40k/lists/testing'
import { useLoggedResults } from './useLoggedResults'

/**
 * Vitest moves `vi.mock` calls above the imports, so an array that a mock factory uses has to be
 * hoisted with them.
 */
const shown = vi.hoisted(() => [] as string[])
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/account/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'me' }, loading: false }) }))
// The battle log is the measure here: the first battle was lost and the second won.
vi.mock('@/w40k/battle/BattlesProvider', () => {
  const battles = [
    { id: 'first', result: 'loss' },
    { id: 'second', result: 'win' },
  ]
  return { useBattles: (select: (state: object) => unknown) => select({ battles }) }
})
// Records each published tally as text, such as "1 of 2" for one win in two battles.
vi.mock('@/w40k/lists/crusade/publish', () => ({
  publishForceSnapshot: async (_: string, { crusade }: CrusadeList) =>
    shown.push(`${crusade.wins} of ${crusade.battles}`),
}))

account.setState({ cachedId: null })

const settled = (battleId: string, result: 'win' | 'loss'): CrusadeLogEntry => ({
  id: battleId,
  at: '',
  kind: 'battle',
  battleId,
  result,
})

/**
 * Filled at each render of `Page`, which gives the test the provider's current functions.
 */
let lists: RostersState
function Page() {
  lists = useRosters()
  useLoggedResults(lists.getRoster('force') as CrusadeList | undefined)
  return null
}

test('an event that was shown an older force gets the newer one once that comes from another device', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <RostersProvider>
        <Page />
      </RostersProvider>,
    ),
  )
  // Claims a win for the battle that the log has as a loss, so the hook must correct it and
  // publish "0 of 1".
  const before = crusadeForce({ battles: 1, wins: 1, log: [settled('first', 'win')] })
  await act(async () => void lists.importRoster(list([], { id: 'force', crusade: before })))
  // The newer force agrees with the log already, yet it has to be published once as "1 of 2".
  const log = [settled('first', 'loss'), settled('second', 'win')]
  const now = crusadeForce({ battles: 2, wins: 1, losses: 1, log })
  await act(async () => lists.updateCrusade('force', (force) => ({ ...force, crusade: now })))
  // Changes the force but not its tally, so it must not add a third entry.
  await act(async () => lists.renameRoster('force', 'Renamed'))
  expect(shown).toEqual(['0 of 1', '1 of 2'])
  await act(async () => root.unmount())
})
