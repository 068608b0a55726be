/*
 * Checks how scores and secondary cards change a battle, first the points and their caps, then the
 * ways in which cards move between hand, deck and discards. Most tests set up a `table` from a few
 * session fields, play operations on it and look at the session that results. Operations build on
 * the ones played before them in the same test, so their order matters. A refused operation leaves
 * the session as it was, which is why many checks expect unchanged hands or points.
 */
import { expect, test } from 'vitest'
import type { Side } from '@/battle/sides'
import type { BattleSession, ScoringTickCounts, SecondaryEvent } from '../records'
import { primaryTicksInRound, scoringWindowKey } from '../rules/cards/primaryWindows'
import { cardTurnKey, scoringTicksOfCard } from '../rules/cards/scoringWindows'
import { newSecondaryEvent, refillHand } from '../rules/cards/secondaryDeck'
import { FREE_SECONDARY, freePointsIn } from '../rules/cards/secondaryEvents'
import { maxPointsWithoutCard, roundSecondaries } from '../rules/cards/secondaryRounds'
import { pushCp } from '../rules/ledger'
import { recordFromSession } from '../store/battleRecord'
import { army, battle } from '../testing'
import { randomCard } from './cards'
import { IDLE_LINK } from './link'
import { table } from './testing'

const card = (name: string, fields: Partial<SecondaryEvent> = {}): SecondaryEvent => ({
  ...newSecondaryEvent('me', name, 1),
  ...fields,
})
const scored = (name: string, roundScored: number, points: number) => card(name, { roundScored, points })

/** Fields of a battle in which the player holds these cards, drawn this round. */
const holding = (names: string[], fields: Partial<BattleSession> = {}): Partial<BattleSession> => ({
  secondaries: names,
  secondaryEvents: names.map((name) => card(name, { roundDrawn: fields.round ?? 1 })),
  ...fields,
})

/**
 * A ledger with a single entry. Command points have to be given this way, because `ledgerPatch`
 * sums them from the ledger again and overwrites a total that was set only in `me.cp`.
 */
const withCp = (side: Side, delta: number) =>
  pushCp([], { side, delta, reason: 'Command phase', kind: 'turn', round: 1 })

// ---- Scores ----

test('clearing a capped score subtracts only the points that it had added, and returns the card to the hand', () => {
  // The three scored cards give 15 + 15 + 12 = 42 points. With a limit of 45, the 5 points for
  // Outflank add only 3, so clearing them must lead back to 42 and not to 40.
  const game = table({
    round: 4,
    secondaries: ['Outflank'],
    secondaryEvents: [
      scored('Cleanse', 1, 15),
      scored('Plunder', 2, 15),
      scored('Beacon', 3, 12),
      card('Outflank'),
    ],
  })
  game.play('scoreSecondary', 'Outflank', 5)
  expect([game.vp, game.hand]).toEqual([45, []])
  game.play('unscoreSecondary', 'Outflank')
  expect([game.vp, game.hand]).toEqual([42, ['Outflank']])
  game.play('scoreSecondary', 'Outflank', 3)
  // The three entries are the first score, its removal and the second score.
  expect([game.vp, game.session.cpLog.length]).toEqual([45, 3])
})

test('moving a score to another round is logged as its removal and one new score', () => {
  // The removal is logged with 0 points in round 2, which the score leaves, and the new score in
  // round 1, where it goes.
  const game = table(holding(['Cleanse'], { round: 2 }))
  game.play('scoreSecondary', 'Cleanse', 5)
  game.play('scoreSecondary', 'Cleanse', 2, 1)
  expect(game.vp).toBe(2)
  expect(game.session.cpLog.map(({ reason, vp, round }) => [reason, vp, round])).toEqual([
    ['Cleanse', 5, 2],
    ['Removed: Cleanse', 0, 2],
    ['Cleanse', 2, 1],
  ])
})

