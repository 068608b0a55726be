// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import type { RostersState } from '@/w40k/lists/RostersProvider'
import { entry, list } from '@/w40k/lists/testing'
import { UnitNamesPart } from './UnitNamesPart'

vi.mock('@/ui/Icon', () => ({ Icon: () => null }))
vi.mock('@/w40k/lists/RostersProvider', () => ({
  useRosters: (select: (state: Partial<RostersState>) => unknown) => select({ updateUnit }),
}))

let name: (nickname?: string) => void
const updateUnit: RostersState['updateUnit'] = (_id, _uid, { nickname }) => {
  name(nickname)
  return true
}
let stored: string | undefined
function Owner() {
  const [nickname, setNickname] = useState<string>()
  name = setNickname
  stored = nickname
  return <UnitNamesPart roster={list()} unit={entry('boyz', { nickname })} />
}

test('a name that is still being typed is saved when the player leaves the app, and undoing it doesn’t focus the field again', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.body.appendChild(document.createElement('div'))
  const root = createRoot(page)
  await act(async () =>
    root.render(
      <FactionThemeProvider>
        <Owner />
      </FactionThemeProvider>,
    ),
  )
  await act(async () => page.querySelector<HTMLElement>('[role=button]')?.click())
  const field = page.querySelector('input')!
  await vi.waitFor(() => expect(document.activeElement).toBe(field))
  await act(async () => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, ' Da Red Ladz ')
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  await act(async () => void document.dispatchEvent(new Event('visibilitychange')))
  expect([stored, field.value]).toEqual(['Da Red Ladz', 'Da Red Ladz'])

  await act(async () => field.blur())
  await act(async () => name(undefined))
  expect(document.activeElement).toBe(document.body)
  await act(async () => root.unmount())
})
