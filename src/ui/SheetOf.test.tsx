// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SheetHost, type SheetOf, useSheetOf } from './SheetOf'

const windowsSettled = vi.hoisted(() => vi.fn(() => true))
vi.mock('./Modal', async () => ({
  BuiltAheadContext: (await import('react')).createContext(undefined),
  windowsSettled,
}))
vi.mock('@/platform/showWindow', () => ({ showWindow: () => true }))
const pauses = vi.hoisted(() => new Set<() => void>())
vi.mock('@/platform/whenAnswered', () => ({
  whenAnswered(run: () => void) {
    pauses.add(run)
    return () => void pauses.delete(run)
  },
}))

let root: Root
let sheet: SheetOf<string>
let made: number

function Sheet({ item, isOpen }: { item: string; isOpen: boolean }) {
  const [turn] = useState(() => ++made)
  const text = `${item} ${turn} ${isOpen ? 'open' : 'unseen'}`
  return <p id={sheet.id}>{text}</p>
}
function Page() {
  sheet = useSheetOf<string>()
  return <SheetHost of={sheet}>{(item, isOpen) => <Sheet item={item} isOpen={isOpen} />}</SheetHost>
}

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  pauses.clear()
  made = 0
  root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () => root.render(<Page />))
})
afterEach(async () => {
  await act(async () => root.unmount())
  vi.useRealTimers()
})

const STEPS = {
  press: (item: string) => sheet.way(item).onPressIn?.(),
  tap: (item: string) => sheet.way(item).onPress(),
  close: () => sheet.close(),
  pause() {
    for (const run of [...pauses]) run()
    pauses.clear()
  },
  wait: () => vi.advanceTimersByTime(5000),
}

test.each([
  ['what was built under the finger opens, and stays', 'press A, pause, tap A, pause, wait', 'A 1 open'],
  [
    'so it does where the finger is back before that is heard',
    'press A, pause, tap A, press A, pause, wait',
    'A 1 open',
  ],
  ['what an earlier touch built is not shown', 'press A, pause, press A, tap A, pause', 'A 2 open'],
  ['a finger that only touched it leaves nothing', 'press A, pause, wait', ''],
  ['nor does it where the browser had no pause for long', 'press A, wait, pause, wait', ''],
  ['a tap elsewhere opens its own', 'press A, pause, tap B, wait', 'B 2 open'],
  ['a second tap before it shows changes nothing', 'tap A, press A, pause, tap A, wait', 'A 1 open'],
  ['each opening begins anew', 'tap A, close, press A, pause, tap A, pause', 'A 2 open'],
])('%s', async (_, steps, shown) => {
  for (const step of steps.split(', ')) {
    const [name, item = ''] = step.split(' ') as [keyof typeof STEPS, string?]
    await act(async () => STEPS[name](item))
  }
  expect(document.body.textContent).toBe(shown)
})

test('the tap shows what was built, unless its window has to wait for the last one', async () => {
  for (const settled of [true, false]) {
    windowsSettled.mockReturnValueOnce(settled)
    await act(async () => STEPS.press('A'))
    await act(async () => STEPS.pause())
    await act(async () => STEPS.tap('A'))
    expect(document.body.textContent).toContain(settled ? 'unseen' : 'open')
    await act(async () => STEPS.pause())
    await act(async () => STEPS.close())
  }
})
