// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { table } from '@/w40k/battle/engine/testing'
import { pushCp } from '@/w40k/battle/rules/ledger'
import { ledgerSummary } from '@/w40k/battle/testing'
import { CORE_STRATAGEMS } from '@/w40k/data/coreStratagems'
import { StratagemSpend } from './StratagemSpend'

vi.mock('@/ui/Icon', () => ({ Icon: () => null }))
// The factory is hoisted above `game`, but the selector reads `game` only while a component
// renders, when it has been set. State and queries come from the real test table.
vi.mock('@/w40k/battle/BattleEngineProvider', () => ({
  useBattleEngine: (select: (engine: object) => unknown) =>
    select({
      session: game.session,
      stratagemState: game.query('stratagemState'),
      spendStratagem: (...use: [string, number, boolean]) => game.play('spendStratagem', ...use),
    }),
}))

/**
 * The ledger starts with one point for the player, which matches the `cp: 1` on the table below.
 */
const cpLog = pushCp([], { side: 'me', delta: 1, reason: 'Command phase', kind: 'turn', round: 1 })
const game = table({ activeTurn: 'opponent', phase: 'fight', cpLog, me: { primary: 0, secondary: 0, cp: 1 } })

test('a Stratagem on the player’s own unit is paid for by that player, even in the opponent’s turn', async () => {
  // React wants this flag before `act` is used outside a test library that sets it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.body)
  const strat = CORE_STRATAGEMS.find(({ name }) => name === 'Command Re-roll')!
  await act(async () =>
    root.render(
      <FactionThemeProvider>
        <StratagemSpend strat={strat} unitName="Boyz" />
      </FactionThemeProvider>,
    ),
  )
  await act(async () => document.querySelector('button')!.click())
  // The second entry must belong to `me` although the active turn is the opponent's. A charge by
  // turn would name the other side.
  expect(ledgerSummary(game.session.cpLog)).toBe('me +1, me -1')
  await act(async () => root.unmount())
})
