// @vitest-environment happy-dom
import { act, Profiler, type ReactNode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { account } from '@/account/identity'
import { EditionProvider, useEdition } from '@/w40k/data/edition'
import {
  RostersForPageProvider,
  RostersProvider,
  type RostersState,
  useDeferredRosters,
  useRosters,
} from './RostersProvider'
import { list } from './testing'

// Vitest moves this call above the imports, so modules that load the backend client while
// `RostersProvider` is imported already get the empty one.
vi.mock('@/backend/client', () => ({ backend: {} }))

account.setState({ cachedId: null })

let unmount = () => {}
// The arrow looks up `unmount` when it runs, so it calls the function from the latest `draw`.
// Passing `unmount` itself would register the empty placeholder for good.
afterEach(() => unmount())

async function draw(children: ReactNode) {
  ;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
  const view = document.createElement('div')
  const root = createRoot(view)
  unmount = () => act(() => root.unmount())
  await act(async () =>
    root.render(
      <EditionProvider>
        <RostersProvider>{children}</RostersProvider>
      </EditionProvider>,
    ),
  )
  return view
}

let lists: RostersState
let setEdition: ReturnType<typeof useEdition>['setEdition']
/**
 * Copies the state out of React at every render. Read `lists` again after each `act`, because a
 * change replaces the object.
 */
function Whole() {
  lists = useRosters()
  setEdition = useEdition().setEdition
  return null
}

/** Selects a new array on every call, so only a change of its contents may cause a re-render. */
const Names = () => useRosters((state) => state.rosters.map(({ name }) => name)).join()

test('a component re-renders only when its selection changes, and sees only the lists of the current edition', async () => {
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
  expect([lists.rosters, lists.activeRoster, lists.listsElsewhere]).toEqual([
    [],
    null,
    { edition: '10e', count: 1 },
  ])
  // The new list belongs to another edition, so the selected names are still an empty array and
  // the first render remains the only one.
  expect(drawn).toHaveBeenCalledTimes(1)
  await act(async () => setEdition('10e'))
  expect(lists.activeRoster?.id).toBe(id)
  // Counted only now, because the change of edition has just put a name into the selection and
  // rendered `Names` again.
  const before = drawn.mock.calls.length
  await act(async () => void lists.setBattleReady(id, false))
  expect(drawn).toHaveBeenCalledTimes(before)
  await act(async () => void lists.renameRoster(id, 'renamed'))
  expect(drawn).toHaveBeenCalledTimes(before + 1)
})

test('a conflicting version saved as a separate list becomes active only if the player chooses it', async () => {
  await draw(<Whole />)
  await act(async () => {
    for (const id of ['l', 'l-apart', 'gone']) lists.importRoster(list([], { id }))
    lists.deleteRoster('gone')
  })
  // The separately saved version stands first, yet the fallback passes over it to `l`. The stored
  // id is null, so nothing has been chosen so far.
  expect([lists.rosters[0]?.id, lists.activeRosterId, lists.activeRoster?.id]).toEqual(['l-apart', null, 'l'])
  await act(async () => lists.setActiveRoster('l-apart'))
  expect(lists.activeRoster?.id).toBe('l-apart')
  // The store lives outside React and outlasts the unmounting, so lists left here would break the
  // next test, which expects exactly one.
  await act(async () => {
    for (const id of ['l', 'l-apart']) lists.deleteRoster(id)
  })
})

let setCovered: (covered: boolean) => void
function Page({ children }: { children: ReactNode }) {
  const [covered, cover] = useState(false)
  setCovered = cover
  return <RostersForPageProvider covered={covered}>{children}</RostersForPageProvider>
}

test('a covered page doesn’t re-render, and catches up once it is visible', async () => {
  const view = await draw(
    <>
      <Whole />
      <Page>
        <Names />
      </Page>
    </>,
  )
  const before = view.textContent
  await act(async () => setCovered(true))
  // `Whole` sits outside the covered page and sees the new list at once, while `Names` goes on
  // reading the frozen state.
  await act(async () => {
    lists.createRoster({ name: 'new', factionId: 'orks', factionName: 'Orks', pointsLimit: 500 })
  })
  expect(lists.rosters).toHaveLength(1)
  expect(view.textContent).toBe(before)
  await act(async () => setCovered(false))
  expect(view.textContent).toBe('new')
})

const Count = () => useDeferredRosters((state) => state.rosters.length)

test('a component with deferred updates follows a change in a later frame, but at once when its page becomes visible again', async () => {
  const view = await draw(
    <>
      <Whole />
      <Page>
        <Count />
      </Page>
    </>,
  )
  // Earlier tests can leave lists in the shared store, so the counts are relative to this one.
  const before = Number(view.textContent)
  const create = () =>
    lists.createRoster({ name: 'new', factionId: 'orks', factionName: 'Orks', pointsLimit: 500 })
  // A synchronous `act` ends before the notification due after the next paint, so the old count is
  // still shown. An awaited one could let it through.
  act(() => void create())
  expect(view.textContent).toBe(`${before}`)
  await act(() => vi.waitFor(() => expect(view.textContent).toBe(`${before + 1}`)))

  act(() => setCovered(true))
  act(() => void create())
  // Uncovering the page notifies its subscribers and then flushes the deferred ones in the same
  // call. With 1 list at the start, the count goes from 2 to 3 without waiting for a paint.
  act(() => setCovered(false))
  expect(view.textContent).toBe(`${before + 2}`)
})
