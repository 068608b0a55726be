// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { AutoSaveField } from './AutoSaveField'
import type { TextFieldProps } from './TextField'
import { useTypedText } from './typedText'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * Holds the props of the last `TextField` drawn, so a test can call its handlers. Hoisted because
 * vitest moves `vi.mock` above the other code, where a plain constant wouldn't exist yet.
 */
const field = vi.hoisted(() => ({}) as Required<TextFieldProps>)
vi.mock('./TextField', () => ({ TextField: (props: TextFieldProps) => void Object.assign(field, props) }))

const Field = ({ shown }: { shown: object }) => void Object.assign(shown, useTypedText('Boyz'))

async function draw(content: ReactNode) {
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(content))
  onTestFinished(() => act(async () => root.unmount()))
}

test('a letter that is deleted again before a slow phone has drawn it stays deleted', async () => {
  const shown = {} as ReturnType<typeof useTypedText>
  await draw(<Field shown={shown} />)
  // Both calls go through the function of one render, whose `typed` is still 'Boyz'. Only the
  // `latest` ref knows of 'Boyzz', so the second call isn't ignored as unchanged.
  const { setTyped } = shown
  await act(async () => {
    setTyped('Boyzz')
    setTyped('Boyz')
  })
  expect(shown.typed).toBe('Boyz')
})

test('the last letter is saved even if a slow phone reports it only when the field loses focus', async () => {
  const save = vi.fn()
  await draw(<AutoSaveField label="Name" stored="Boyz" onSave={save} />)
  await act(async () => field.onChangeText('Boyz 1'))
  await act(async () => {
    // Taken out before either runs, so `onBlur` comes from the render that had only 'Boyz 1'.
    const { onChangeText, onBlur } = field
    onChangeText('Boyz 12')
    onBlur({} as Parameters<typeof onBlur>[0])
  })
  expect(save.mock.calls).toEqual([['Boyz 12']])
})
