// @vitest-environment happy-dom
import { act, type ComponentProps } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { NotesPanel } from './NotesPanel'

vi.mock('./Icon', () => ({ Icon: () => null }))

let root: Root
let saved: [owner: string, notes: string | undefined][]

const show = (owner: string, more: Partial<ComponentProps<typeof NotesPanel>> = {}) =>
  act(async () =>
    root.render(
      <FactionThemeProvider>
        <NotesPanel
          owner={owner}
          locked={false}
          lockedEmpty="None."
          placeholder=""
          onSave={(notes) => saved.push([owner, notes])}
          {...more}
        />
      </FactionThemeProvider>,
    ),
  )
const field = () => document.querySelector('textarea')!
const type = (text: string) =>
  act(async () => {
    const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field()), 'value')!
    set!.call(field(), text)
    field().dispatchEvent(new Event('input', { bubbles: true }))
  })
const leave = () => act(async () => void field().dispatchEvent(new FocusEvent('focusout', { bubbles: true })))

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  root = createRoot(document.body.appendChild(document.createElement('div')))
  saved = []
})
afterEach(() => act(async () => root.unmount()))

test('what was typed for one unit stays with it when another one is chosen', async () => {
  await show('captain')
  await type('Took the relic. ')
  await show('squad', { notes: 'Lost two.' })
  expect([saved, field().value]).toEqual([[['captain', 'Took the relic.']], 'Lost two.'])
})

test('notes from another phone don’t replace the text that is being typed', async () => {
  await show('captain', { notes: 'Old' })
  await type('Mine ')
  await show('captain', { notes: 'Theirs' })
  expect(field().value).toBe('Mine ')
  await leave()
  expect([saved, field().value]).toEqual([[['captain', 'Mine']], 'Mine'])
  await show('captain', { notes: 'Mine' })
  await show('captain', { notes: 'Later' })
  expect(field().value).toBe('Later')
})

test('typed text is saved in the pauses, and the player can go on typing where they were', async () => {
  vi.useFakeTimers()
  await show('captain')
  await type('Took the relic ')
  await act(async () => void vi.advanceTimersByTime(1000))
  vi.useRealTimers()
  await show('captain', { notes: 'Took the relic' })
  expect([saved, field().value]).toEqual([[['captain', 'Took the relic']], 'Took the relic '])
  await leave()
  expect([saved.length, field().value]).toEqual([1, 'Took the relic'])
})

test('notes that were only viewed are not saved, and cleared ones are removed', async () => {
  await show('captain', { notes: 'A list\n' })
  await leave()
  expect(saved).toEqual([])
  await type('  ')
  await leave()
  expect(saved).toEqual([['captain', undefined]])
  await show('captain', { locked: true })
  expect(document.body.textContent).toContain('None.')
})
