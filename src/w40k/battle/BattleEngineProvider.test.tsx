// @vitest-environment happy-dom
import { act, Profiler, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { account } from '@/account/identity'
import { afterNextPaint } from '@/platform/afterNextPaint'
import { EditionProvider } from '@/w40k/data/edition'
import { RostersProvider } from '@/w40k/lists/RostersProvider'
import {
  BattleEngineProvider,
  DeferredBattleProvider,
  DeferredPhaseProvider,
  ImmediateBattleProvider,
  useBattleEngine,
} from './BattleEngineProvider'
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
const State = () =>
  useBattleEngine(({ session }) => session && `${session.phase}${session.battlePoints ? ' +' : ''} `)

/** Renders the content inside the providers of a battle. */
const drawIn = (root: Root, content: ReactNode) =>
  act(async () =>
    root.render(
      <EditionProvider>
        <RostersProvider>
          <BattlesProvider>
            <BattleEngineProvider>
              <Whole />
              {content}
            </BattleEngineProvider>
          </BattlesProvider>
        </RostersProvider>
      </EditionProvider>,
    ),
  )

/** Makes a change, and returns the page's text after each update that follows. */
async function textsOf(page: Element, change: () => void) {
  const texts: (string | null)[] = []
  const observer = new MutationObserver(() => texts.push(page.textContent))
  observer.observe(page, { subtree: true, characterData: true, childList: true })
  await act(async () => change())
  await act(() => new Promise((resolve) => afterNextPaint(() => setTimeout(resolve))))
  observer.disconnect()
  return texts
}

/** Renders the battle's state in `DeferredPhaseProvider`, and again in the provider `Other` inside it. */
async function openBeside(Other: typeof DeferredPhaseProvider) {
  ;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
  const page = document.createElement('div')
  const root = createRoot(page)
  await drawIn(
    root,
    <DeferredPhaseProvider>
      <State />
      <Other>
        <State />
      </Other>
    </DeferredPhaseProvider>,
  )
  const close = async () => {
    await act(async () => engine.abandonBattle())
    await act(async () => root.unmount())
  }
  return { page, close }
}

test('content in DeferredPhaseProvider shows a new phase later than content in ImmediateBattleProvider, and any other change at the same time', async () => {
  const { page, close } = await openBeside(ImmediateBattleProvider)
  await act(async () => start(battle()))
  expect(await textsOf(page, () => engine.advancePhase())).toEqual([
    'command movement ',
    'movement movement ',
  ])
  expect(await textsOf(page, () => engine.setBattlePoints(true))).toEqual(['movement + movement + '])
  await close()
})

test('content in DeferredBattleProvider shows a new battle at once, but every later change after the rest of the screen', async () => {
  const { page, close } = await openBeside(DeferredBattleProvider)
  expect(await textsOf(page, () => start(battle()))).toEqual(['command command '])
  expect(await textsOf(page, () => engine.setBattlePoints(true))).toEqual([
    'command + command ',
    'command + command + ',
  ])
  await close()
})

test('a component re-renders only for changes that it shows, and the device stays awake during a battle', async () => {
  ;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
  const drawn = vi.fn()
  const view = document.createElement('div')
  const root = createRoot(view)
  await drawIn(
    root,
    <Profiler id="phase" onRender={drawn}>
      <Phase />
    </Profiler>,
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
