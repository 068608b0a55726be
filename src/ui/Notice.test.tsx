// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { Notice } from './Notice'

test('a notice is announced by a live region that was there before its text', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const show = (text?: string) =>
    act(async () =>
      root.render(
        <FactionThemeProvider>
          <Notice tone="danger" text={text} />
        </FactionThemeProvider>,
      ),
    )
  await show()
  const region = document.querySelector('[aria-live=polite]')
  await show('No network.')
  expect(region?.textContent).toBe('No network.')
  await act(async () => root.unmount())
})
