// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { doubleTap } from '@/platform/testing/doubleTap'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { Chip } from './Chip'

vi.mock('./Icon', () => ({ Icon: () => null }))

function Wargear() {
  const [on, setOn] = useState(false)
  return <Chip label="Icon of Chaos" on={on} onPress={() => setOn(!on)} />
}

test('a double tap on a chip selects it, and doesn’t deselect it again', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.body.appendChild(document.createElement('div'))
  await act(async () =>
    createRoot(page).render(
      <FactionThemeProvider>
        <Wargear />
      </FactionThemeProvider>,
    ),
  )
  const chip = page.querySelector<HTMLElement>('[role=button], button')!
  await doubleTap(() => chip)
  expect(chip.getAttribute('aria-pressed')).toBe('true')
})
