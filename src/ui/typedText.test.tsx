// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useTyped } from './typedText'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const Field = ({ shown }: { shown: object }) => void Object.assign(shown, useTyped('Boyz'))

test('a letter that is deleted again before a slow phone has drawn it stays deleted', async () => {
  const shown = {} as ReturnType<typeof useTyped>
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Field shown={shown} />))
  const { setTyped } = shown
  await act(async () => {
    setTyped('Boyzz')
    setTyped('Boyz')
  })
  expect(shown.typed).toBe('Boyz')
  await act(async () => root.unmount())
})