test('scoring a discarded card in an earlier round undoes its discard and the command point', () => {
  const game = table(holding(['Cleanse']))
  game.play('endTurn')
  game.play('endTurn')
  game.play('discardSecondary', 'Cleanse', true)
  // Read after the discard, so the difference checked below is the point which that discard had
  // earned.
  const before = game.session.me.cp
  // The second score replaces the first, so 2 points remain rather than 3. The command point must
  // be taken back once, not with each score.
  for (const points of [1, 2]) game.play('scoreSecondary', 'Cleanse', points, 1)
  expect([game.vp, before - game.session.me.cp, game.hand]).toEqual([2, 1, []])
  const rounds = [1, 2].map((round) => roundSecondaries(game.session, round).map(({ name }) => name))
  expect(rounds.map((names) => names.filter((name) => name === 'Cleanse'))).toEqual([['Cleanse'], []])
})

test('a card that was swapped away and drawn again is listed in the round for which it scored, even an earlier one', () => {
  // With just one other card in the deck, the next draw is sure to bring back Cleanse after it was
  // swapped away. The battle then has two events for the same card.
  const game = table(holding(['Cleanse'], { deck: ['Beacon'], round: 2 }))
  // A round has a turn for each side, so it takes two `endTurn` operations.
  const nextRound = () => ['endTurn', 'endTurn'].forEach((end) => void game.play(end as 'endTurn'))
  nextRound()
  game.play('swapSecondary', 'Cleanse', 'me', { replacement: 'none' })
  nextRound()
  expect(game.hand).toContain('Cleanse')
  game.play('scoreSecondary', 'Cleanse', 5, 2)
  // Round 2 lists the card twice: the earlier draw stays without points, and the 5 points belong
  // to the second row.
  expect([game.vp, roundSecondaries(game.session, 2).map(({ scored }) => scored)]).toEqual([
    5,
    [undefined, 5],
  ])
})

// The score is played in round 2, on top of the points in each case. In the first case 12 + 5 = 17
// is cut to 15, and for the fixed card 16 + 8 = 24 is cut to 20. Points without a card stay at 15
// + 9 = 24. Where a score is replaced, the old 5 points vanish and the new 3 remain.
test.each<[string, Partial<BattleSession>, string, number, number]>([
  [
    'all cards together give at most 15 in a round',
    { secondaryEvents: [scored('Cleanse', 2, 12)] },
    'Outflank',
    5,
    15,
  ],
  [
    'scoring a card again in the same round replaces its points',
    { secondaryEvents: [scored('Outflank', 2, 5)] },
    'Outflank',
    3,
    3,
  ],
  [
    'a drawn card has points in only one round',
    { secondaryEvents: [scored('Outflank', 1, 5)] },
    'Outflank',
    3,
    3,
  ],
  [
    'a fixed card gives at most 20 in a battle',
    { secondaryMode: 'fixed', secondaryEvents: [scored('Bring it Down', 1, 16)] },
    'Bring it Down',
    8,
    20,
  ],
  [
    'points without a card can exceed the limit of a fixed card',
    { secondaryMode: 'fixed', secondaryEvents: [scored('Secondary Points', 1, 15)] },
    'Secondary Points',
    9,
    24,
  ],
])('secondary points are capped: %s', (_, fields, name, points, total) => {
  expect(table({ round: 2, ...fields }).play('scoreSecondary', name, points).me.secondary).toBe(total)
})

test('a new primary score replaces the round’s old one and its ledger entry, within the caps', () => {
  // The 40 points are the four rounds of 10, so 8 more would make 48 and are cut at 45. The 2
  // points then replace the 8 in round 5.
  const game = table({
    round: 5,
    primaryMission: 'Immovable Object',
    me: { primary: 40, secondary: 0, cp: 0 },
    primaryByRound: { me: [10, 10, 10, 10], opponent: [] },
  })
  game.play('scorePrimary', 8)
  expect(game.session.me.primary).toBe(45)
  game.play('scorePrimary', 2)
  expect(game.session.primaryByRound.me).toEqual([10, 10, 10, 10, 2])
  // Matching an array also checks its length, so this fails if the entry for the 8 points is still
  // in the ledger.
  expect(game.session.cpLog).toMatchObject([{ reason: 'Immovable Object', kind: 'primary', vp: 2 }])
  // Even with round 4 cut to 15 points, the rounds would give 30 + 15 + 2 = 47, so the battle's
  // limit of 45 applies.
  game.play('scorePrimary', 20, 4)
  expect(game.session.me.primary).toBe(45)
})

