// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { SeatResult } from '@/events/records'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import type { Contest } from '../contests'
import { RoundResults } from './RoundResults'

/**
 * Vitest moves vi.mock calls above the imports, so the object that a factory hands out has to come
 * from vi.hoisted. An ordinary const would not be initialised yet when RoundResults is imported.
 */
const service = vi.hoisted(() => ({ updatePairing: vi.fn() }))
vi.mock('@/events/service/results', () => service)
vi.mock('./TakeBackButton', () => ({ TakeBackButton: () => null }))
vi.mock('../TeamPairing', () => ({ TeamPairing: () => null }))
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))
vi.mock('@/ui/CrusadeSheet', () => ({
  // This mock ignores whether the sheet is visible and puts the primary action behind a plain
  // button, so the test can save with an ordinary click on #save.
  CrusadeSheet: (sheet: { children: ReactNode; primary: { title: string; onPress: () => void } }) => (
    <div id="sheet">
      {sheet.children}
      <button type="button" id="save" onClick={sheet.primary.onPress}>
        {sheet.primary.title}
      </button>
    </div>
  ),
}))
vi.mock('../EventProvider', () => ({
  useEvent: () => ({
    event: { kind: 'swiss' },
    players: [],
    pairings: [],
    teams: [],
    // Names equal ids here, which is why the expected texts can say Ann and Bob directly.
    nameOf: (id: string) => id,
  }),
}))

/**
 * Only the first seat has reported, and the game has no result yet. The later steps spread this
 * object and override just what changes.
 */
const game: Contest = {
  id: 'g',
  round: 1,
  first: 'Ann',
  second: 'Bob',
  disputed: false,
  reports: [[90, 40], undefined],
  inMatch: false,
  logged: false,
}
/**
 * The cast keeps the pair a tuple, since a bare array literal would widen to number[] and no
 * longer fit a contest's scores.
 */
const scored = (first: number, second: number, result: SeatResult) => ({
  scores: [first, second] as [number, number],
  result,
})

test('a report that arrives while the result sheet is open is shown there, and doesn’t overwrite what the organizer has changed', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.body)
  const run = async (change: () => Promise<unknown>) => Boolean(await change())
  // Each call renders into the same root, so component state survives. A second call therefore
  // behaves like fresh data arriving while the sheet is open.
  const show = (contest: Contest) =>
    act(async () =>
      root.render(
        <FactionThemeProvider>
          <RoundResults contests={[contest]} busy={false} problem={undefined} run={run} />
        </FactionThemeProvider>,
      ),
    )
  const press = (selector: string) => act(async () => document.querySelector<HTMLElement>(selector)!.click())
  const sheet = () => document.querySelector('#sheet')!
  // Reads the values in document order, so the first seat's score comes first.
  const typed = () => [...sheet().querySelectorAll('input')].map(({ value }) => value)

  await show(game)
  await press('[aria-label^="Result of"]')
  // One report alone is not filled in as the result.
  expect(typed()).toEqual(['', ''])
  await show({
    ...game,
    disputed: true,
    reports: [
      [90, 40],
      [70, 50],
    ],
  })
  expect(sheet().textContent).toContain('Bob reported: Ann 70, Bob 50.')
  expect(sheet().textContent).toContain('Settle Result')
  // A disputed game is listed only once, or it would look like two games between the same players.
  expect(document.querySelectorAll('[aria-label^="Result of"]')).toHaveLength(1)

  // Bob has the higher score, but concedes.
  await show({ ...game, ...scored(60, 70, 'p1') })
  // Nothing has been changed in the sheet yet, so the arriving 60 and 70 fill its fields.
  expect(typed()).toEqual(['60', '70'])
  await press('#sheet [role=radio]:last-child')
  // The organizer has picked a winner by now, so the arriving 80 to 10 must not replace 60 to 70
  // or the chosen p2.
  await show({ ...game, ...scored(80, 10, 'p1') })
  await press('#save')
  expect(service.updatePairing.mock.lastCall).toEqual([
    'g',
    { p1Score: 60, p2Score: 70, result: 'p2', status: 'complete' },
  ])

  // The organizer entered the result for the wrong game, and removes it by emptying both scores.
  await show({ ...game, ...scored(60, 70, 'p2'), reports: [] })
  await press('[aria-label^="Result of"]')
  for (const field of sheet().querySelectorAll('input'))
    await act(async () => {
      // React tracks an input's value through a setter on the element itself. Calling the
      // prototype's setter goes around it, so the input event that follows counts as a real change
      // and reaches onChange.
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, '')
      field.dispatchEvent(new Event('input', { bubbles: true }))
    })
  await press('#save')
  // Emptying both scores clears the result as well and puts the game back to pending, rather than
  // storing a draw of nothing.
  expect(service.updatePairing.mock.lastCall).toEqual([
    'g',
    { p1Score: null, p2Score: null, result: null, status: 'pending' },
  ])
  await act(async () => root.unmount())
})
