/*
 * Checks which scores of a battle are due at which moment, first for primary missions and then for
 * secondary cards. The primary tests look up a mission by name, filter its blocks by round and
 * timing, and limit the ticks on their lines. The card tests cover points caps, turn ends and swap
 * offers by card name. The last group builds whole sessions and passes the result of
 * `turnEndPrompts` to `endOfTurnQueue`, whose `spots` are looked up by the keys of its `queue`.
 */
import { expect, test } from 'vitest'
import type { Side } from '@/battle/sides'
import { DISPOSITIONS, SECONDARY_MISSIONS } from '@/w40k/data/missions'
import { primaryMissionFor } from '@/w40k/data/primaryMissions'
import type { BattleSession } from '../../records'
import { battle } from '../../testing'
import {
  effectivePrimaryCounts,
  missionOf,
  primaryBlockApplies,
  primaryBlocksAt,
  primaryBlockTiming,
  primaryInfo,
} from './primaryMissions'
import {
  canScoreNextTurn,
  commandEndQueue,
  endOfTurnQueue,
  queueCountLabel,
  secondaryTurnEnds,
  secondaryWindowOpen,
  turnEndPrompts,
} from './scoringWindows'
import { drawSwapOffer, isFirstRoundRedraw, secondaryPerTurnCap } from './secondaryCards'
import { newSecondaryEvent } from './secondaryDeck'

test('every pairing of dispositions has a mission of its own', () => {
  const names = DISPOSITIONS.flatMap((mine) => DISPOSITIONS.map((theirs) => primaryMissionFor(mine, theirs)))
  // The set drops repeated names, so a mission shared by two pairs, even by a pair and its mirror
  // image, would lower the size.
  expect(new Set(names).size).toBe(25)
  // A name that `primaryInfo` doesn't know would give no blocks at all, and so no scoring lines,
  // without any error.
  expect(names.every((name) => name && primaryInfo(name))).toBe(true)
})

test('Take and Hold against Purge the Foe: each scoring window has only the lines that are due in that round', () => {
  const mine = primaryMissionFor('Take and Hold', 'Purge the Foe')!
  const theirs = primaryMissionFor('Purge the Foe', 'Take and Hold')!
  expect([mine, theirs]).toEqual(['Immovable Object', 'Unstoppable Force'])
  // Gives three lists of points, always in the order Command phase, end of turn, end of battle.
  const asked = (name: string, round: number) =>
    (['command', 'turn', 'endgame'] as const).map((timing) =>
      primaryBlocksAt(primaryInfo(name), round, timing).flatMap(({ lines }) => lines.map(({ vp }) => vp)),
    )
  // In round 5 the line worth 5 moves from the Command phase to the end of the turn, so it leaves
  // the first list and follows the 3 in the second.
  expect([1, 2, 5].map((round) => asked(mine, round))).toEqual([
    [[], [3], []],
    [[5], [3], []],
    [[], [3, 5], []],
  ])
  // The 4 moves in round 5 as well. It lands between the two 3s because `primaryBlocksAt` filters
  // the blocks without reordering them. The 5 in the last list appears only in round 5, when the
  // end of the battle scores.
  expect([1, 2, 5].map((round) => asked(theirs, round))).toEqual([
    [[], [3], []],
    [[4], [3, 3], []],
    [[], [3, 4, 3], [5]],
  ])
})

// The first matching pattern decides, so "First and second" has to be tried before plain "first",
// or round 2 would be lost. Capitals don't matter, as the heading is lowercased. An empty heading
// matches no pattern and therefore applies in every round.
test.each([
  ['ANY BATTLE ROUND', [1, 2, 3, 4, 5]],
  ['End of battle', [5]],
  ['End of the battle', [5]],
  ['Second to fourth battle round', [2, 3, 4]],
  ['Second & third battle round', [2, 3]],
  ['Second battle round onwards', [2, 3, 4, 5]],
  ['First and second battle round', [1, 2]],
  ['', [1, 2, 3, 4, 5]],
])('the heading "%s" decides in which rounds a block scores', (heading, rounds) => {
  expect([1, 2, 3, 4, 5].filter((round) => primaryBlockApplies(heading, round))).toEqual(rounds)
})

test('a mission block without a set timing takes it from its "when" text', () => {
  // This text names both moments. The mention of the fifth battle round takes effect only in the
  // last round, so round 3 still yields "command" and round 5 "turn".
  const when = 'End of your Command phase (or your turn in the fifth battle round)'
  const block = { round: 'Second battle round onwards', when, lines: [] }
  expect([3, 5].map((round) => primaryBlockTiming(block, round))).toEqual(['command', 'turn'])
})

