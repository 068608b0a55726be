// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import { account } from '@/account/identity'
import type { ConfirmRequest } from '@/ui/confirm'
import { BattleEngineProvider } from '@/w40k/battle/BattleEngineProvider'
import { BattlesProvider, battles, useBattles } from '@/w40k/battle/BattlesProvider'
import type { BattleSession } from '@/w40k/battle/records'
import type { BattlesState } from '@/w40k/battle/store/battleStore'
import { battle } from '@/w40k/battle/testing'
import { EditionProvider } from '@/w40k/data/edition'
import { RostersProvider } from '@/w40k/lists/RostersProvider'
import { useBattleEnd } from './useBattleEnd'

/**
 * Vitest lifts `vi.mock` above the imports, so the objects that the factories refer to are created
 * in `vi.hoisted`, which runs just as early.
 */
const { router, asked } = vi.hoisted(() => ({
  router: { replace: vi.fn() },
  asked: [] as ConfirmRequest[],
}))
vi.mock('expo-router', () => ({ useRouter: () => router }))
// Dialogs are collected instead of shown. The test then presses their buttons through `answer`.
vi.mock('@/ui/confirm', () => ({ confirm: (request: ConfirmRequest) => void asked.push(request) }))
vi.mock('@/ui', () => ({ confirm: vi.fn() }))
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/keepAwake', () => ({ holdAwake: () => {}, releaseAwake: () => {} }))

account.setState({ cachedId: null })

let end: ReturnType<typeof useBattleEnd>
let start: BattlesState['startSession']
const Ending = ({ byPhase }: { byPhase: boolean }) => {
  end = useBattleEnd({ byPhase })
  return null
}
/**
 * The hook is mounted only while there is a session, so its first render already sees the battle.
 * `end` keeps the last callbacks after `Ending` unmounts.
 */
function Page({ byPhase }: { byPhase: boolean }) {
  start = useBattles((state) => state.startSession)
  return useBattles((state) => state.session !== null) && <Ending byPhase={byPhase} />
}

// The cases share both objects. The array is emptied in place because the mock pushes to this same
// one.
beforeEach(() => {
  asked.length = 0
  router.replace.mockClear()
})

const LAST_TURN = { round: 5, firstTurn: 'me', activeTurn: 'opponent' } as const

async function play(byPhase: boolean, fields: Partial<BattleSession>) {
  ;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <EditionProvider>
        <RostersProvider>
          <BattlesProvider>
            <BattleEngineProvider>
              <Page byPhase={byPhase} />
            </BattleEngineProvider>
          </BattlesProvider>
        </RostersProvider>
      </EditionProvider>,
    ),
  )
  // The tree has to be rendered before this, because `Page` sets `start` while it renders.
  await act(async () => start(battle({ ...LAST_TURN, ...fields })))
}

/**
 * Presses a button of the newest dialog. A press may open another dialog, which the next call then
 * answers. If no button has this text, nothing happens, and the expectations have to catch it.
 */
const answer = (text: string) =>
  act(async () =>
    asked
      .at(-1)
      ?.buttons?.find((button) => button.text === text)
      ?.onPress?.(),
  )

test.each([
  [
    'a battle led by phases isn’t complete if it ends in the middle of its last turn',
    true,
    'movement',
    'END BATTLE EARLY?',
    false,
  ],
  ['a battle led by phases is complete if it ends in its last phase', true, 'end', 'END BATTLE NOW?', true],
  ['a battle tracked by hand is complete if it ends in its last turn', false, 'command', undefined, true],
] as const)('%s', async (_, byPhase, phase, question, completed) => {
  await play(byPhase, { phase })
  end.askEnd()
  // Taken before the battle ends, so that both taps go through the same `isLeaving` ref.
  const { finish } = end
  await answer('End at the Current Scores')
  if (question) {
    expect(asked.at(-1)?.eyebrow).toBe(question)
    await answer('End Battle')
  }
  // A second tap, before the page has changed.
  await act(async () => finish())
  const [record] = battles.data.getState().battles
  expect(record?.completed).toBe(completed)
  // Comparing the whole list of calls also proves that the second `finish` returned early: another
  // navigation would add a second entry.
  expect(router.replace.mock.calls).toEqual([[{ pathname: '/battle/[id]', params: { id: record?.id } }]])
})
