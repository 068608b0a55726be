// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { ModelCount } from './ModelCount'

test('no model can be removed if none is left, or brought back if none is lost', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.body)
  const show = async (content: ReactNode) => {
    await act(async () => root.render(<FactionThemeProvider>{content}</FactionThemeProvider>))
    return [...document.querySelectorAll('button')].map(
      (step) => `${step.getAttribute('aria-label')}${step.disabled ? ' (off)' : ''}`,
    )
  }
  const steps = { total: 3, onLose: () => {}, onRestore: () => {} }
  expect(await show(<ModelCount {...steps} left={0} />)).toEqual([
    'One model destroyed (off)',
    'Bring back one model',
  ])
  expect(await show(<ModelCount {...steps} left={3} name="Boy" />)).toEqual([
    'One Boy destroyed',
    'Bring back one Boy (off)',
  ])
  expect(await show(<ModelCount left={2} total={3} />)).toEqual([])
  await act(async () => root.unmount())
})