test('a bonus line of a primary mission, such as “Each of these”, scores no more often than the line whose points it adds to', () => {
  const lines = [
    { text: 'Each objective.', vp: 5, per: true },
    { text: 'Each of these.', vp: 3, per: true, cumulative: true },
  ]
  const blocks = [{ round: 'Any battle round', lines }]
  // With a cap of 15, the first line allows ceil(15 / 5) = 3 ticks. The second would allow ceil(15
  // / 3) = 5, but is held to the 3 ticks left on the first, not to the 10 entered.
  expect(effectivePrimaryCounts(blocks, { '0-0': 10, '0-1': 10 }, 15)).toEqual({ '0-0': 3, '0-1': 3 })
  expect(effectivePrimaryCounts(blocks, { '0-0': 2, '0-1': 4 }, 15)).toEqual({ '0-0': 2, '0-1': 2 })
  // Without a tick on the first line the bonus line isn't open, so its key is left out instead of
  // being set to 0.
  expect(effectivePrimaryCounts(blocks, { '0-1': 4 }, 15)).toEqual({})
})

// ---- Cards ----

test('only Defend Stronghold must be shuffled back if drawn in the first round', () => {
  // Comparing the whole filtered list also catches any further card that starts to need a redraw.
  expect(SECONDARY_MISSIONS.filter(isFirstRoundRedraw)).toEqual(['Defend Stronghold'])
})

test.each([
  ['A Grievous Blow', 15, 5, 'both'],
  ['A Tempting Target', 5, 5, 'own'],
  ['Assassination', 15, 5, 'both'],
  ['Beacon', 5, 5, 'opp'],
  ['Behind Enemy Lines', 5, 5, 'own'],
  ['Bring it Down', 15, 5, 'both'],
  ['Burden of Trust', 5, 5, 'opp'],
  ['Centre Ground', 5, 5, 'own'],
  ['Cleanse', 5, 5, 'own'],
  ['Defend Stronghold', 5, 5, 'opp'],
  ['Display of Might', 5, 5, 'both'],
  ['Engage on All Fronts', 4, 5, 'own'],
  ['Forward Position', 5, 5, 'own'],
  ['No Prisoners', 5, 5, 'both'],
  ['Outflank', 5, 5, 'own'],
  ['Overwhelming Force', 5, 5, 'both'],
  ['Plunder', 5, 5, 'own'],
  ['Secure No Man’s Land', 5, 5, 'own'],
])(
  '%s scores up to %i points as a fixed mission and %i as a tactical one, at the end of these turns: %s',
  (name, fixed, tactical, due) => {
    expect([secondaryPerTurnCap(name, 'fixed'), secondaryPerTurnCap(name, 'tactical')]).toEqual([
      fixed,
      tactical,
    ])
    // "both" makes both flags true, while "own" and "opp" each switch the other one off.
    expect(secondaryTurnEnds(name, 'tactical')).toEqual({ own: due !== 'opp', opp: due !== 'own' })
  },
)

// `as const` keeps "me" and "opponent" as literal types, which the `side` and `ended` parameters
// need. The player with the first turn matters: after my turn the opponent's follows in the same
// round, but after the opponent's a new round begins.
test.each([
  ['Display of Might', 'me', 'me', true],
  ['Display of Might', 'me', 'opponent', false],
  ['Display of Might', 'opponent', 'me', true],
  ['Centre Ground', 'me', 'me', false],
  ['Defend Stronghold', 'opponent', 'me', false],
] as const)(
  '%s of %s, kept at the end of the turn of %s, scores in the next one: %s',
  (name, side, ended, next) => {
    expect(canScoreNextTurn(battle({ firstTurn: 'me' }), side, name, ended)).toBe(next)
  },
)

// The first two rows differ only in whether Plunder is held too, and the next two only in the
// round, so each pair tests a single condition.
test.each([
  ['Cleanse', ['Cleanse', 'Plunder'], 3, true],
  ['Cleanse', ['Cleanse'], 3, false],
  ['Behind Enemy Lines', [], 1, true],
  ['Behind Enemy Lines', [], 2, false],
  ['A Grievous Blow', [], 4, true],
])('%s drawn with %j in hand in round %i offers a swap: %s', (name, held, round, offered) => {
  expect(drawSwapOffer(name, held, round) !== undefined).toBe(offered)
})

// ---- Which scores the phone asks for, and in which order ----

const holding = (cards: [Side, string][], fields: Partial<BattleSession>) =>
  battle({
    secondaryMode: 'tactical',
    secondaries: cards.flatMap(([side, name]) => (side === 'me' ? name : [])),
    secondaryEvents: cards.map(([side, name]) => newSecondaryEvent(side, name, 1)),
    phase: 'end',
    ...fields,
  })

