// @vitest-environment happy-dom
import { act, Profiler } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { account } from '@/account/identity'
import { EditionProvider } from '@/w40k/data/edition'
import { RostersProvider } from '@/w40k/lists/RostersProvider'
import { BattleEngineProvider, useBattleEngine } from './BattleEngineProvider'
import { BattlesProvider, useBattles } from './BattlesProvider'
import type { BattleEngine } from './engine/engine'
import type { BattlesState } from './store/battleStore'
import { battle } from './testing'

vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/ui/confirm', () => ({ confirm: vi.fn() }))
const awake = vi.hoisted(() => new Set<string>())
vi.mock('@/platform/keepAwake', () => ({
  holdAwake: (tag: string) => void awake.add(tag),
  releaseAwake: (tag: string) => void awake.delete(tag),
}))

account.setState({ cachedId: null })

let engine: BattleEngine
let start: BattlesState['startSession']
function Whole() {
  engine = useBattleEngine()
  start = useBattles((state) => state.startSession)
  return null
}
const Phase = () => useBattleEngine(({ session }) => session?.phase)

test('a screen follows the battle, is redrawn for what it shows, and stays lit', async () => {
  ;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
  const drawn = vi.fn()
  const view = document.createElement('div')
  const root = createRoot(view)
  await act(async () =>
    root.render(
      <EditionProvider>
        <RostersProvider>
          <BattlesProvider>
            <BattleEngineProvider>
              <Whole />
              <Profiler id="phase" onRender={drawn}>
                <Phase />
              </Profiler>
            </BattleEngineProvider>
          </BattlesProvider>
        </RostersProvider>
      </EditionProvider>,
    ),
  )
  await act(async () => start(battle()))
  expect([view.textContent, awake.size]).toEqual(['command', 1])
  const before = drawn.mock.calls.length
  await act(async () => engine.setBattlePoints(true))
  expect(drawn).toHaveBeenCalledTimes(before)
  await act(async () => engine.advancePhase())
  expect(view.textContent).toBe('movement')
  await act(async () => engine.abandonBattle())
  expect([view.textContent, awake.size]).toEqual(['', 0])
  await act(async () => root.unmount())
})
