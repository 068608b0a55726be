// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { GameSizePicker } from './GameSizePicker'

vi.mock('./Icon', () => ({ Icon: () => null }))

let root: Root
/** The values that the picker has reported, in order. */
let told: unknown[]
let startAnew: () => void

const FORMATS = [
  { type: 'kotc', name: 'King of the Colosseum', points: 600, icon: 'laurel', showsPoints: true },
  { type: 'combat-patrol', name: 'Combat Patrol', points: 500, icon: 'banner' },
] as const

function Owner({ start }: { start: number }) {
  const [points, setPoints] = useState(start)
  const [gameType, setGameType] = useState<'kotc' | 'combat-patrol'>()
  startAnew = () => setPoints(2000)
  return (
    <GameSizePicker
      accent="#00FF00"
      value={points}
      onChange={(next) => {
        told.push(next)
        setPoints(next)
      }}
      sizes={[500, 1000, 2000]}
      formats={FORMATS}
      gameType={gameType}
      onGameType={(next) => {
        told.push(next)
        setGameType(next)
      }}
    />
  )
}

const show = (start: number) =>
  act(async () =>
    root.render(
      <FactionThemeProvider>
        <Owner start={start} />
      </FactionThemeProvider>,
    ),
  )

const press = (label: string) =>
  act(async () => {
    const chips = [...document.querySelectorAll<HTMLElement>('[role=radio]')]
    chips.find((chip) => chip.textContent?.startsWith(label))?.click()
  })

const field = () => document.querySelector('input')

/** Types letter by letter. */
async function type(text: string) {
  const input = field()!
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!
  await act(async () => input.focus())
  await act(async () => {
    setValue.call(input, '')
    input.dispatchEvent(new Event('input', { bubbles: true }))
  })
  for (const letter of text) {
    await act(async () => {
      setValue.call(input, input.value + letter)
      input.dispatchEvent(new Event('input', { bubbles: true }))
    })
  }
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  told = []
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => act(async () => root.unmount()))

test.each([
  ['12a34', [100, 125, 1235], '1235'],
  ['1999', [100, 200, 2000], '2000'],
  ['50', [100], '100'],
  ['', [], '750'],
  ['99999', [100, 1000, 10000, 20000], '20000'],
])('typing the size "%s" selects the nearest legal one at once', async (text, changes, left) => {
  await show(750)
  await type(text)
  expect([told, field()?.value]).toEqual([changes, text.replace(/\D/g, '')])
  await act(async () => field()?.blur())
  expect([told, field()?.value]).toEqual([changes, left])
})

test('choosing a game format sets its size, and choosing a size clears the format', async () => {
  await show(2000)
  expect(field()).toBeNull()
  await press('King')
  await press('King')
  await press('1000')
  await press('Combat Patrol')
  await press('Custom')
  expect(told).toEqual(['kotc', 600, undefined, 1000, 'combat-patrol', 500, undefined])
  expect(field()?.value).toBe('500')
})

test('a custom size is no longer selected once the form is reset', async () => {
  await show(1000)
  await press('Custom')
  await type('2000')
  expect(field()?.value).toBe('2000')
  await type('750')
  await act(async () => startAnew())
  expect(field()).toBeNull()
})
