// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import type { Roster } from '@/w40k/lists/records'
import { list } from '@/w40k/lists/testing'
import { ListQrSheet } from './ListQrSheet'

/**
 * Vitest moves vi.mock calls above the imports, so the function they use has to be created in
 * vi.hoisted.
 */
const { qrPayloadFor } = vi.hoisted(() => ({ qrPayloadFor: vi.fn() }))
vi.mock('@/w40k/sharing/listLinks', () => ({ qrPayloadFor, shareCodeOf: () => '' }))
vi.mock('@/ui/Dialog', () => ({ Dialog: ({ children }: { children: ReactNode }) => children }))
// Prints the code as plain text; an undefined value falls back to 'no code yet', which the test
// can look for.
vi.mock('@/ui/QrPicture', () => ({ QrPicture: ({ value = 'no code yet' }) => value }))

test('the reopened QR sheet shows the earlier code at once, unless the list has changed', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.createElement('div')
  const root = createRoot(page)
  let openings = 0
  // Each call uses a new key and so mounts a new sheet. Component state is lost, and only what the
  // module keeps survives.
  const open = (roster: Roster) =>
    act(async () =>
      root.render(
        <FactionThemeProvider>
          <ListQrSheet key={openings++} roster={roster} visible onClose={() => {}} />
        </FactionThemeProvider>,
      ),
    )
  const roster = list()
  qrPayloadFor.mockResolvedValueOnce({ value: 'QVR1first', short: false })
  await open(roster)
  await act(() => vi.waitFor(() => expect(qrPayloadFor).toHaveBeenCalled()))

  // This promise never settles, so a code shown from here on must come from the first opening.
  qrPayloadFor.mockReturnValue(new Promise(() => {}))
  await open(roster)
  expect(page.textContent).toContain('QVR1first')
  await open({ ...roster, name: 'Changed' })
  expect(page.textContent).toContain('no code yet')
})
