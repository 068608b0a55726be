// @vitest-environment happy-dom
import { act, Profiler, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { EditionProvider, useEdition } from '@/data/edition'
import { RostersProvider, type RostersState, useRosters } from './RostersProvider'

// The provider reaches these two modules through its imports. An empty client is enough here,
// because without a signed-in user the store hands its sync runner no user.
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/backend/AuthProvider', () => ({ useAuth: () => ({ identity: 'anon', user: null }) }))

let unmount = () => {}
afterEach(() => unmount())

async function draw(children: ReactNode) {
  ;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
  const root = createRoot(document.createElement('div'))
  // Replaced on each `draw`, so that `afterEach` takes down the root drawn last; before any
  // drawing it does nothing.
  unmount = () => act(() => root.unmount())
  await act(async () =>
    root.render(
      <EditionProvider>
        <RostersProvider>{children}</RostersProvider>
      </EditionProvider>,
    ),
  )
}

let lists: RostersState
let setEdition: ReturnType<typeof useEdition>['setEdition']
function Whole() {
  lists = useRosters()
  setEdition = useEdition().setEdition
  return null
}

/** Selects a new array each time: it counts by what is in it. */
const Names = () => useRosters((state) => state.rosters.map(({ name }) => name)).join()

test('a component is redrawn only for what it selects, and sees the lists of its edition', async () => {
  const drawn = vi.fn()
  await draw(
    <>
      <Whole />
      <Profiler id="names" onRender={drawn}>
        <Names />
      </Profiler>
    </>,
  )
  const fields = { factionId: 'orks', factionName: 'Orks', pointsLimit: 500 }
  let id = ''
  await act(async () => {
    id = lists.createRoster({ name: 'tenth', edition: '10e', ...fields })
  })
  // The edition shown at first is not 10e, so the new list is only counted under `listsElsewhere`.
  expect([lists.rosters, lists.activeRoster, lists.listsElsewhere]).toEqual([
    [],
    null,
    { edition: '10e', count: 1 },
  ])
  // `Names` selected an empty array before and selects another one now. They are compared by
  // content, so the first drawing stays the only one.
  expect(drawn).toHaveBeenCalledTimes(1)
  await act(async () => setEdition('10e'))
  expect(lists.activeRoster?.id).toBe(id)
  // Counted only after the switch of edition, which itself changes the selected names from none to
  // `tenth`.
  const before = drawn.mock.calls.length
  // This replaces the roster, yet the selected names are still `tenth`.
  await act(async () => void lists.setBattleReady(id, false))
  expect(drawn).toHaveBeenCalledTimes(before)
  await act(async () => void lists.renameRoster(id, 'renamed'))
  expect(drawn).toHaveBeenCalledTimes(before + 1)
})
