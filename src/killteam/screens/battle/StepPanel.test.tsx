// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { activate, changeOperativeForm, endActivation } from '../../battle/firefight'
import { setInitiative } from '../../battle/initiative'
import { startFirefight } from '../../battle/steps'
import { ktOperative, ktTeam } from '../../data/teams'
import type { KTBattle } from '../../lists/records'
import { testBattle } from '../../testing'
import { StepPanel } from './StepPanel'

// The panel's imports reach these native and navigation modules, so they are replaced by bare
// stubs; `Icon` becomes a component that draws nothing and adds no text to the page.
vi.mock('expo-router', () => ({ useRouter: () => ({}) }))
vi.mock('expo-router/react-navigation', () => ({}))
vi.mock('react-native-safe-area-context', () => ({}))
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))

/**
 * Mounts one React root and returns its page with `draw`. A second `draw` updates the same tree
 * instead of mounting a new one, so a test can see whether the memoised panel reacts to a changed
 * battle.
 */
function panel() {
  // React warns about updates inside `act` unless this global is set.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.body.appendChild(document.createElement('div'))
  const root = createRoot(page)
  const way = { onPress: () => {} }
  // The promise has to be awaited: only then has React finished rendering, so that the page can be
  // read.
  const draw = (battle: KTBattle) =>
    act(async () =>
      root.render(
        <FactionThemeProvider>
          <StepPanel
            battle={battle}
            reach={() => way}
            wayToEnd={way}
            datacard={{ way: () => way } as never}
          />
        </FactionThemeProvider>,
      ),
    )
  return { page, draw }
}

/** A battle with three operatives of the same datacard, the first of which is activating. */
function activating(teamId: string, opId: string): KTBattle {
  // `opId` names the datacard and is overwritten for all three, while each `uid` stays distinct,
  // so `op0` still picks out one operative.
  const { ops, ...rest } = testBattle(3, { teamId })
  const battle = { ...rest, ops: ops.map((op) => ({ ...op, opId })) }
  return activate(startFirefight(setInitiative(battle, 'us')), 'op0')
}

test('an operative that changes form during its activation has the rules of the new datacard at once', async () => {
  const { page, draw } = panel()
  const active = activating('chaos-cult', 'chaos-devotee')
  await draw(active)
  expect(page.textContent).toContain('Group Activation')
  // Drawn into the same root, so the new text can only appear if `shownOf` tells the two battles
  // apart.
  await draw(changeOperativeForm(active, 'op0', ktOperative(ktTeam('chaos-cult'), 'chaos-mutant')!))
  expect(page.textContent).toContain('Accursed Mutant')
})

test('in the enemy’s turn, only rules that are due now are expanded, and a tap on the name of another rule expands it', async () => {
  const { page, draw } = panel()
  // `querySelectorAll` returns matches in document order, so the lists compared below also check
  // the order in which the rules appear.
  const folds = (open: boolean) => [...page.querySelectorAll<HTMLElement>(`[aria-expanded=${open}]`)]
  const open = () => folds(true).map(({ textContent }) => textContent)
  await draw(endActivation(activating('chaos-cult', 'chaos-devotee')))
  expect(open()).toEqual(['Group Activation'])
  const rule = 'One of the Dark Commune is shot at'
  expect(page.textContent).not.toContain(rule)
  await act(async () => folds(false)[0]!.click())
  expect(open()).toEqual(['Group Activation', 'Faithful Follower'])
  expect(page.textContent).toContain(rule)
  // Once all our operatives have activated, the rules about counteracting are due.
  const spent = { ...activating('angels-of-death', 'space-marine-captain'), activeUid: undefined }
  // With nobody active and every operative expended, the panel takes the branch of
  // `TheirActivation` in which none of ours is ready.
  await draw({ ...spent, turn: 'them', ops: spent.ops.map((op) => ({ ...op, expended: true })) })
  expect(open()).toEqual(['Astartes', 'Wrath Of Vengeance'])
})
