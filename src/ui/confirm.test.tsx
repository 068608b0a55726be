// @vitest-environment happy-dom
import { NavigationContext } from 'expo-router/react-navigation'
import { act, type ContextType } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { installCatalog } from '@/i18n/tr'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { ConfirmHost, confirm } from './confirm'

vi.mock('./Icon', () => ({ Icon: () => null }))
vi.mock('./ThemedGradient', () => ({ ThemedGradient: () => null }))
vi.mock('react-native-safe-area-context', () => ({
  useSafeAreaInsets: () => ({ top: 0, right: 0, bottom: 0, left: 0 }),
}))
// Vitest moves `vi.mock` above the imports, so the factory has to import React itself.
vi.mock('expo-router/react-navigation', async () => {
  const { createContext } = await import('react')
  return { NavigationContext: createContext(undefined) }
})

/** A page with its own place in the stack of pages. */
function createPage() {
  // Only blur listeners are kept. A focus listener is accepted but never called.
  const blurred = new Set<() => void>()
  const page = {
    focused: true,
    navigation: {
      isFocused: () => page.focused,
      addListener(event: string, listener: () => void) {
        if (event === 'blur') blurred.add(listener)
        return () => void blurred.delete(listener)
      },
    } as unknown as ContextType<typeof NavigationContext>,
    cover() {
      // The focus changes before the listeners run, so that a listener asking `isFocused` already
      // finds the page covered.
      page.focused = false
      for (const listener of [...blurred]) listener()
    },
  }
  return page
}

let root: Root
let page: ReturnType<typeof createPage>
let heard: string[]
const note = (word: string) => () => void heard.push(word)

/**
 * Hosts are keyed by their index, so drawing one after two unmounts just the second. `act` also
 * runs the effects in which a host signs on or off.
 */
const draw = (hosts: number) =>
  act(async () =>
    root.render(
      <FactionThemeProvider>
        <NavigationContext value={page.navigation}>
          {Array.from({ length: hosts }, (_, host) => (
            <ConfirmHost key={host} />
          ))}
        </NavigationContext>
      </FactionThemeProvider>,
    ),
  )

const ask = (name = '') =>
  act(async () =>
    confirm({
      title: 'Delete?',
      buttons: [
        { text: 'Cancel', style: 'cancel', onPress: note(`${name}cancel`) },
        { text: 'Delete', style: 'destructive', onPress: note(`${name}delete`) },
      ],
      onEnd: note(`${name}end`),
    }),
  )
const button = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('[role=button]')].find((view) => view.textContent === label)

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  root = createRoot(document.body.appendChild(document.createElement('div')))
  page = createPage()
  heard = []
  await draw(1)
})
// The stack of hosts belongs to the module and outlasts a test, so each test has to unmount its
// hosts.
afterEach(() => act(async () => root.unmount()))

test.each([
  [
    'a press beside the sheet',
    () => document.querySelector<HTMLElement>('[data-testid=sheet-backdrop]')?.click(),
  ],
  ['the back action', () => window.dispatchEvent(new KeyboardEvent('keyup', { key: 'Escape' }))],
  ['another page over this one', () => page.cover()],
  [
    'the end of the page itself',
    () => {
      // Without focus, the cleanup of the host treats the page itself as closing and calls
      // `leave`. With focus, it would pass the question to `confirm` as if only a modal had
      // closed.
      page.focused = false
      root.render(null)
    },
  ],
])('%s answers a question with Cancel, once', async (_, putAway) => {
  await ask()
  await act(async () => putAway())
  // Covering the page afterwards must add nothing: the request was already taken, so there is no
  // second Cancel or end.
  await act(async () => page.cover())
  expect(heard).toEqual(['cancel', 'end'])
})

test('each button gives its own answer, and a second press does nothing', async () => {
  await ask()
  const remove = button('Delete')
  await act(async () => remove?.click())
  // The element is kept from before the first press, because the dialog may no longer be found by
  // then. The request can be taken only once, so the list stays at one answer.
  await act(async () => remove?.click())
  expect(heard).toEqual(['delete', 'end'])
})

