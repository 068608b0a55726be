// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useRulesKeywords } from '@/datasheets/rulesKeywords'
import type { Faction } from '@/w40k/data/records'
import { installEdition } from '@/w40k/data/registry'
import { EditionFrame } from './EditionFrame'

/**
 * Both route mocks hand out this one object, and each case changes it in place. Vitest moves
 * `vi.mock` above this line, which works because the object is read only when a hook runs.
 */
const page = { name: '', params: {} }
vi.mock('expo-router', () => ({ useLocalSearchParams: () => page.params, useRoute: () => page }))
// A battle of the 10th is under way in each case, so the cases that expect `Fly` also show that it
// doesn't affect pages outside it.
vi.mock('@/w40k/battle/BattlesProvider', () => ({
  useBattles: (select: (state: object) => unknown) => select({ session: { edition: '10e' } }),
}))
vi.mock('@/w40k/lists/RostersProvider', () => ({
  // Only `old` is a known list; another id gives undefined.
  useRosters: (select: (state: object) => unknown) =>
    select({ getRoster: (id: string) => (id === 'old' ? { edition: '10e' } : undefined) }),
}))
// If the frame held its page back, the text would be `loading`, which no case expects.
vi.mock('./EditionDataState', () => ({ EditionDataState: () => 'loading' }))

const Keyword = () => useRulesKeywords().lookup('Fly')?.title ?? 'unknown'

test.each([
  ['a page of the edition in use', 'search', {}, 'Fly'],
  ['a list of the 10th', 'roster/[id]', { id: 'old' }, 'unknown'],
  ['a battle of the 10th', 'battle/sheets', {}, 'unknown'],
  ['a unit of the 11th during that battle', 'unit/[id]', { id: 'boyz', edition: '11e' }, 'Fly'],
])('rules texts look up keywords in the edition that the page shows: %s', async (_, name, params, shown) => {
  // This edition is installed without keywords, so `Fly` can't be found in it.
  installEdition({ id: '10e', label: '', source: '', factions: [{ id: 'orks' } as Faction] })
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  Object.assign(page, { name, params })
  const place = document.createElement('div')
  const root = createRoot(place)
  await act(async () =>
    root.render(
      <EditionFrame>
        <Keyword />
      </EditionFrame>,
    ),
  )
  expect(place.textContent).toBe(shown)
  await act(async () => root.unmount())
})
