// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AccentScope, FactionThemeProvider, type ThemeState, useFactionTheme } from '@/theme/ThemeProvider'
import { mode, textScale } from '@/theme/themePrefs'
import { FitScaleContext } from './fitStyle'
import { breakAtHyphens, ZERO_WIDTH_SPACE } from './hyphens'
import { Text } from './Text'
import { TextField } from './TextField'

let root: Root
/**
 * Filled by `Reader` on each render, so that a test can call the theme's setters from outside
 * React.
 */
let theme: ThemeState

const Reader = () => {
  theme = useFactionTheme()
  return null
}
/**
 * Awaiting `act` lets React finish its updates and effects before the assertions. A second call in
 * a test renders into the same root, so mounted texts are updated, not made anew.
 */
const show = (children: ReactNode, faction?: string) =>
  act(async () =>
    root.render(
      <FactionThemeProvider faction={faction}>
        <Reader />
        {children}
      </FactionThemeProvider>,
    ),
  )
const styleOf = (id: string) => {
  const element = document.querySelector(`[data-testid=${id}]`)
  if (!element) throw new Error(`No ${id}`)
  return getComputedStyle(element)
}

// The preferences live in an imported module and outlast a test, so each test sets them back
// before it renders.
beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  textScale.set('default')
  mode.set('dark')
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => act(async () => root.unmount()))

test('tones follow the theme, an explicit colour wins, and the text scale enlarges texts', async () => {
  const texts = (
    <>
      <Text testID="accent" tone="accent">
        a
      </Text>
      <Text testID="plain">b</Text>
      <TextField testID="typed" style={{ fontSize: 14 }} />
      <Text testID="explicit" tone="accent" color="#010203">
        c
      </Text>
      <AccentScope accent="#112233">
        <Text testID="scoped" tone="accent">
          d
        </Text>
      </AccentScope>
    </>
  )
  // Brings computed colours to one notation: "rgba(1, 2, 3, 1.00)" becomes "rgb(1, 2, 3)".
  const colours = () =>
    ['accent', 'plain', 'explicit', 'scoped'].map((id) =>
      styleOf(id)
        .color.replace(/, 1.00\)$/, ')')
        .replace('rgba', 'rgb'),
    )
  await show(texts, 'orks')
  expect(colours()).toEqual(['rgb(111, 174, 47)', 'rgb(232, 238, 246)', 'rgb(1, 2, 3)', 'rgb(17, 34, 51)'])
  // The same elements are passed again, so React has no new props to render them with: the new
  // accent must reach the text through the theme it reads.
  await show(texts, 'necrons')
  expect(colours()[0]).toBe('rgb(82, 224, 138)')
  await act(async () => void theme.setModePref('light'))
  expect(colours()[1]).toBe('rgb(13, 20, 32)')

  // The second size comes from the caller's own style, which has to grow with the text scale as
  // well: 14 becomes 18.
  const sizes = () => ['plain', 'typed'].map((id) => styleOf(id).fontSize)
  expect(sizes()).toEqual(['15px', '14px'])
  await act(async () => void theme.setTextScale('largest'))
  expect(sizes()).toEqual(['20px', '18px'])
})

test('a text nested in a fitted one shrinks with it, but keeps its line height', async () => {
  await show(
    <FitScaleContext value={0.5}>
      <Text testID="nested" variant="title">
        a
      </Text>
    </FitScaleContext>,
  )
  const { fontSize, letterSpacing, lineHeight } = styleOf('nested')
  expect([fontSize, letterSpacing, lineHeight]).toEqual(['12px', '0.3px', '28px'])
})

// The zero-width space offers a line break without being seen. In the last row no hyphen follows a
// letter, so that text must come back unchanged.
test.each([
  ['Psycho-Marine', `Psycho-${ZERO_WIDTH_SPACE}Marine`],
  ['Über-Überschwere', `Über-${ZERO_WIDTH_SPACE}Überschwere`],
  ['a-b-c', `a-${ZERO_WIDTH_SPACE}b-${ZERO_WIDTH_SPACE}c`],
  ['3-4 - -x 5-man', '3-4 - -x 5-man'],
])('a long word may break after its hyphen: %s', (text, expected) => {
  expect(breakAtHyphens(text)).toBe(expected)
})
