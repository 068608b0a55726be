// @vitest-environment happy-dom
import { act, useSyncExternalStore } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import { useViewedRound } from './viewedRound'

const address = createStore(() => ({ n: '9' }))
/**
 * Stands in for the router: a call writes the address, which re-renders the page through its
 * subscription. The `vi.fn` wrapper lets a step replace a single call, after which this behaviour
 * returns.
 */
const navigation = { setParams: vi.fn(address.setState) }
vi.mock('expo-router', () => ({
  useLocalSearchParams: () => useSyncExternalStore(address.subscribe, address.getState),
  useNavigation: () => navigation,
}))

const drawn: number[] = []
let show: (round: number) => void
function Page({ round }: { round: number }) {
  const [viewed, showRound] = useViewedRound(round)
  show = showRound
  drawn.push(viewed)
  return null
}

test('the page and its URL show the same round, whether the player, the battle or the URL changes it', async () => {
  ;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
  const root = createRoot(document.createElement('div'))
  const play = (round: number) => act(async () => root.render(<Page round={round} />))
  const now = () => [drawn.at(-1), address.getState().n]

  // The battle is in round 3, so the page corrects its address, which asks for round 9.
  await play(3)
  expect(now()).toEqual([3, '3'])

  // The expectation runs at the moment the address changes, and so proves that the page has drawn
  // round 1 before that.
  navigation.setParams.mockImplementationOnce((params) => {
    expect(drawn.at(-1)).toBe(1)
    address.setState(params)
  })
  await act(async () => show(1))
  expect(now()).toEqual([1, '1'])

  // The router responds late, after the player has moved on.
  navigation.setParams.mockImplementationOnce(() => {})
  // This call is swallowed, so the hook has told the router '2' while the address still says '1'.
  await act(async () => show(2))
  await act(async () => {
    // The late '2' equals what the hook last told the router, so it isn't taken as a new request.
    // Round 3 stays and is written to the address.
    show(3)
    address.setState({ n: '2' })
  })
  expect(now()).toEqual([3, '3'])

  await play(4)
  expect(now()).toEqual([4, '4'])
  // The battle goes back from round 4 to round 3.
  await play(3)
  expect(now()).toEqual([3, '3'])

  navigation.setParams.mockClear()
  // Here the address leads. The page follows it and finds both equal, so it has nothing to write
  // back.
  for (const n of [2, 3]) {
    await act(async () => address.setState({ n: String(n) }))
    expect(now()).toEqual([n, String(n)])
  }
  expect(navigation.setParams).not.toHaveBeenCalled()
})