test('the phone asks one player for all scores before it is handed to the other', () => {
  const session = holding(
    [
      ['me', 'Outflank'],
      ['opponent', 'Beacon'],
    ],
    { round: 2 },
  )
  const { queue, spots } = endOfTurnQueue(
    turnEndPrompts(session, false, () => true),
    'me',
  )
  expect(queue).toEqual(['__primary_turn__', 'Outflank', 'otherside:Beacon'])
  // Each player's scores are counted separately. Mine are two, while the opponent's single card
  // gets no count.
  expect(queue.map((key) => queueCountLabel(spots.get(key)))).toEqual([' · 1 OF 2', ' · 2 OF 2', ''])
  // The handover falls on the first key of the other player, so the phone changes hands just once.
  expect(queue.map((key) => spots.get(key)?.handover)).toEqual([false, false, true])
})

test('at the end of the battle’s last turn, the active player is also asked for the points of cards that normally score at the end of the opponent’s turn', () => {
  const cards: [Side, string][] = [['opponent', 'Beacon']]
  const asked = (round: number) =>
    turnEndPrompts(holding(cards, { round, activeTurn: 'opponent' }), false, () => false).owner.cards
  // Beacon is due at the end of the turn of the player who doesn't hold it. In round 4 that turn
  // can still come, but after the last turn of round 5 none follows, so the card is asked for now.
  expect([4, 5].map(asked)).toEqual([[], ['Beacon']])
})

test('a fixed card that scores in both turns is asked for in each, until it has scored 20 points', () => {
  // Each number in `scored` gives both cards that many points in one round, starting with round 1.
  const fixed = (scored: number[], fields: Partial<BattleSession> = {}) =>
    battle({
      secondaryMode: 'fixed',
      secondaries: ['Bring it Down', 'Engage on All Fronts'],
      secondaryEvents: scored.flatMap((points, at) =>
        ['Bring it Down', 'Engage on All Fronts'].map((name) => ({
          ...newSecondaryEvent('me', name, at + 1),
          roundScored: at + 1,
          points,
        })),
      ),
      phase: 'end',
      round: 2,
      ...fields,
    })
  const due = (session: BattleSession) => {
    const { owner, other } = turnEndPrompts(session, true, () => false)
    return [...owner.cards, ...other.cards]
  }
  expect(due(fixed([]))).toEqual(['Bring it Down', 'Engage on All Fronts'])
  // Both cards have 8 points, but Engage on All Fronts scores only in its owner's turn. The 4
  // points already scored in round 2 don't stop Bring it Down from being asked for again.
  expect(due(fixed([4, 4], { activeTurn: 'opponent' }))).toEqual(['Bring it Down'])
  // 12 + 8 = 20, so both cards have reached their limit.
  expect(due(fixed([12, 8]))).toEqual([])
})

test('a card that scores "while this card is active" can be scored in any phase', () => {
  const session = battle({ secondaryMode: 'fixed', secondaries: ['Assassination', 'Bring it Down'] })
  // Mode, phase and side are the same for both cards, so only the card itself can make the
  // difference.
  const isOpen = (name: string) => secondaryWindowOpen({ ...session, phase: 'shooting' }, name, 'me').open
  expect(['Assassination', 'Bring it Down'].map(isOpen)).toEqual([true, false])
})

test('a linked phone asks only its own player for scores', () => {
  const cards: [Side, string][] = [
    ['me', 'Beacon'],
    ['me', 'Outflank'],
    ['opponent', 'Outflank'],
  ]
  const session = holding(cards, { activeTurn: 'opponent', primaryMission: 'Meatgrinder', round: 2 })
  const prompts = turnEndPrompts(session, true, () => true)
  // My Beacon is due in the opponent's turn, but my Outflank waits for my own. The opponent's
  // Outflank is due too, yet it's for the other phone to ask.
  expect(endOfTurnQueue(prompts, 'me').queue).toEqual(['Beacon'])
  expect(commandEndQueue(session, true)).toBeNull()
  expect(secondaryWindowOpen(session, 'Outflank', 'me', true).open).toBe(false)
})

test('at the end of the Command phase, primary points are asked for only if the mission scores at that moment', () => {
  const session = battle({ round: 2, primaryMission: 'Meatgrinder', opponentPrimaryMission: 'My own' })
  expect(commandEndQueue(session, false)).toEqual({ side: 'me', queue: ['__primary_cmd__'] })
  expect(commandEndQueue({ ...session, round: 1 }, false)).toBeNull()
  expect(commandEndQueue({ ...session, activeTurn: 'opponent' }, false)).toBeNull()
  // The app has no blocks for this mission, so nothing can be due in the opponent's Command phase.
  expect(primaryInfo(missionOf(session, 'opponent'))).toBeUndefined()
})
