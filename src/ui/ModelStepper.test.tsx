// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { CrusadeSheet } from './CrusadeSheet'
import { ModelStepper, StepperLock } from './ModelStepper'

vi.mock('./Icon', () => ({ Icon: () => null }))
vi.mock('./Dialog', () => ({ Dialog: ({ children }: { children: React.ReactNode }) => children }))

let root: Root
let told: number[]

interface Bounds {
  min?: number
  max?: number
}

function Counter({ start, ...bounds }: Bounds & { start: number }) {
  const [value, setValue] = useState(start)
  const change = (next: number) => {
    told.push(next)
    setValue(next)
  }
  return <ModelStepper value={value} onChange={change} {...bounds} />
}

function KillsSheet() {
  const [kills, setKills] = useState(0)
  const primary = { title: 'Save', onPress: () => void told.push(kills) }
  return (
    <CrusadeSheet visible onClose={() => {}} eyebrow="" title="" primary={primary}>
      <ModelStepper value={kills} onChange={setKills} />
    </CrusadeSheet>
  )
}

const draw = (content: React.ReactNode) =>
  act(async () => root.render(<FactionThemeProvider>{content}</FactionThemeProvider>))
const field = () => document.querySelector('input')!
const type = (text: string) =>
  act(async () => {
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field()), 'value')!.set!.call(field(), text)
    field().dispatchEvent(new Event('input', { bubbles: true }))
  })
const leave = () => act(async () => void field().dispatchEvent(new FocusEvent('focusout', { bubbles: true })))
const press = (name: string) =>
  act(async () => {
    const buttons = [...document.querySelectorAll<HTMLElement>('[role=button], button')]
    buttons.find((button) => (button.getAttribute('aria-label') ?? button.textContent) === name)!.click()
  })

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  root = createRoot(document.body.appendChild(document.createElement('div')))
  told = []
})
afterEach(() => act(async () => root.unmount()))

test.each<[what: string, start: number, typed: string | undefined, told: number[], shown: string, Bounds?]>([
  ['zeros in front', 5, '007', [7], '7'],
  ['an emptied field', 5, '', [], '5'],
  ['a fourth digit and a letter', 5, '1a234', [123], '123'],
  ['more than there may be', 5, '90', [20], '20', { max: 20 }],
  ['a number beyond the bounds that is only looked at', 1200, undefined, [], '1200'],
  ['no sign can be typed', -2, '-5', [3], '3', { min: -3, max: 3 }],
])(
  'a typed count is reported only if it has changed, and within its bounds: %s',
  async (_, start, typed, expected, shown, bounds) => {
    await draw(<Counter start={start} {...bounds} />)
    if (typed !== undefined) await type(typed)
    await leave()
    await leave()
    expect([told, field().value]).toEqual([expected, shown])
  },
)

test('the buttons bring a count back within its bounds, and continue from a typed number', async () => {
  await draw(<Counter start={1200} />)
  await press('Models owned: One more')
  await press('Models owned: One fewer')
  await type('12')
  await press('Models owned: One more')
  await leave()
  expect(told).toEqual([999, 13])
})

test('the first tap after returning from another app changes the count, and the change is kept', async () => {
  await draw(<Counter start={0} />)
  const turnTo = (state: DocumentVisibilityState) =>
    act(async () => {
      vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state)
      document.dispatchEvent(new Event('visibilitychange'))
    })
  await turnTo('hidden')
  await turnTo('visible')
  await press('Models owned: One more')
  expect(field().value).toBe('1')
  await turnTo('hidden')
  expect(told).toEqual([1])
})

test('a locked count is shown as plain text', async () => {
  await draw(
    <StepperLock value={true}>
      <Counter start={5} />
    </StepperLock>,
  )
  expect([document.querySelector('[aria-label="Models owned: 5"]')?.textContent, field()]).toEqual([
    '5',
    null,
  ])
})

test('a sheet’s button saves the number that is still being typed', async () => {
  await draw(<KillsSheet />)
  await type('12')
  await press('Save')
  await press('Save')
  expect(told).toEqual([12, 12])
})
