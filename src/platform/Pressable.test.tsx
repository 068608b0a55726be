// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { Pressable as LibraryPressable, Text } from 'react-native'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { singleTap } from './doubleTap'
import { Pressable } from './Pressable'

// Use the same build of react-native-web as `Pressable`: the package's other build has its own gesture system.
vi.mock('react-native', () => import('react-native-web/dist/index.js' as string))

let root: Root
let told: string[]
const show = (children: ReactNode) => act(async () => root.render(children))
const tells = (word: string) => () => void told.push(word)

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  root = createRoot(document.body.appendChild(document.createElement('div')))
  told = []
})
afterEach(async () => {
  await act(async () => root.unmount())
  getSelection()!.removeAllRanges()
  vi.useRealTimers()
})

const at = (id: string) => document.querySelector(`[data-testid=${id}]`)!

/** Mouse events as a browser sends them. */
const mouse = (type: 'down' | 'move' | 'up', id: string, pageX = 0, isPrimary = true) =>
  act(async () => {
    const send = (event: MouseEvent) => at(id).dispatchEvent(Object.assign(event, { pageX, pageY: 0 }))
    const shared = { bubbles: true, cancelable: true, buttons: type === 'up' ? 0 : 1 }
    send(new PointerEvent(`pointer${type}`, { ...shared, pointerType: 'mouse', isPrimary }))
    send(new MouseEvent(`mouse${type}`, shared))
    if (type === 'up') send(new MouseEvent('click', { ...shared, detail: 1 }))
  })
const wait = (ms: number) => act(async () => vi.advanceTimersByTime(ms))

test('a long press fires once, and no tap follows', async () => {
  const button = (word: string) => (
    <Pressable testID="a" onPress={tells('tap')} onLongPress={tells(word)} onPressOut={tells('out')} />
  )
  await show(button('old'))
  await mouse('down', 'a')
  await show(button('long'))
  await wait(2000)
  await mouse('up', 'a')
  expect(told).toEqual(['long', 'out'])
  await mouse('down', 'a')
  await mouse('up', 'a')
  expect(told).toEqual(['long', 'out', 'out', 'tap'])
})

test.each<[string, () => Promise<unknown>]>([
  ['a second finger comes', () => mouse('down', 'a', 5, false)],
  ['it moves on', () => mouse('move', 'a', 30)],
  ['its button disappears', () => show(null)],
  ['its button is turned off', () => show(<Pressable testID="a" disabled onLongPress={tells('long')} />)],
])('a resting finger triggers no long press once %s', async (_, happens) => {
  await show(<Pressable testID="a" onLongPress={tells('long')} />)
  await mouse('down', 'a')
  await happens()
  await wait(2000)
  expect(told).toEqual([])
})

test('of nested buttons, only the innermost is pressed, even inside the library’s own Pressable', async () => {
  await show(
    <LibraryPressable onLongPress={tells('held')} onPress={tells('around')}>
      <Pressable onLongPress={tells('long')} onPress={tells('card')}>
        <Pressable testID="a" onPress={tells('tap')} />
      </Pressable>
    </LibraryPressable>,
  )
  await mouse('down', 'a')
  await wait(2000)
  await mouse('up', 'a')
  expect(told).toEqual(['tap'])
})

test('selecting text with the mouse presses nothing; a double click presses twice', async () => {
  await show(
    <Pressable testID="a" onPress={tells('tap')}>
      <Text testID="words">Some words</Text>
    </Pressable>,
  )
  const mark = () =>
    act(async () => {
      const words = at('words').firstChild!
      getSelection()!.setBaseAndExtent(words, 0, words, 4)
      document.dispatchEvent(new Event('selectionchange'))
    })
  await mouse('down', 'words')
  await mouse('move', 'words', 50)
  await mark()
  await mouse('up', 'words', 50)
  expect(told).toEqual([])
  for (const second of [false, true]) {
    await mouse('down', 'words')
    if (second) await mark()
    await mouse('up', 'words')
  }
  expect(told).toEqual(['tap', 'tap'])
})

