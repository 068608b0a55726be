// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { account } from '@/account/identity'
import { BattleEngineProvider, engine, useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { BattlesProvider, useBattles } from '@/w40k/battle/BattlesProvider'
import type { BattlesState } from '@/w40k/battle/store/battleStore'
import { battle } from '@/w40k/battle/testing'
import { EditionProvider } from '@/w40k/data/edition'
import { RostersProvider } from '@/w40k/lists/RostersProvider'
import { PhaseRows, phasePressed, preparePhase } from './phaseAhead'

vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/ui/confirm', () => ({ confirm: vi.fn() }))
/**
 * Mock factories are hoisted above the imports, so the set they use must be hoisted as well. It
 * holds the callbacks that wait for a pause.
 */
const pauses = vi.hoisted(() => new Set<() => void>())
vi.mock('@/platform/whenAnswered', () => ({
  whenAnswered(run: () => void) {
    pauses.add(run)
    return () => void pauses.delete(run)
  },
}))

account.setState({ cachedId: null })
afterEach(() => void vi.useRealTimers())

const first = battle()
let made = 0
function Rows() {
  // The initializer runs once per mount, so the number tells which copy of the rows is on the
  // screen.
  const [turn] = useState(() => ++made)
  return <p>{useBattleEngine(({ session }) => `${session?.phase} ${turn}`)}</p>
}
let start: BattlesState['startSession']
function Start() {
  start = useBattles((state) => state.startSession)
  return null
}

const STEPS = {
  touch: preparePhase,
  tap() {
    phasePressed()
    engine.data.getState().advancePhase()
  },
  /** Brings back the very same battle. */
  undo: () => start(first),
  pause() {
    // Copied and cleared first, so that a callback added while these run waits for the next pause.
    const due = [...pauses]
    pauses.clear()
    for (const run of due) run()
  },
  wait: () => void vi.advanceTimersByTime(5000),
}

// The number in each result is the mount that is left. In the fourth case, the tap removes copy 1
// to show copy 2, so the undo has to mount the phase again as copy 3. In the last case, copy 3 was
// built for the second tap and has taken over; it simply shows the restored battle.
test.each([
  ['what was built under the finger is shown, and stays', 'touch, pause, tap, pause, wait', ['movement 2']],
  ['a finger that only scrolls leaves nothing', 'touch, pause, wait', ['command 1']],
  ['a tap that is quicker builds nothing', 'touch, tap, pause, wait', ['movement 1']],
  ['undone at once, the phase is back', 'touch, pause, tap, undo, pause', ['command 3']],
  ['undone later, too', 'touch, pause, tap, touch, pause, tap, pause, undo', ['command 3']],
])('%s', async (_, steps, expected) => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  made = 0
  const view = document.createElement('div')
  const root = createRoot(view)
  await act(async () =>
    root.render(
      <EditionProvider>
        <RostersProvider>
          <BattlesProvider>
            <BattleEngineProvider>
              <Start />
              <PhaseRows>
                <Rows />
              </PhaseRows>
            </BattleEngineProvider>
          </BattlesProvider>
        </RostersProvider>
      </EditionProvider>,
    ),
  )
  // Has to follow the first render, in which Start fills `start`.
  await act(async () => start(first))
  // Each step has its own act, so its updates are rendered before the next step begins.
  for (const step of steps.split(', ')) await act(async () => STEPS[step as keyof typeof STEPS]())
  // Rows in a hidden Activity stay in the DOM and would be found too, so a single entry also
  // proves that the other copy is gone.
  expect([...view.querySelectorAll('p')].map(({ textContent }) => textContent)).toEqual(expected)
  await act(async () => root.unmount())
})
