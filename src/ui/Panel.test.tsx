// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { Text } from 'react-native'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { Panel } from './Panel'

vi.mock('./Icon', () => ({ Icon: () => null }))

test('a tap on a collapsed panel’s summary opens it, and the header stays its only button', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () =>
    root.render(
      <FactionThemeProvider>
        <Panel collapsible defaultCollapsed title="Advantage" collapsedSummary={<Text>None</Text>}>
          <Text>All of them</Text>
        </Panel>
      </FactionThemeProvider>,
    ),
  )
  const shown = () => document.body.textContent
  expect(shown()).toBe('AdvantageNone')
  expect(document.querySelectorAll('button, [role=button], [tabindex="0"]')).toHaveLength(1)
  const short = [...document.querySelectorAll('*')].findLast((element) => element.textContent === 'None')
  await act(async () => (short as HTMLElement).click())
  expect(shown()).toBe('AdvantageAll of them')
  await act(async () => root.unmount())
})
