// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { fightersById } from '../../battle/crew'
import { gangs } from '../../lists/gangs'
import { readBattle } from '../../lists/savedGangs'
import { testBattle, testFighter, testGang } from '../../testing'
import { AfterSheet } from './AfterSheet'

vi.mock('@/ui/CrusadeSheet', () => ({ CrusadeSheet: ({ children }: { children: unknown }) => children }))
vi.mock('@/ui/confirm', () => ({ confirm: () => {} }))
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

test('the results entered after a battle are stored with it, even before they are complete', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  gangs.follow('anon', null)
  await vi.waitFor(() => expect(gangs.view().loaded).toBe(true))
  const gang = testGang('Roses', { fighters: [testFighter('Ada')] })
  const { crew, ...battle } = testBattle(gang)
  gangs.add(gang)
  gangs.setBattle({ ...battle, crew: crew.map((entry) => ({ ...entry, status: 'ooa' })) })
  const page = document.createElement('div')
  await act(async () =>
    createRoot(page).render(
      <FactionThemeProvider>
        <AfterSheet
          visible
          battle={gangs.view().battle!}
          fighters={fightersById(gang.fighters)}
          onClose={() => {}}
        />
      </FactionThemeProvider>,
    ),
  )
  for (const label of ['Credits up', 'Ada: XP up', 'Ada: XP up', 'Ada: Tens: 3'])
    await act(async () => page.querySelector<HTMLElement>(`[aria-label="${label}"]`)!.click())
  const restarted = readBattle(JSON.parse(JSON.stringify(gangs.view().battle)))
  expect(restarted?.after).toEqual({ credits: 5, reputation: 0, xp: { Ada: 2 }, dice: { Ada: { tens: 3 } } })
})
