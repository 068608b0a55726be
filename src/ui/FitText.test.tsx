// @vitest-environment happy-dom
import { act, type ReactNode, useLayoutEffect } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { StyleSheet, type TextProps } from 'react-native'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
// The phone's version, not `FitText.web.tsx`.
import { FitText } from './FitText.tsx'

const device = vi.hoisted(() => ({ box: 200, drawings: 0 }))

/** Stands in for a phone's text view: each letter is half its font size wide, and the view reports its widths. */
function DeviceText({ style, onTextLayout, onLayout, children, testID }: TextProps) {
  const { fontSize = 14, opacity = 1, paddingHorizontal = 0 } = StyleSheet.flatten(style)
  const width = String(children).length * fontSize * 0.5
  // biome-ignore lint/correctness/useExhaustiveDependencies: a view reports once, until its size changes
  useLayoutEffect(() => {
    device.drawings += 1
    onTextLayout?.({ nativeEvent: { lines: [{ width }] } } as never)
    onLayout?.({
      nativeEvent: { layout: { width: Math.min(width + 2 * Number(paddingHorizontal), device.box) } },
    } as never)
  }, [width])
  return <i id={testID} title={`${fontSize}|${opacity}`} />
}
vi.mock('react-native', async (original) => ({
  ...(await original<typeof import('react-native')>()),
  Text: (props: TextProps) => <DeviceText {...props} />,
}))

let root: Root
const show = (children: ReactNode) => act(async () => root.render(children))
const drawn = () => document.getElementById('fitted')?.title

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  root = createRoot(document.body.appendChild(document.createElement('div')))
  device.drawings = 0
})
afterEach(() => act(async () => root.unmount()))

const fitted = (words: string, more?: TextProps) => (
  <FitText testID="fitted" numberOfLines={1} adjustsFontSizeToFit style={{ fontSize: 20 }} {...more}>
    {words}
  </FitText>
)

test('on a phone, a line of text shrinks to its box in one step before it is shown', async () => {
  await show(fitted('x'.repeat(30)))
  expect([drawn(), device.drawings]).toEqual(['13.3|1', 4])
  await show(fitted('short'))
  expect(drawn()).toBe('20|1')
  await show(fitted('x'.repeat(90), { minimumFontScale: 0.8 }))
  expect(drawn()).toBe('16|1')
})

test('padding doesn’t count as room for the text', async () => {
  await show(fitted('x'.repeat(20), { style: { fontSize: 20, paddingHorizontal: 20 } }))
  expect(drawn()).toBe('16|1')
})