test('points that an older app version sent without their rounds are kept', () => {
  // The 12 points are in the total but in no round. The 8 points replace the 5 of round 3, which
  // gives 12 + 8 = 20; a total summed from the rounds alone would lose the 12.
  const game = table({ round: 3, opponent: { primary: 12, secondary: 0, cp: 0 } })
  for (const vp of [5, 8]) game.play('scorePrimary', vp, 3, 'opponent')
  expect(game.session.opponent.primary).toBe(20)
})

test('after a switch to manual tracking, lines already scored in a round stay ticked until the round’s score is cleared', () => {
  const game = table({ round: 2, primaryMission: 'Immovable Object' })
  const at = { round: 2, side: 'me' } as const
  const ticked = () => primaryTicksInRound(game.session, 'me', 2)
  // Both windows use the key `0-0` for their own first line. In the ticks of the whole round, the
  // one from `turn` appears as `1-0`, so the two don't collide.
  game.play('scoreWindow', 5, { ...at, window: 'command' }, { '0-0': 1 })
  game.play('scoreWindow', 3, { ...at, window: 'turn' }, { '0-0': 1 })
  expect(ticked()).toEqual({ '0-0': 1, '1-0': 1 })
  // A score entered without ticks keeps the old ones, whereas the ticks passed with the next score
  // take their place. A score of 0 clears them.
  game.play('scorePrimary', 9, 2, 'me')
  expect(ticked()).toEqual({ '0-0': 1, '1-0': 1 })
  game.play('scorePrimary', 10, 2, 'me', { ticks: { '0-0': 0, '1-0': 2 } })
  expect(ticked()).toEqual({ '0-0': 0, '1-0': 2 })
  game.play('scorePrimary', 0, 2, 'me')
  expect(ticked()).toEqual({})
  // The automatic tracker's form for the end of the turn has no ticks left either.
  expect(game.session.ticks?.[scoringWindowKey({ ...at, window: 'turn' })]).toEqual({})
})

test('after a switch to manual tracking, lines already scored for a card stay ticked until its score is cleared', () => {
  const card = { round: 2, side: 'me', name: 'Assassination' } as const
  const game = table({ round: 2, secondaryMode: 'fixed', secondaries: [card.name] })
  const score = (vp: number, ticks: ScoringTickCounts, ended?: Side) =>
    game.play('scoreSecondary', card.name, vp, 2, 'me', { ticks, ended })
  const ticked = () => {
    const [row] = roundSecondaries(game.session, 2)
    // The row's fields come last, so the ticks are looked up for the card's current id and points.
    return row && scoringTicksOfCard(game.session, { ...card, ...row })
  }
  // This tick belongs to no turn's end. The ones scored next, for the end of the player's turn,
  // are added to it: 1 + 1 = 2 for `0-0`.
  score(3, { '0-0': 1 })
  score(7, { '0-0': 1, '0-1': 1 }, 'me')
  expect(ticked()).toEqual({ '0-0': 2, '0-1': 1 })
  // The end of the first turn is scored again, then the end of the second one.
  score(9, { '0-0': 2 }, 'me')
  // Scoring the player's turn again replaced its ticks, so `0-0` is now 1 + 2 + 1 = 4: the tick
  // without a turn, the player's turn and the opponent's turn. `0-1` had been ticked only in the
  // replaced score and falls to 0.
  score(12, { '0-0': 1 }, 'opponent')
  expect(ticked()).toEqual({ '0-0': 4, '0-1': 0 })
  game.play('unscoreSecondary', card.name, 2)
  // The new score comes without ticks, so old ones would show up here if clearing the score had
  // left them behind.
  game.play('scoreSecondary', card.name, 3, 2)
  expect(ticked()).toEqual({})
  // Here the session has ticks stored by turn and nothing else for the card, and they must still
  // be added up: 1 + 2 = 3.
  const ofTurns = { [cardTurnKey(card, 'me')]: { '0-0': 1 }, [cardTurnKey(card, 'opponent')]: { '0-0': 2 } }
  expect(
    scoringTicksOfCard({ ...game.session, ticks: ofTurns }, { ...card, id: card.name, scored: 9 }),
  ).toEqual({
    '0-0': 3,
  })
})

