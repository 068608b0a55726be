// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { singleTap } from '@/platform/doubleTap'
import { doubleTap } from '@/platform/testing/doubleTap'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { rosters } from '../../lists/rosters'
import { testBattle, testRoster } from '../../testing'
import { OpCard } from './OpCard'

vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

// Both buttons go through reach for a standing operative, and the reach passed in below wraps the
// edit in singleTap, as a real caller must for this to hold.
test.each(['Activate', 'Incapacitated'])('a double tap on "%s" counts as one press', async (name) => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  rosters.follow('anon', null)
  // The store loads asynchronously, so the roster and battle are added only once it is ready.
  await vi.waitFor(() => expect(rosters.view().loaded).toBe(true))
  const battle = testBattle(1)
  rosters.add(testRoster(battle.rosterId))
  rosters.setBattle(battle)
  const page = document.body.appendChild(document.createElement('div'))
  const edits = vi.spyOn(rosters, 'editBattle')
  // The card needs nothing but way from its datacard controller, hence the cast.
  const way = () => ({ onPress: () => {} })
  await act(async () =>
    createRoot(page).render(
      <FactionThemeProvider>
        <OpCard
          op={battle.ops[0]!}
          fighting
          active={false}
          mayActivate
          isOurTurn
          mayCounteract={false}
          reach={(_, change) => ({ onPress: singleTap(() => rosters.editBattle(change)) })}
          datacard={{ way } as never}
        />
      </FactionThemeProvider>,
    ),
  )
  // The text must match exactly, which works for "Activate" because no ofSeveral is passed.
  const button = [...page.querySelectorAll<HTMLElement>('[role=button], button, [role=switch]')].find(
    ({ textContent }) => textContent === name,
  )!
  await doubleTap(() => button)
  expect(edits).toHaveBeenCalledOnce()
  // The store is shared between the two cases, so the spy must not outlive this one.
  edits.mockRestore()
})
