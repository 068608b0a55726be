// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { account } from '@/account/identity'
import { FactionThemeProvider } from '@/theme/ThemeProvider'
import { getSetupDraft, setSetupDraft } from '@/w40k/battle/store/setupDraft'
import type { CrusadeList } from '@/w40k/lists/crusade/records'
import { RostersProvider, type RostersState, useRosters } from '@/w40k/lists/RostersProvider'
import { crusadeForce, entry, list } from '@/w40k/lists/testing'
import { MusterSheet } from './MusterSheet'

vi.mock('expo-router', () => ({ useRouter: () => ({ push: () => {} }) }))
vi.mock('@/backend/client', () => ({ backend: {} }))
// Presses the last button of the dialog at once, so each muster in this test goes straight on to
// Start Battle.
vi.mock('@/ui/confirm', () => ({
  confirm: ({ buttons }: { buttons: { onPress?: () => void }[] }) => buttons.at(-1)?.onPress?.(),
}))
// Renders the content in place, so that the test finds the sheet's buttons inside its own page
// element.
vi.mock('@/ui/Dialog', () => ({ Dialog: ({ children }: { children: React.ReactNode }) => children }))
vi.mock('@/ui/Icon', () => ({ Icon: () => null }))
/**
 * Hoisted because vi.mock calls run before the rest of the module, and the factory below uses this
 * array. The test adds a battle to it later.
 */
const waiting = vi.hoisted((): object[] => [])
vi.mock('@/w40k/battle/BattlesProvider', () => ({
  useBattles: (select: (state: object) => unknown) => select({ battles: [], session: null, waiting }),
}))

account.setState({ cachedId: null })

const warboss = entry('boss', { unitId: 'warboss', name: 'Warboss' })
/**
 * Belongs to the force and is the army it mustered last, so at first nothing keeps it from being
 * replaced.
 */
const army = list([warboss], { id: 'army', name: 'Army', crusadeArmyOf: 'force', locked: true })
const force = list([warboss], {
  id: 'force',
  crusade: crusadeForce({ armyRosterId: 'army', mustered: ['boss'] }),
}) as CrusadeList

let lists: RostersState
function Lists() {
  // Hands the current state out of React on each render, so the test can read and change the
  // rosters.
  lists = useRosters()
  return null
}

test('a newly mustered army replaces the last one, even in the battle being set up, unless an event or a battle still needs the old one', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.body.appendChild(document.createElement('div'))
  const root = createRoot(page)
  await act(async () =>
    root.render(
      <FactionThemeProvider>
        <RostersProvider>
          <Lists />
          <MusterSheet force={force} onClose={() => {}} />
        </RostersProvider>
      </FactionThemeProvider>,
    ),
  )
  await act(async () => {
    lists.importRoster(force)
    lists.importRoster(army)
  })
  // Presses Muster and returns the names of the rosters once the updates have settled. The sheet
  // gets the same force object throughout, so 'army' counts as the last army every time.
  const muster = async () => {
    const buttons = [...page.querySelectorAll<HTMLElement>('[role=button]')]
    await act(async () => buttons.find(({ textContent }) => textContent === 'Muster')?.click())
    return lists.rosters.map(({ name }) => name)
  }
  const setUp = (forceId: string) =>
    setSetupDraft({ opponentName: 'Ana', crusadeGame: { forceId, agendas: [], blessings: [], points: 0 } })
  setUp('force')
  // Still two rosters: the new army took over the id 'army', and its name replaced "Army".
  expect(await muster()).toEqual(['L · Incursion', 'L'])
  expect(getSetupDraft()).toMatchObject({ opponentName: 'Ana', army: { id: 'army' }, pointsLimit: 1000 })
  setUp('another')
  await muster()
  // This draft is for another force and has no link, so Start Battle clears it.
  expect(getSetupDraft()).toBeNull()
  setSetupDraft({ linkedCode: 'ABCDEF' })
  await muster()
  // A linked draft survives although it names no force, and it receives the army.
  expect(getSetupDraft()).toMatchObject({ linkedCode: 'ABCDEF', army: { id: 'army' } })
  const submittedTo = [{ eventId: 'e', event: 'Open' }]
  await act(async () => lists.updateCrusade('army', () => ({ ...army, submittedTo })))
  // An army handed in to an event must stay, so the new one joins the list under its own id.
  expect(await muster()).toEqual(['L · Incursion', 'Army', 'L'])
  waiting.push({ session: { rosterId: 'army' } })
  // Takes the submission back, which leaves the waiting battle as the only reason to keep the old
  // army.
  await act(async () => lists.updateCrusade('army', () => army))
  expect(await muster()).toEqual(['L · Incursion', 'L · Incursion', 'Army', 'L'])
  await act(async () => root.unmount())
})