test('a drawn card’s ticks are cleared when its points move to another round', () => {
  const card = { round: 3, side: 'me', name: 'No Prisoners' } as const
  const game = table(holding([card.name], { round: 3 }))
  game.play('scoreSecondary', card.name, 2, 3, 'me', { ticks: { '0-0': 1 }, ended: 'me' })
  game.play('scoreSecondary', card.name, 2, 2)
  // The ticks of round 3 are set to 0, but their entry stays in the session.
  expect(game.session.ticks?.[cardTurnKey(card, 'me')]).toEqual({ '0-0': 0 })
})

test('a Fixed mission scores once in a round, even after its score in another round was cleared', () => {
  const game = table({ round: 2, secondaryMode: 'fixed', secondaries: ['Assassination'] })
  const play = (vp: number, round: number) => game.play('scoreSecondary', 'Assassination', vp, round)
  play(3, 1)
  play(6, 2)
  game.play('unscoreSecondary', 'Assassination', 1)
  // The 9 points replace the 6 of round 2. If clearing round 1 made the app lose track of that
  // score, the total would be 6 + 9 = 15.
  expect(play(9, 2).me.secondary).toBe(9)
})

test('only points for the end of the battle can exceed a round’s cap', () => {
  // Each check starts from a new table with 10 points. The 20 points are cut to 15 by the round's
  // cap, which gives 25, and count in full with `uncapRound`, which gives 30.
  const early = {
    round: 5,
    me: { primary: 10, secondary: 0, cp: 0 },
    primaryByRound: { me: [10], opponent: [] },
  }
  expect(table(early).play('scorePrimary', 20).me.primary).toBe(25)
  expect(table(early).play('scorePrimary', 20, 5, 'me', { uncapRound: true }).me.primary).toBe(30)
})

test('missions without cards in the app have the limits of their edition, but no limit per round', () => {
  // Scores of 20 in one round stay whole, but the third one would make 56 and stops at 50. For
  // secondary points, 18 + 25 = 43 stops at 40.
  const game = table({ edition: '10e' })
  const primary = [16, 20, 20].map((vp, at) => game.play('scorePrimary', vp, at + 1).me.primary)
  expect(primary).toEqual([16, 36, 50])
  const secondary = [18, 25].map(
    (vp, at) => game.play('scoreSecondary', FREE_SECONDARY, vp, at + 1).me.secondary,
  )
  expect(secondary).toEqual([18, 40])
  // The total is capped at 40: of the 25 points in round 2, the report shows 22 until round 1 is lowered.
  const logged = () => recordFromSession(game.session).secondaryEvents?.map(({ points }) => points)
  expect(logged()).toEqual([18, 22])
  // The most that a round can take is 40 less what the other rounds count: 40 - 22 = 18 in round
  // 1, 40 - 18 = 22 in round 2, and nothing in round 3.
  const entered = (round: number) => [
    freePointsIn(game.session, 'me', round),
    maxPointsWithoutCard(game.session, 'me', round),
  ]
  expect([1, 2, 3].map(entered)).toEqual([
    [18, 18],
    [22, 22],
    [0, 0],
  ])
  // The 25 points of round 2 are stored uncut, so they count in full once there is room: 8 + 25 =
  // 33, not 8 + 22 = 30.
  expect(game.play('scoreSecondary', FREE_SECONDARY, 8, 1).me.secondary).toBe(33)
  expect(logged()).toEqual([8, 25])
})

// ---- Cards ----

const DECK = ['Defend Stronghold', 'Beacon', 'Outflank']

