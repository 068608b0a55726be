/*
 * Pins down the round trip of a logged battle through the community feed: what the card contains,
 * how a reader's app rebuilds a record from card and log, and which words describe it. One battle
 * is turned into a payload, placed in a feed item and read back as a card. The three tests share
 * these objects and change them through spread copies, so their order does not matter.
 */
import { expect, test } from 'vitest'
import type { FeedItem } from '@/community/records'
import { readGamePayload } from '@/community/sharedGames'
import type { BattleRecord } from '../records'
import { gamePayloadFor, readSharedRecord, sharedWords } from './sharedGame'

/**
 * The empty names, `notes` and `roomCode` are deliberate inputs for the expectations below:
 * `notes` and `roomCode` must not reach the payload, and an empty `opponentName` makes other
 * readers see the faction instead.
 */
const battle: BattleRecord = {
  id: 'b1',
  date: '2026-05-03',
  createdAt: '',
  updatedAt: '',
  opponentName: '',
  rosterName: 'Waaagh',
  myFactionId: 'orks',
  opponentFactionId: 'necrons',
  result: 'win',
  myScore: 84,
  opponentScore: 61,
  primaryMission: 'Take and Hold',
  secondaryMission: '',
  pointsLimit: 2000,
  notes: 'secret',
  roomCode: 'ABCDEF',
  venueName: 'The Bunker',
}
const item: FeedItem = {
  id: 'i1',
  authorId: 'sam',
  authorName: 'Sam',
  authorHandle: 'sam_7',
  kind: 'game',
  visibility: 'friends',
  payload: gamePayloadFor(battle) as Record<string, unknown>,
  createdAt: '2026-05-03T20:00:00+00:00',
}
const card = readGamePayload(item.payload)

test('a battle shared in the community feed includes its scores and armies, but not the player’s notes or the room code', () => {
  expect(gamePayloadFor(battle)).toEqual({
    gameKey: 'b1',
    date: '2026-05-03',
    result: 'win',
    myScore: 84,
    opponentScore: 61,
    myFactionId: 'orks',
    rosterName: 'Waaagh',
    opponentName: '',
    opponentFactionId: 'necrons',
    pointsLimit: 2000,
    primaryMission: 'Take and Hold',
    venueName: 'The Bunker',
  })
  // With a `venueId` the name must be absent as a key, not merely undefined.
  expect(gamePayloadFor({ ...battle, venueId: 'v' })).not.toHaveProperty('venueName')
  const patrol: BattleRecord = { ...battle, gameType: 'combat-patrol' }
  expect(gamePayloadFor(patrol)).not.toHaveProperty('pointsLimit')
  // Doubles wins over the patrol game type here, so the points limit returns.
  expect(gamePayloadFor({ ...patrol, doubles: true })).toMatchObject({ pointsLimit: 2000, doubles: true })
})

test('invalid fields of a shared game’s full record are replaced by those of its summary, and long logs are cut', () => {
  expect(readSharedRecord([], card, item)).toMatchObject({ id: 'b1', myScore: 84, result: 'win' })
  const ledger = { id: 'x', side: 'me', delta: 1, reason: '', kind: 'command', round: 1 }
  // Nearly every field breaks a different rule. The string '9' is no score, so the card's 84
  // stays, while the valid 90 replaces 61 and turns the win into a loss.
  const full = readSharedRecord(
    {
      roundsPlayed: 11.7,
      myScore: '9',
      opponentScore: 90,
      myName: ' ',
      notes: 'x',
      secondaryEvents: [
        { side: 'me', name: 'A' },
        { side: 'me', name: 'B', roundDrawn: 1.5, roundScored: 8.2 },
      ],
      cpLog: [[], 'x', ...Array(5000).fill(ledger)],
      primaryByRound: { me: [3.4, 'x'] },
    },
    card,
    item,
  )
  // The first event has no `roundDrawn` and is dropped, yet the second keeps the id of its
  // original place, `s1`. Its 1.5 rounds to 2.
  expect(full).toMatchObject({
    roundsPlayed: 8,
    myScore: 84,
    result: 'loss',
    secondaryEvents: [{ id: 's1', side: 'me', name: 'B', roundDrawn: 2 }],
    primaryByRound: { me: [3, 0], opponent: [] },
  })
  // The two junk entries are filtered out before the cut, so 3000 of the 5000 valid rows remain.
  expect(full.cpLog).toHaveLength(3000)
  expect(full).not.toHaveProperty('notes')
})

test('a shared game is described from its reader’s side', () => {
  const words = (viewer: string | undefined, more: Partial<FeedItem> = {}, full: object = {}) =>
    sharedWords({ ...item, ...more }, readSharedRecord(full, card, item), viewer, (id) => id.toUpperCase())
  expect(words('sam')).toEqual({
    own: true,
    author: 'Sam',
    left: 'You',
    right: 'Opponent',
    headline: 'VICTORY',
    headlineSide: 'me',
    place: 'Played at The Bunker',
    byline: 'Shared with friends',
    leftArmy: 'Your army',
    rightArmy: 'Opponent’s army',
  })
  expect(words('kim')).toMatchObject({
    left: 'Sam',
    right: 'NECRONS',
    headline: 'SAM WON',
    byline: 'Shared by Sam',
    authorHandle: 'sam_7',
    leftArmy: 'Sam’s army',
    rightArmy: 'Opponent’s army',
  })
  // The name has 14 characters, so 11 are kept, the last being the space before the ellipsis.
  expect(words(undefined, { authorName: 'Maximilian Sam' }).headline).toBe('MAXIMILIAN … WON')
  // A concession decides the result even though the scores are still 84 to 61.
  expect(words('kim', {}, { conceded: 'me' })).toMatchObject({
    headline: 'NECRONS WON',
    concession: 'By concession: Sam conceded the battle.',
  })
  expect(words('kim', { venueId: 'v', clubName: 'Dojo' }).place).toBe('Dojo')
})
