// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { StratUseButton } from './StratUseButton'

// Buttons are found by the start of their text, so the icon is replaced by one that renders
// nothing and can't add to it.
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
/**
 * Does nothing until `show` replaces it with the unmounting of its own root, so the hook below
 * looks it up anew after each test.
 */
let close = async () => {}
afterEach(() => close())

const spent = vi.fn()
async function show(props: Omit<Parameters<typeof StratUseButton>[0], 'onUse'>) {
  const root = createRoot(document.body)
  close = () => act(async () => root.unmount())
  await act(async () =>
    root.render(
      <FactionThemeProvider>
        <StratUseButton {...props} onUse={spent} />
      </FactionThemeProvider>,
    ),
  )
  // The `!` only quiets the type checker: if no button starts with the text, the test fails when
  // it reads a property of undefined.
  const button = (text: string) =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.startsWith(text))!
  return { button, press: (text: string) => act(async () => button(text).click()) }
}

test('a stratagem that costs too much can be used once its cost has been lowered', async () => {
  const { button, press } = await show({
    state: { usable: false, block: 'cp', label: 'NEED 2 CP' },
    available: 0,
    cost: 2,
  })
  expect(button('NEED 2 CP').disabled).toBe(true)
  // The first tap reveals the chips, the other two lower the cost from 2 to 0, which 0 available
  // points can pay.
  for (const sign of ['±', '−', '−']) await press(sign)
  expect(button('−').disabled).toBe(true)
  await press('SPEND 0 CP')
  expect(spent).toHaveBeenLastCalledWith(0)
})

test('a cost that was raised above the side’s command points can’t be paid', async () => {
  const { button, press } = await show({
    state: { usable: true, label: 'SPEND 1 CP' },
    available: 3,
    cost: 1,
    payer: 'Ben',
  })
  // 1 + 2 = 3 still equals the 3 available points. The next tap makes it 4, too much to pay, and
  // also reaches the largest raise.
  for (const sign of ['±', '+', '+']) await press(sign)
  expect(button('SPEND 3 CP').textContent).toContain('Ben: 3 available· +2 CP')
  await press('+')
  expect([button('NEED 4 CP').disabled, button('+').disabled]).toEqual([true, true])
})