// Cards are dealt from the front until the hand has two. In round 1 the barred card at the front
// is passed over and stays in the deck, while in round 2 it is dealt like any other.
test.each([
  [1, ['Beacon', 'Outflank'], ['Defend Stronghold']],
  [2, ['Defend Stronghold', 'Beacon'], ['Outflank']],
])('a card barred from the first round is dealt only in a later one: round %i', (round, hand, deck) => {
  expect(refillHand('tactical', DECK, [], round)).toMatchObject({ secondaries: hand, deck })
})

test('cards barred from the first round can’t be dealt, picked, entered or drawn at random in it', () => {
  // The barred card is the only one in the deck, so no other card can be dealt instead of it.
  const held = holding(['Plunder'], { deck: ['Defend Stronghold'], cpLog: withCp('me', 1) })
  // New Orders itself is not refused: Plunder leaves and the point is spent, but no card comes.
  // The pick and the entered draw below change nothing.
  expect(table(held).play('newOrders', 'Plunder')).toMatchObject({ secondaries: [], me: { cp: 0 } })
  const pick = { replacement: 'pick', card: 'Defend Stronghold' } as const
  expect(table(held).play('swapSecondary', 'Plunder', 'me', pick).secondaries).toEqual(['Plunder'])
  expect(table(held).play('recordDraw', 'Defend Stronghold').secondaries).toEqual(['Plunder'])
  const byHand = battle({ ...held, secondaryMode: 'tactical', manualDraws: true })
  const drawnIn = (round: number) => randomCard({ session: { ...byHand, round }, link: IDLE_LINK })
  expect([1, 2].map(drawnIn)).toEqual([null, 'Defend Stronghold'])
  const later = holding(['Plunder'], { round: 2, deck: ['Defend Stronghold'] })
  expect(table(later).play('recordDraw', 'Defend Stronghold').secondaries).toHaveLength(2)
})

test('New Orders can be used once, and undone while the new card hasn’t been scored', () => {
  // The ledger gives the player exactly the one command point that New Orders costs.
  const game = table(
    holding(['Plunder', 'Cleanse'], { deck: ['Beacon', 'Outflank'], cpLog: withCp('me', 1) }),
  )
  game.play('newOrders', 'Plunder')
  expect([game.hand, game.session.me.cp]).toEqual([['Cleanse', 'Beacon'], 0])
  game.play('newOrders', 'Cleanse')
  expect(game.hand).toEqual(['Cleanse', 'Beacon'])

  // Beacon came in place of Plunder and has now scored, so the undo must be refused. Otherwise the
  // points would belong to a card that is back in the deck.
  game.play('scoreSecondary', 'Beacon', 5)
  game.play('undiscardSecondary', 'Plunder')
  expect([game.hand, game.vp]).toEqual([['Cleanse'], 5])

  // Removing the score returns Beacon to the hand, which makes the undo possible again. Beacon
  // then goes back to the front of the deck, where it was dealt from.
  game.play('unscoreSecondary', 'Beacon')
  game.play('undiscardSecondary', 'Plunder')
  expect([game.hand, game.session.me.cp, game.session.deck]).toEqual([
    ['Cleanse', 'Plunder'],
    1,
    ['Beacon', 'Outflank'],
  ])
})

test('a card dealt by New Orders can be discarded, and that discard can be undone', () => {
  const game = table(holding(['Plunder'], { deck: ['Beacon'], cpLog: withCp('me', 1) }))
  game.play('newOrders', 'Plunder')
  game.play('discardSecondary', 'Beacon')
  game.play('undiscardSecondary', 'Beacon')
  // The discard alone is undone: Beacon returns, while New Orders still stands and its command
  // point stays spent.
  expect([game.hand, game.session.me.cp]).toEqual([['Beacon'], 0])
})

