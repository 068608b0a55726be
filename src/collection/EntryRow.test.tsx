// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { EntryRow } from './EntryRow'
import type { CollectionGameAdapter } from './game'
import { liveEntries, wishEntries } from './queries'
import type { Collection, CollectionEntry } from './records'
import { moveEntry } from './shelves'
import { collectionOf, owned, TEST_TIME } from './testing'
import { WishRow } from './WishRow'

// Vitest hoists these calls above the imports, so the rows are loaded with the replacements
// already in place.
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))
vi.mock('./AlsoAsPanel', () => ({ AlsoAsPanel: () => null }))
vi.mock('@/ui/confirm', () => ({
  // Presses the dialog's destructive button at once.
  confirm: ({ buttons }: { buttons: { style?: string; onPress?: () => void }[] }) =>
    buttons.find(({ style }) => style === 'destructive')?.onPress?.(),
}))
// `store` and `edit` are defined further down. This works because the hooks read them only when a
// component renders, after the module has loaded.
vi.mock('./CollectionProvider', () => ({
  useCollection: (select: Parameters<typeof useStore<typeof store, unknown>>[1]) => useStore(store, select),
  useEditCollection: () => edit,
}))
const store = createStore(() => ({ collection: collectionOf() }))
/**
 * Applies an edit synchronously and with a fixed time, so the test can read the result straight
 * after the press.
 */
const edit = (next: (now: Collection, at: string) => Collection) =>
  store.setState(({ collection }) => ({ collection: next(collection, TEST_TIME) }))

const game: CollectionGameAdapter = {
  edition: '11e',
  factionName: (id) => id,
  accent: () => '#888888',
  // No unit is ever found, so the name in the labels, such as "boyz", comes from the entry itself.
  unit: () => undefined,
  units: () => [],
}
/**
 * Skips the choice of a shelf and moves the unit to a second one of the same faction: from `orks`
 * to `orks~two`.
 */
const move = ({ unitId, factionId: from }: CollectionEntry) =>
  edit((now, at) => moveEntry(now, { unitId, from, to: `${from}~two` }, at))

/**
 * Subscribes to the collection like a real list, so an entry that is moved, removed or bought
 * changes rows during the test.
 */
function Rows() {
  const collection = useStore(store, (state) => state.collection)
  return (
    <>
      {liveEntries(collection).map((entry) => (
        <EntryRow open key={entry.factionId} entry={entry} game={game} onToggle={() => {}} onMove={move} />
      ))}
      {wishEntries(collection).map((entry) => (
        <WishRow key={entry.factionId} entry={entry} game={game} shelf="" />
      ))}
    </>
  )
}

let root: Root
beforeEach(() => {
  // Tells React that updates are wrapped in `act`; otherwise it logs warnings.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
// Empties the container, so the next test's search by label can't find a field of this one.
afterEach(() => act(async () => root.unmount()))

const named = (name: string) => document.querySelector<HTMLInputElement>(`[aria-label="${name}"]`)!

// In the last case the typed 5 replaces the wish for 10, so 5 models are bought. The empty list of
// the removed case also proves that saving the typed 12 doesn't bring the entry back.
test.each<[string, CollectionEntry, [field: string, text: string], button: string, object[]]>([
  [
    'moved',
    owned('boyz', 10),
    ['boyz models owned', '12'],
    'MOVE TO ANOTHER SHELF',
    [{ factionId: 'orks~two', models: 12 }],
  ],
  ['removed', owned('boyz', 10), ['boyz models owned', '12'], 'Remove boyz from the collection', []],
  ['bought', owned('boyz', 0, { want: 10 }), ['boyz wanted', '5'], 'Got boyz', [{ models: 5 }]],
])(
  'a typed number counts even if a button is pressed without leaving the field, as on phones: a unit is %s',
  async (_, entry, [field, text], button, expected) => {
    store.setState({ collection: collectionOf(entry) })
    await act(async () =>
      root.render(
        <FactionThemeProvider>
          <Rows />
        </FactionThemeProvider>,
      ),
    )
    await act(async () => {
      // React remembers the value set through the element's own property and would ignore the
      // event as no change. The prototype's setter goes round that memory.
      Object.getOwnPropertyDescriptor(Object.getPrototypeOf(named(field)), 'value')!.set!.call(
        named(field),
        text,
      )
      named(field).dispatchEvent(new Event('input', { bubbles: true }))
    })
    // No blur event is sent before the click, so the press itself has to get the typed text saved.
    const pressed = [...document.querySelectorAll<HTMLElement>('[role=button], button')]
    await act(async () =>
      pressed.find((each) => (each.getAttribute('aria-label') ?? each.textContent) === button)!.click(),
    )
    const { collection } = store.getState()
    expect([...liveEntries(collection), ...wishEntries(collection)]).toMatchObject(expected)
  },
)
