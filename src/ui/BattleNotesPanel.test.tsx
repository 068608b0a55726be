// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { BattleNotesPanel } from './BattleNotesPanel'
import type { GameNotes } from './notesPatch'

vi.mock('./Icon', () => ({ Icon: () => null }))

let root: Root
/**
 * What the panel receives at the next `show`. Saved patches are not copied into it.
 */
let stored: GameNotes
let saved: GameNotes[]

/**
 * Drawing into the same root again keeps the panel's state, as when new data arrives while it is
 * open.
 */
const show = () =>
  act(async () =>
    root.render(
      <FactionThemeProvider>
        <BattleNotesPanel {...stored} onSave={(patch) => saved.push(patch)} />
      </FactionThemeProvider>,
    ),
  )
const name = () => document.querySelector('input')!
const notes = () => document.querySelector('textarea')!

const type = (field: HTMLInputElement | HTMLTextAreaElement, text: string) =>
  act(async () => {
    // React puts its own `value` property on the element to track changes. Writing through the
    // prototype's setter avoids it, so React sees the input event as a real change.
    const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!
    set!.call(field, text)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
/**
 * React's `onBlur` listens for `focusout`, which bubbles, and not for `blur`.
 */
const leave = (field: HTMLElement) =>
  act(async () => void field.dispatchEvent(new FocusEvent('focusout', { bubbles: true })))

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  root = createRoot(document.body.appendChild(document.createElement('div')))
  stored = { title: 'First Blood' }
  saved = []
  await show()
})
// The empty container stays in the document, but without its fields, so `querySelector` finds
// those of the next test.
afterEach(() => act(async () => root.unmount()))

test('notes from another phone do not replace the text that is being typed', async () => {
  await type(name(), 'My name for it')
  stored = { title: 'Their name', notes: 'Their notes' }
  await show()
  // Only the field being typed in keeps its text; the untouched one takes the new value.
  expect([name().value, notes().value]).toEqual(['My name for it', 'Their notes'])
  await leave(name())
  expect(saved).toEqual([{ title: 'My name for it' }])
})

test('notes are saved once, even if the page closes while the player is typing', async () => {
  await type(notes(), ' Hold the middle. ')
  await leave(notes())
  // `stored` has not changed, so the trimmed text must come from the panel's own state.
  expect(notes().value).toBe('Hold the middle.')
  // Closing the page triggers saving again, which must not add a second patch.
  await act(async () => root.render(null))
  expect(saved).toEqual([{ notes: 'Hold the middle.' }])

  await show()
  // Blanks trim to an empty text, which is saved as `undefined` and not as an empty title.
  await type(name(), '  ')
  await act(async () => root.render(null))
  expect(saved.slice(1)).toEqual([{ title: undefined }])
})