test('a discard earns one command point a round, in the side’s own turn, for a card that it holds', () => {
  const game = table(holding(['Plunder', 'Cleanse']))
  // Beacon isn't in the hand, so the discard must not even leave a ledger entry.
  game.play('discardSecondary', 'Beacon', true)
  expect(game.session.cpLog).toEqual([])
  game.play('discardSecondary', 'Plunder', true)
  // The second discard goes through but earns nothing, as the round's point was paid for Plunder.
  // Undoing Plunder's discard then takes that point back.
  game.play('discardSecondary', 'Cleanse', true)
  expect([game.session.me.cp, game.hand]).toEqual([1, []])
  game.play('undiscardSecondary', 'Plunder')
  expect([game.session.me.cp, game.hand]).toEqual([0, ['Plunder']])
  const theirTurn = table({ ...holding(['Plunder']), activeTurn: 'opponent' })
  expect(theirTurn.play('discardSecondary', 'Plunder', true).me.cp).toBe(0)
})

test.each([true, false])(
  'undoing a discard in the log brings the card back, and can’t be redone; discarded for a command point: %s',
  (paid) => {
    const game = table(holding(['Plunder']))
    // Looked up at each call, because every discard adds a ledger entry. An unpaid discard must be
    // logged too, or there would be no entry to undo.
    const lastId = () => game.session.cpLog.at(-1)!.id
    game.play('discardSecondary', 'Plunder', paid)
    game.play('undoCp', lastId())
    expect([game.hand, game.session.me.cp]).toEqual([['Plunder'], 0])
    expect(game.does('undoCp', lastId())).toBe(false)
    // The same discard is now undone through the card instead of the log. Its entry must then
    // count as undone as well, or the log could reverse the discard a second time.
    game.play('discardSecondary', 'Plunder', paid)
    game.play('undiscardSecondary', 'Plunder')
    expect(game.does('undoCp', lastId())).toBe(false)
    expect([game.hand, game.session.me.cp]).toEqual([['Plunder'], 0])
  },
)

test('a card that was put back and drawn again scores once', () => {
  const game = table(holding(['Outflank'], { deck: ['Beacon'] }))
  // Putting the card back and drawing it again leaves two events with the same name, and the score
  // belongs to the second. Undoing the first would return a card to the hand that has already
  // scored.
  game.play('swapSecondary', 'Outflank', 'me', { replacement: 'none' })
  game.play('recordDraw', 'Outflank')
  game.play('scoreSecondary', 'Outflank', 5)
  expect([game.does('undiscardSecondary', 'Outflank'), game.hand]).toEqual([false, []])
  expect(roundSecondaries(game.session).map(({ undoable }) => undoable)).toEqual([false, false])
})

test('choosing an objective for a secondary card that has already scored updates that card instead of adding another', () => {
  const game = table(holding(['A Tempting Target']))
  game.play('scoreSecondary', 'A Tempting Target', 5)
  game.play('setSecondaryChoice', 'A Tempting Target', 'centre')
  // The list must have exactly one row, so a second event made for the choice would fail here.
  expect(roundSecondaries(game.session)).toMatchObject([{ scored: 5, choice: 'centre', active: false }])
})

test.each<[string, Partial<BattleSession>, number]>([
  ['none yet', {}, 2],
  ['one by hand', holding(['Plunder'], { round: 2 }), 1],
])(
  'when the app starts dealing, a side gets this turn’s cards unless it has drawn some: %s',
  (_, fields, cards) => {
    // `fields` is spread after `deck`, so the second case replaces the empty hand with Plunder,
    // drawn in the current round. That side keeps its one card and gets no more, while a side
    // without a draw is dealt two.
    const deck = { round: 2, deck: ['Beacon', 'Outflank'], secondaries: [] }
    const byHand = table({ ...deck, tracking: 'manual', ...fields })
    expect(byHand.play('setTracking', 'automatic').secondaries).toHaveLength(cards)
    const realCards = table({ ...deck, manualDraws: true, ...fields })
    // Dealing can start in two ways: by switching to automatic tracking, or by no longer drawing
    // real cards by hand. Both must follow the same rule.
    const patch = { manualDraws: undefined }
    expect(realCards.play('changeSetup', { patch }).secondaries).toHaveLength(cards)
  },
)

