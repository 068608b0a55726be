import { beforeEach, expect, test, vi } from 'vitest'
import type { BattleRecord } from '../records'
import { autoShareFinishedGame, pendingAutoShare, updateSharedGame } from './autoShare'

const service = vi.hoisted(() => ({
  communitySettingsAvailable: vi.fn(async () => true),
  shareEachGameOn: vi.fn(async () => true),
  listMyShares: vi.fn(async (): Promise<{ data: Map<string, object> | null }> => ({ data: new Map() })),
  shareGame: vi.fn(async (_share: object) => ({})),
}))
vi.mock('@/community/service/feed', () => service)
vi.mock('@/community/service/lookups', () => service)
vi.mock('@/community/service/profiles', () => service)

beforeEach(() => vi.clearAllMocks())

const battle = (id: string) => ({ id, eventId: 'e', myScore: 84 }) as BattleRecord

test('a finished game goes to friends, and its summary waits for that', async () => {
  autoShareFinishedGame(battle('g'), 'sam')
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

test.each([
  ['signed out', () => {}, undefined],
  ['when the player has not asked for it', () => service.shareEachGameOn.mockResolvedValueOnce(false), 'sam'],
  ['twice', () => service.listMyShares.mockResolvedValueOnce({ data: new Map([['g', {}]]) }), 'sam'],
  [
    'while what is shared is not known',
    () => service.listMyShares.mockResolvedValueOnce({ data: null }),
    'sam',
  ],
  ['without a network', () => service.shareEachGameOn.mockRejectedValueOnce(new Error()), 'sam'],
])('no game is shared %s', async (_, given, userId) => {
  given()
  autoShareFinishedGame(battle('g'), userId)
  await pendingAutoShare('g')
  expect(service.shareGame).not.toHaveBeenCalled()
})

test('a card follows the scores, for whomever it is; without one, none is made', async () => {
  const card = { id: 'c', visibility: 'club', clubId: 'k' }
  service.listMyShares.mockResolvedValueOnce({ data: new Map([['h', card]]) })
  updateSharedGame(battle('h'), 'sam')
  await pendingAutoShare('h')
  expect(service.shareGame).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ gameKey: 'h', visibility: 'club', clubId: 'k' }),
  )
  updateSharedGame(battle('i'), 'sam')
  await pendingAutoShare('i')
  expect(service.shareGame).toHaveBeenCalledTimes(1)
})