test('if a question is replaced, none of its actions run, but its caller is told that it is over', async () => {
  await ask('first ')
  await ask('second ')
  // `show` calls only `onEnd` of the replaced request and skips its Cancel button.
  expect(heard).toEqual(['first end'])
  await act(async () => button('Cancel')?.click())
  expect(heard).toEqual(['first end', 'second cancel', 'second end'])
})

// The Cancel action runs while the first dialog is being put away, so the new question is set
// before `putAway` changes the key of the sheet.
test('if a confirmation is dismissed by dragging, its Cancel action can ask another question', async () => {
  const next = () => confirm({ title: 'How does it end?' })
  await act(async () =>
    confirm({
      title: 'Concede?',
      buttons: [{ text: 'Yes' }, { text: 'Back', style: 'cancel', onPress: next }],
    }),
  )
  // Looked up for every event, since the sheet that was dragged gives way to a new element.
  const sheet = () => document.querySelector<HTMLElement>('[data-testid=confirm]')!
  const drag = [
    ['mousedown', 0],
    ['mousemove', 50],
    ['mousemove', 200],
    ['mouseup', 200],
  ] as const
  for (const [type, pageY] of drag) {
    // The `MouseEvent` constructor has no option for `pageY`, so it is put on the event
    // afterwards.
    const event = Object.assign(new MouseEvent(type, { bubbles: true, buttons: 1 }), { pageY })
    await act(async () => sheet().dispatchEvent(event))
  }
  expect(sheet().textContent).toContain('How does it end?')
  // A reused sheet would still be displaced by the drag; the new key gives the next question a
  // sheet at its starting place.
  expect(sheet().style.transform).toBe('translateY(0px)')
})

test('if a window closes, the question in it moves to the page below', async () => {
  await draw(2)
  await ask()
  // The page still has the focus, so the closing host hands its open question to `confirm`, which
  // shows it in the remaining host. Nothing is answered on the way.
  await draw(1)
  expect(heard).toEqual([])
  await act(async () => button('Delete')?.click())
  expect(heard).toEqual(['delete', 'end'])
})

// The first case fires blur, so the host gives the message up at once. The second only loses the
// focus, and the message is given up when the host unmounts.
test.each([
  ['comes over this one', () => page.cover()],
  ['takes its place', () => (page.focused = false)],
])('a message that was not read yet is shown on the page that %s', async (_, leavePage) => {
  // With no buttons this is a message and not a question, so `leave` keeps it waiting instead of
  // ending it.
  await act(async () => confirm({ title: 'Two units are missing', onEnd: note('end') }))
  await act(async () => leavePage())
  page = createPage()
  await act(async () => root.render(null))
  // The new host shows the waiting message as soon as it has signed on.
  await draw(1)
  expect(heard).toEqual([])
  expect(document.body.textContent).toContain('Two units are missing')
  await act(async () => button('OK')?.click())
  expect(heard).toEqual(['end'])
})

test('if no page is open, a question is answered with Cancel at once', async () => {
  // Without a host `confirm` goes straight to `leave`, and two buttons make the request a
  // question.
  await act(async () => root.render(null))
  await ask()
  expect(heard).toEqual(['cancel', 'end'])
})

test('names that players have typed aren’t translated, even if they are words of the app', async () => {
  // Both words have a translation, so the test would notice if the dialog looked up its title or
  // button text.
  installCatalog(
    'de',
    new Map([
      ['Captain', 'Hauptmann'],
      ['Painted', 'Bemalt'],
    ]),
  )
  await act(async () => confirm({ title: 'Captain', buttons: [{ text: 'Painted' }] }))
  expect(document.body.textContent).toContain('Captain')
  expect(button('Painted')).toBeDefined()
  // The catalogue is shared by the whole module, so English is put back for whatever runs next.
  installCatalog('en', new Map())
})