test('a swap puts the card back into the deck, and can be undone completely', () => {
  const game = table(holding(['Behind Enemy Lines'], { deck: ['Beacon', 'Outflank'] }))
  game.play('swapSecondary', 'Behind Enemy Lines', 'me', { replacement: 'random' })
  expect(game.hand).toEqual(['Beacon'])
  // Sorted, since the place at which the card goes back into the deck isn't fixed here. After the
  // undo, the deck must have its first order again.
  expect([...game.session.deck!].sort()).toEqual(['Behind Enemy Lines', 'Outflank'])
  expect(roundSecondaries(game.session)[0]).toMatchObject({ swapped: true, swapUndoable: true })
  game.play('undiscardSecondary', 'Behind Enemy Lines')
  expect([game.hand, game.session.deck]).toEqual([['Behind Enemy Lines'], ['Beacon', 'Outflank']])
  // One row means that the event of the replacement card is gone too.
  expect(roundSecondaries(game.session)).toMatchObject([{ active: true, swapKept: true }])
})

test('the swap printed on a card deals a different card; the old one returns to the deck, or is discarded if the card says so', () => {
  // No replacement is passed, so the card's own text decides what happens to it. The deck has one
  // other card, which makes the result predictable.
  const swapped = (name: string) => table(holding([name], { deck: ['Beacon'] })).play('swapSecondary', name)
  const others = { secondaries: ['Beacon'], deck: ['Behind Enemy Lines'] }
  expect(swapped('Behind Enemy Lines')).toMatchObject(others)
  const said = { key: 'Discarded: {name}, drew {card}' }
  expect(swapped('Bring it Down')).toMatchObject({ ...others, deck: [], cpLog: [{ said }] })
})

test('cards drawn at the table can be entered and put back', () => {
  const game = table({ manualDraws: true, deck: ['Beacon', 'Outflank'], round: 3, secondaries: [] })
  // The 7 lies beyond the current round, and the draw is recorded for round 3. Entering the held
  // card again must not add a second event.
  game.play('recordDraw', 'Beacon', 'me', 7)
  game.play('recordDraw', 'Beacon')
  const [drawn, ...more] = game.session.secondaryEvents
  expect([drawn?.roundDrawn, more, game.session.deck]).toEqual([3, [], ['Outflank']])
  // Unlike a discard, this removes the event itself, so no trace of the draw remains, and the deck
  // has two cards again.
  game.play('putBackSecondary', drawn!.id)
  expect([game.hand, game.session.secondaryEvents, game.session.deck?.length]).toEqual([[], [], 2])
})

test('a linked phone changes only its own player’s cards, and sends its picks for the other player’s cards', () => {
  // The room code makes the phone a linked one. A score asked for the opponent then lands on the
  // player's own card, while the choice for the opponent's card goes to `peerChoices` and adds no
  // event.
  const game = table({ ...holding(['Outflank']), roomCode: 'R' })
  game.play('scoreSecondary', 'Outflank', 3, 1, 'opponent')
  game.play('setSecondaryChoice', 'A Tempting Target', 'obj-1', 'opponent')
  expect(game.session).toMatchObject({
    me: { secondary: 3 },
    opponent: { secondary: 0 },
    peerChoices: [{ name: 'A Tempting Target', choice: 'obj-1' }],
  })
  expect(game.session.secondaryEvents).toHaveLength(1)
})

// The last two columns are the units found for each of the two cards. An empty list means that the
// army surely has none, while undefined means that this can't be told, for lack of a datasheet or
// a list. A Land Raider counts for the first card but not for the second.
test.each<[string, string[] | undefined, string[] | undefined, string[] | undefined]>([
  ['a heavy model', ['Land Raider', 'Scout Squad'], ['Land Raider'], []],
  ['no heavy model', ['Scout Squad'], [], []],
  ['a unit without a datasheet', ['Our Own Titan'], undefined, undefined],
  ['no list', undefined, undefined, undefined],
])('the opponent’s list decides whether a new card can be swapped: %s', (_, names, heavy, large) => {
  const opponentArmy =
    names &&
    army(
      'space-marines',
      names.map((name) => ({ name })),
    )
  const bars = table({ opponentArmy }).query('swapBarsFor')
  expect([bars('Bring it Down', 'me'), bars('A Grievous Blow', 'me')]).toEqual([heavy, large])
})
