// @vitest-environment happy-dom
import { act, useEffect, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useReopenArmySheet } from './reopenArmySheet'

/** The page comes into focus. */
let focus: () => void
vi.mock('expo-router', () => ({
  useFocusEffect: (effect: () => void) => {
    focus = effect
    useEffect(effect, [effect])
  },
}))

let leave: (key: string) => void
function Page() {
  const [open, setOpen] = useState<string | undefined>('me')
  leave = useReopenArmySheet((key: string | undefined) => setOpen(key))
  return open ?? 'none'
}

test('the sheet that gave way to a datasheet is open again, once', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const view = document.createElement('div')
  const root = createRoot(view)
  const seen = [async () => root.render(<Page />), async () => leave('opponent'), async () => focus()]
  const texts: (string | null)[] = []
  for (const step of seen) {
    await act(step)
    texts.push(view.textContent)
  }
  expect(texts).toEqual(['me', 'none', 'opponent'])
  await act(async () => root.render(null))
  await act(async () => root.render(<Page />))
  await act(async () => focus())
  expect(view.textContent).toBe('me')
  await act(async () => root.unmount())
})
