// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { TextField } from './TextField'

function CodeField() {
  const [code, setCode] = useState('')
  return <TextField value={code} onChangeText={(text) => setCode(text.toUpperCase())} />
}

test('a field that turns codes into capitals leaves a word alone while the keyboard is still composing it', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () =>
    root.render(
      <FactionThemeProvider>
        <CodeField />
      </FactionThemeProvider>,
    ),
  )
  const field = document.querySelector('input')!
  for (const text of ['k', 'k7', 'k7p']) {
    await act(async () => {
      Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!.set!.call(field, text)
      field.dispatchEvent(Object.assign(new Event('input', { bubbles: true }), { isComposing: true }))
    })
    expect(field.value).toBe(text)
  }
  await act(async () => void field.dispatchEvent(new FocusEvent('focusout', { bubbles: true })))
  expect(field.value).toBe('K7P')
  await act(async () => root.unmount())
})
