/*
 * Checks how a player's page finds what the reader shares with that player: games, clubs and home
 * bases. The game cases start from one logged battle and a card that mirrors it, then change one
 * thing at a time, so each 0 points to one condition.
 */
import { expect, test } from 'vitest'
import type { FeedItem } from '@/community/records'
import { clubsInCommon, gamesAgainstMe, homesInCommon, type LoggedGame } from './player'

const mine = {
  myFactionId: 'necrons',
  opponentFactionId: 'orks',
  myScore: 70,
  opponentScore: 55,
  date: '2026-05-03',
} as LoggedGame
const seen = { myFactionId: 'orks', opponentFactionId: 'necrons', myScore: 55, opponentScore: 70 }
/**
 * `payload` is spread last, so it overrides the mirrored values. Unchanged, the card is dated one
 * day after the logged game, which is still a match.
 */
const card = (payload: object, kind = 'game') =>
  ({ id: 'card', kind, payload: { ...seen, date: '2026-05-04', ...payload } }) as unknown as FeedItem

test.each([
  ['a day apart', card({}), 1],
  ['two days apart', card({ date: '2026-05-05' }), 0],
  ['in another year', card({ date: '2025-05-03' }), 0],
  ['without a date', card({ date: '4 May' }), 0],
  ['of a doubles game', card({ doubles: true }), 0],
  ['with another score', card({ myScore: 54 }), 0],
  ['seen from the same side', card({ ...mine, date: '2026-05-03' }), 0],
  ['that isn’t about a game', card({}, 'roster_shared'), 0],
])(
  'a player’s card is matched with the reader’s own game only if both can be the same battle: a card %s',
  (_, item, count) => {
    expect(gamesAgainstMe([item], [mine]).size).toBe(count)
  },
)

test('a club that the reader is still waiting to join doesn’t count as a club in common', () => {
  const clubs = ['a', 'b'].map((id) => ({ id, handle: id, name: id, role: 'member' as const }))
  const joined = (id: string, status: 'active' | 'pending') =>
    ({ club: { id }, role: 'member', status }) as Parameters<typeof clubsInCommon>[1][number]
  expect(clubsInCommon(clubs, [joined('a', 'active'), joined('b', 'pending')])).toEqual(new Set(['a']))
  // The shared id x matches only as a club, and the empty homes on both sides don't match each
  // other.
  expect(homesInCommon([{ venueId: 'x' }, { clubId: 'x' }, {}], [{ clubId: 'x' }, {}])).toEqual(
    new Set(['club:x']),
  )
})
