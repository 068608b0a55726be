/*
 * Checks when the other phone's result counts as a contradiction and what the record takes over
 * once the player accepts it. Cases overlay their changes on one battle and one claim that agree
 * with each other, so the outcome follows from the overlay. pendingClaimFor turns battle and row
 * into a claim, and acceptClaimPatch turns that claim into changes to the record.
 */
import { expect, test } from 'vitest'
import type { BattleRecord } from '../records'
import { acceptClaimPatch, canBeDisputed, pendingClaimFor } from './claims'

const battle = {
  id: 'b',
  date: '2026-12-01',
  roomCode: 'ABCDEF',
  myFactionId: 'orks',
  opponentFactionId: 'aeldari',
  myScore: 60,
  opponentScore: 50,
  result: 'win',
} as BattleRecord

/**
 * Side a is the opponent, so score_b 60 is this phone's myScore, score_a 50 its opponentScore, and
 * result 'b' reads as its win. Unchanged, this agrees with the battle and gives no claim.
 */
const theirs = { faction_a: 'aeldari', faction_b: 'orks', score_a: 50, score_b: 60, result: 'b' }
/**
 * The factions, not the column, tell whose result it is, so the claim is found in claim_b too.
 */
const row = (claim: object) => ({ game_key: 'k', claim_a: null, claim_b: claim, status: '' })

test.each<[string, Partial<BattleRecord>, object, boolean]>([
  ['the same scores and result', {}, {}, false],
  ['the same scores without a result', {}, { result: 'x' }, false],
  ['the same scores with another result', {}, { result: 'a' }, true],
  ['another score', {}, { score_a: 55 }, true],
  ['a score that isn’t a number', {}, { score_a: '55' }, false],
  ['a mirror match', { opponentFactionId: 'orks' }, { faction_a: 'orks', score_a: 55 }, false],
  ['a dispute that the player dismissed', { disputeDismissedAt: 'x' }, { score_a: 55 }, false],
  ['a result that the organizer has decided', { organizerRuled: true }, { score_a: 55 }, false],
  ['King of the Colosseum', { gameType: 'kotc' }, { score_a: 55 }, false],
])(
  'the player is asked about the other phone’s result only if it contradicts their own: %s, %s',
  (_, mine, claim, asked) => {
    expect(pendingClaimFor({ ...battle, ...mine }, row({ ...theirs, ...claim })) !== undefined).toBe(asked)
  },
)

// With the clock at 21 December, 1 December is 20 days back and 20 November is 31. 'soon' parses
// to NaN, and a comparison with NaN is false, so an unreadable date closes the dispute.
test.each([
  ['2026-12-01', true],
  ['2026-11-20', false],
  ['soon', false],
])(
  'if linked phones disagree about a result, the player is asked only in the first 30 days after the game: %s, %s',
  (startedOn, asked) => {
    expect(canBeDisputed({ ...battle, startedOn }, Date.parse('2026-12-21'))).toBe(asked)
  },
)

test('accepting the other phone’s result also copies its points by round and card, if they can be read', () => {
  const card = { name: 'Assassination', round: 2, points: 4 }
  const claim = {
    ...theirs,
    score_a: 70,
    result: 'a',
    primary_rounds_a: [10],
    primary_rounds_b: [5],
    secondaries_a: [card],
    secondaries_b: [],
  }
  const accept = (told: object, mine: Partial<BattleRecord> = {}) =>
    acceptClaimPatch(pendingClaimFor({ ...battle, ...mine }, row({ ...claim, ...told }))!, 'opponent')
  expect(accept({})).toMatchObject({
    myScore: 60,
    opponentScore: 70,
    result: 'loss',
    primaryByRound: { me: [5], opponent: [10] },
    secondaryEvents: [{ side: 'opponent', roundScored: 2, points: 4 }],
  })
  // The claim brings its own result, so its missing conceded wins over the 'opponent' passed in.
  expect(accept({}).conceded).toBeUndefined()
  // One card without a name makes the whole breakdown unreadable; scores and result are still
  // taken over.
  expect(accept({ secondaries_a: [{ round: 2, points: 4 }] })).not.toHaveProperty('secondaryEvents')
  // Null card lists count as empty here only because the battle has no secondary events of its own
  // that could be lost.
  const withoutCards = accept({ secondaries_a: null, secondaries_b: null })
  expect(withoutCards).toMatchObject({ primaryByRound: { opponent: [10] }, secondaryEvents: [] })
  // Points without a card can't appear in the other phone's card lists, so the breakdown is left
  // out rather than replacing them.
  const bare = { id: 'free', side: 'me', name: 'Secondary Points', roundDrawn: 1, roundScored: 1 } as const
  expect(accept({}, { secondaryEvents: [bare] })).not.toHaveProperty('secondaryEvents')
  // A player who conceded has lost, even if the other phone doesn't say so.
  expect(accept({ result: null })).toMatchObject({ result: 'win', conceded: 'opponent' })
})

test('accepting the other phone’s result replaces the scores of cards, but keeps held and discarded cards, and when each card was drawn', () => {
  const drawn = { side: 'me', roundDrawn: 1 } as const
  const secondaryEvents = [
    { ...drawn, id: 'out', name: 'Plunder', discarded: true, roundDiscarded: 1 },
    { ...drawn, id: 'late', name: 'Beacon', roundScored: 3, points: 3 },
    { ...drawn, id: 'gone', name: 'Cleanse', roundScored: 2, points: 5 },
    { ...drawn, id: 'held', name: 'Centre Ground' },
    { ...drawn, id: 'forgotten', name: 'Engage on All Fronts' },
  ]
  // Beacon matches by name and round 3, so 3 points become 5. Engage on All Fronts was never
  // scored here, and round 2 is not before its draw in round 1, so it takes round and points.
  // Cleanse was scored here but isn't listed, so it goes.
  const secondaries_b = [
    { name: 'Beacon', round: 3, points: 5 },
    { name: 'Engage on All Fronts', round: 2, points: 3 },
  ]
  // The score of 8 against the recorded 60 makes the results differ; without a difference there
  // would be no claim to read.
  const claim = { ...theirs, score_b: 8, primary_rounds_a: [], primary_rounds_b: [], secondaries_a: [] }
  const told = pendingClaimFor({ ...battle, secondaryEvents }, row({ ...claim, secondaries_b }))
  expect(told?.breakdown?.secondaryEvents).toEqual([
    secondaryEvents[0],
    { ...secondaryEvents[1], points: 5 },
    secondaryEvents[3],
    { ...secondaryEvents[4], roundScored: 2, points: 3 },
  ])
})
