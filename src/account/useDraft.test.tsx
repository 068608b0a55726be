// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import { account } from './identity'
import { type Draft, useDraft, useGameDraft } from './useDraft'

const signIn = (cachedId: string | null) => account.setState({ cachedId })
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

interface Game {
  foe: string
  at?: string
  size?: number
  result?: string
}

const FIRST: Game = { foe: '', size: 500 }
let saved: object | undefined
const Form = ({ shown }: { shown: object }) => void Object.assign(shown, useDraft('game', FIRST, saved))
const LogForm = ({ shown }: { shown: object }) => void Object.assign(shown, useGameDraft('game', FIRST))

/** A form that contains only the changes to the edited record. */
const EditForm = ({ shown }: { shown: object }) =>
  void Object.assign(shown, useDraft<object>('edit', {}, saved))

/** Opens the form on a new page, as if the app had been closed without warning before. */
async function opened(Page = Form): Promise<Draft<Game>> {
  const shown = {} as Draft<Game>
  await act(async () => createRoot(document.createElement('div')).render(<Page shown={shown} />))
  return shown
}

beforeEach(() => signIn(null))

test('what was entered is restored until it is saved', async () => {
  const page = await opened()
  await act(async () => {
    page.change({ foe: 'Ana' })
    page.change((form) => ({ ...form, foe: `${form.foe}s`, size: undefined }))
  })
  const next = await opened()
  expect([next.begun, next.form]).toEqual([true, { foe: 'Anas', size: undefined }])
  next.forget()
  // A number field that is still open reports its value when the form closes, after `forget`. That must not save the
  // draft again.
  await act(async () => next.change({ size: 750 }))
  expect(await opened()).toMatchObject({ begun: false, form: { foe: '', size: 500 } })
})

test('a half-logged game is not restored a week later', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const page = await opened(LogForm)
  await act(async () => page.change({ foe: 'Ana' }))
  vi.setSystemTime(Date.now() + 12 * 3_600_000)
  expect((await opened(LogForm)).begun).toBe(true)
  vi.setSystemTime(Date.now() + 7 * 24 * 3_600_000)
  expect((await opened(LogForm)).begun).toBe(false)
  vi.useRealTimers()
  page.forget()
})

test('a form whose entries were cleared again has no draft', async () => {
  const page = await opened()
  await act(async () => page.change({ foe: 'A', at: 'B', result: 'win' }))
  await act(async () => page.change({ foe: '', at: '', result: undefined }))
  expect((await opened()).begun).toBe(false)
})

test('a player who signs in can continue what they have begun, and no other account sees it', async () => {
  const page = await opened()
  await act(async () => page.change({ foe: 'Ana' }))
  signIn('kim')
  const signedIn = await opened()
  expect(signedIn.form.foe).toBe('Ana')
  await act(async () => signedIn.startAnew())
  expect([signedIn.begun, signedIn.form.foe]).toEqual([false, ''])
  await act(async () => signedIn.change({ foe: 'Bo' }))
  signIn('lea')
  expect((await opened()).begun).toBe(false)
})

test('an unsaved change is not restored if somebody else has changed the record since', async () => {
  saved = { foe: 'Ana' }
  const page = await opened()
  await act(async () => page.change({ foe: 'Anna' }))
  expect((await opened()).form.foe).toBe('Anna')
  saved = { foe: 'Anouk' }
  expect((await opened()).begun).toBe(false)
})

test('a field that was emptied in an edited record is still empty when the form is restored', async () => {
  saved = { foe: 'Ana' }
  const page = await opened(EditForm)
  await act(async () => page.change({ foe: '' }))
  expect(await opened(EditForm)).toMatchObject({ begun: true, form: { foe: '' } })
})

test('a form that holds only changes restores them, except in fields that somebody else has changed since', async () => {
  saved = { foe: 'Ana', at: 'Ulm', size: 500 }
  const page = await opened(EditForm)
  await act(async () => page.change({ foe: 'Anna', at: '' }))
  saved = { foe: 'Ana', at: 'Ulm', size: 1000 }
  expect((await opened(EditForm)).form).toEqual({ foe: 'Anna', at: '' })
  saved = { foe: 'Anouk', at: 'Ulm', size: 1000 }
  expect((await opened(EditForm)).form).toEqual({ at: '' })
  saved = { foe: 'Anouk', at: 'Bonn', size: 1000 }
  expect((await opened(EditForm)).begun).toBe(false)
})
