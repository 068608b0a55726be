/*
 * Runs the automatic sharer against a mocked community service and an in-memory store. Each test
 * starts signed in, with sharing turned on and nothing shared yet; a case then changes one of
 * these conditions. The sharer's methods return before their work is done, so the tests wait for
 * `pendingAutoShare` before they check the calls.
 */
import type { Session } from '@supabase/supabase-js'
import { beforeEach, expect, test, vi } from 'vitest'
import { account } from '@/account/identity'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { BattleRecord } from '../records'
import { createAutoSharer, pendingAutoShare } from './autoShare'

/**
 * Hoisted because Vitest moves the `vi.mock` calls above the imports, and their factories need
 * this object.
 */
const service = vi.hoisted(() => ({
  shareEachGameOn: vi.fn(async (): Promise<boolean | undefined> => true),
  listMyShares: vi.fn(async (): Promise<{ data: Map<string, object> | null }> => ({ data: new Map() })),
  shareGame: vi.fn(async (_share: object) => ({ error: null })),
}))
vi.mock('@/community/service/feed', () => service)
vi.mock('@/community/service/profiles', () => service)

/**
 * The sharer starts only with a `cachedId` but sends only with a session. An expired login is
 * therefore a state of its own, in which just the session is null.
 */
const signIn = (id: string | undefined) =>
  account.setState({ cachedId: id ?? null, session: id ? ({ user: { id } } as Session) : null })
beforeEach(() => {
  vi.clearAllMocks()
  signIn('sam')
})

const battle = (id: string) => ({ id, eventId: 'e', myScore: 84 }) as BattleRecord
const sharer = (...log: BattleRecord[]) => createAutoSharer(createMemoryStore(), () => log)

test('a finished game is shared with friends in the background, and pendingAutoShare waits for that', async () => {
  sharer().shareFinished(battle('g'))
  expect(service.shareGame).not.toHaveBeenCalled()
  await pendingAutoShare('g')
  const card = { gameKey: 'g', visibility: 'friends', eventId: 'e', payload: { gameKey: 'g', myScore: 84 } }
  expect(service.shareGame).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({
      ...card,
      payload: expect.objectContaining(card.payload),
    }),
  )
})

// These cases settle the matter at the first attempt. The later `shareAgain` meets the default
// answers, which would allow sharing, so a battle wrongly kept for a retry would show up as a
// call.
test.each([
  ['while the player is signed out', () => signIn(undefined)],
  ['when the player has not asked for it', () => service.shareEachGameOn.mockResolvedValueOnce(false)],
  ['twice', () => service.listMyShares.mockResolvedValueOnce({ data: new Map([['g', {}]]) })],
])('no game is shared %s', async (_, given) => {
  given()
  const { shareFinished, shareAgain } = sharer(battle('g'))
  shareFinished(battle('g'))
  await pendingAutoShare('g')
  signIn('sam')
  await shareAgain()
  expect(service.shareGame).not.toHaveBeenCalled()
})

// Here the first attempt returns false, so the battle must be kept.
test.each([
  [
    'while the shared games can’t be looked up',
    () => service.listMyShares.mockResolvedValueOnce({ data: null }),
  ],
  ['without a network', () => service.shareEachGameOn.mockResolvedValueOnce(undefined)],
  ['after the login has expired', () => account.setState({ session: null })],
])('a game that ends %s is shared later, once', async (_, given) => {
  given()
  const { shareFinished, shareAgain } = sharer(battle('g'))
  shareFinished(battle('g'))
  await pendingAutoShare('g')
  expect(service.shareGame).not.toHaveBeenCalled()
  signIn('sam')
  await shareAgain()
  // The mocked feed still lists no shares, so a battle left in the store would be shared a second
  // time here.
  await shareAgain()
  expect(service.shareGame).toHaveBeenCalledTimes(1)
})

test('a game’s corrected scores are updated in the feed for the same audience, but only if the game was shared before', async () => {
  const card = { id: 'c', visibility: 'club', clubId: 'k' }
  service.listMyShares.mockResolvedValueOnce({ data: new Map([['h', card]]) })
  const { updateShared } = sharer()
  updateShared(battle('h'))
  await pendingAutoShare('h')
  expect(service.shareGame).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ gameKey: 'h', visibility: 'club', clubId: 'k' }),
  )
  // The lookup is back to its empty default, so there is no card to update and the count stays at
  // 1, from `h`.
  updateShared(battle('i'))
  await pendingAutoShare('i')
  expect(service.shareGame).toHaveBeenCalledTimes(1)
})