test('the second tap of a double tap is ignored on a button that has just moved under the finger, or if it would undo the first tap', async () => {
  const places: Record<string, DOMRect> = { a: new DOMRect(0, 0, 40, 40), b: new DOMRect(40, 0, 40, 40) }
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    return places[this.getAttribute('data-testid')!]!
  })
  const next = singleTap(tells('next'))
  await show(
    <>
      <Pressable testID="a" onPress={tells('a')} />
      <Pressable testID="b" onPress={tells('b')} />
      <Pressable testID="next" onPress={next} />
      <Pressable testID="choice" accessibilityRole="radio" onPress={tells('choice')} />
      <Pressable testID="tick" accessibilityRole="checkbox" onPress={tells('tick')} />
      <Pressable testID="fold" accessibilityState={{ expanded: false }} onPress={tells('fold')} />
    </>,
  )
  places.next = places.choice = places.tick = places.fold = places.a!
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, pointerType: 'mouse' }))
  const tap = (id: string, clientX: number, detail: number) =>
    at(id).dispatchEvent(new MouseEvent('click', { bubbles: true, clientX, detail }))
  const taps = [
    // Two quick taps on "+", or on neighbouring buttons, both count.
    [
      ['a', 20],
      ['a', 21],
    ],
    [
      ['a', 30],
      ['b', 50],
    ],
    [
      ['a', 20],
      ['b', 22],
    ],
    [
      ['next', 20],
      ['next', 20],
    ],
    // On a radio button, checkbox or expandable section, the second tap is ignored, since it would undo the first.
    [
      ['choice', 20],
      ['choice', 20],
    ],
    [
      ['tick', 20],
      ['tick', 20],
    ],
    [
      ['fold', 20],
      ['fold', 20],
    ],
  ] as const
  for (const pair of taps) {
    for (const [at, [id, x]] of pair.entries()) tap(id, x, at + 1)
    told.push('|')
  }
  expect(told.join(' ')).toBe('a a | a b | a | next | choice | tick | fold |')
})

test('a tap on a button that has just appeared is ignored only if it is quick, however the browser counts clicks', async () => {
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 40, 40))
  const tap = (id: string, detail: number, pointerType: string) => {
    const event = new PointerEvent('pointerdown', { bubbles: true, pointerType })
    at(id).dispatchEvent(Object.defineProperties(event, { timeStamp: { value: performance.now() } }))
    at(id).dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
  }
  await show(
    <>
      <Pressable testID="done" onPress={singleTap(tells('done'))} />
      <Pressable testID="next" onPress={tells('next')} />
    </>,
  )
  for (const [by, counts, ms] of [
    ['touch', false, 200],
    ['touch', true, 200],
    ['mouse', true, 200],
    ['touch', false, 350],
    ['touch', true, 350],
    ['mouse', true, 350],
  ] as const) {
    await wait(2000)
    for (const [at, id] of ['done', 'next', 'next'].entries()) {
      tap(id, counts ? at + 1 : 1, by)
      await wait(ms)
    }
    told.push('|')
  }
  expect(told.join(' ')).toBe('done | done | done | done next next | done next next | done next next |')
})

test.each([
  ['a tap', 'touch', ['pointerup'], true],
  ['a finger that rests', 'touch', [], false],
  ['a finger that rests where the page still scrolled', 'touch', ['scroll'], false],
  ['a mouse', 'mouse', ['pointerup'], false],
] as const)('only a tap keeps the browser from selecting text: %s', async (_, pointerType, events, kept) => {
  await show(
    <div data-testid="page">
      <Pressable testID="a" />
    </div>,
  )
  const shared = { bubbles: true, cancelable: true, buttons: 1 }
  at('a').dispatchEvent(new PointerEvent('pointerdown', { ...shared, pointerType, isPrimary: true }))
  at('a').dispatchEvent(new MouseEvent('mousedown', shared))
  for (const type of events) at('page').dispatchEvent(new Event(type, { bubbles: true }))
  const mark = new Event('selectstart', shared)
  at('a').dispatchEvent(mark)
  expect(mark.defaultPrevented).toBe(kept)
})

test.each([
  ['checkbox', 'Enter', 1],
  ['checkbox', ' ', 1],
  ['tab', ' ', 1],
  ['link', 'Enter', 1],
  ['link', ' ', 0],
  [undefined, 'Enter', 1],
  [undefined, ' ', 0],
  // The browser itself turns Enter into a click on a `<button>`, so `Pressable` adds no press (0). It only blocks the
  // repeats of a held key.
  ['button', 'Enter', 0],
] as const)('a held key presses once: %s, "%s"', async (role, key, times) => {
  await show(<Pressable testID="a" accessibilityRole={role} onPress={tells('tap')} />)
  const prevented = [false, true].map((repeat) => {
    const event = new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true })
    at('a').dispatchEvent(event)
    return event.defaultPrevented
  })
  expect(told).toHaveLength(times)
  expect(prevented).toEqual([times > 0, times > 0 || role === 'button'])
})
