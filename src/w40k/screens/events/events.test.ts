/*
 * Checks both directions between an event and a battle: how the event's game prefills the battle
 * setup, and how scores settled at the event correct the battle log. The correction functions take
 * a log and return pairs of a battle and its patch, so these tests need no store and compare plain
 * values. Most records are partial and cast to their type, holding little more than the fields
 * that matter to a case.
 */
import { expect, test } from 'vitest'
import type { Event, EventPlayer, Pairing } from '@/events/records'
import type { BattleRecord } from '@/w40k/battle/records'
import { initialChoices, withoutOpponent } from '@/w40k/battle/setup/choices'
import { rulingCorrections, typedScoreCorrections } from './applyRulingsToLog'
import { eventSetupDraft } from './trackGame'

const event = { id: 'e', name: 'GT', kind: 'tournament', pairing: 'swiss', pointsLimit: 1500 } as Event
const kim = { id: 'kim', name: 'Kim', factionId: 'necrons', detachments: ['Awakened Dynasty'] } as EventPlayer
const game = { id: 'g', layout: 'C' } as Pairing
/**
 * The draft left from an earlier battle. Army and mode must survive the prefill, while the
 * opponent's name and the tournament must not. Layout B differs from the game's C, which shows
 * which of the two was used.
 */
const before = {
  army: { id: 'a', name: 'Horde', factionId: 'orks' },
  terrainLayout: 'B',
  mode: 'fixed',
  fixed: ['Assassination'],
  opponentName: 'Old',
  tournament: { id: 't', name: 'Mine', round: 1, rounds: 3 },
} as const

test.each<[string, Event['pairing'], Pairing | undefined, object]>([
  ['a paired game leaves no opponent to choose', 'swiss', game, { eventPairingId: 'g', terrainLayout: 'C' }],
  [
    'in an open event, both the game and its opponent are set',
    'open',
    game,
    { eventPairingId: 'g', eventOpponentId: 'kim' },
  ],
  ['an unknown layout leaves the current one', 'swiss', { ...game, layout: 'GW 4' }, { terrainLayout: 'B' }],
  ['a game without a pairing', 'open', undefined, { eventPairingId: undefined, eventOpponentId: undefined }],
])('battle setup is prefilled from the event’s game: %s', (_, pairing, played, expected) => {
  // The fixed missions are copied because "as const" makes the array readonly.
  const draft = eventSetupDraft({ ...event, pairing }, played, kim, { ...before, fixed: [...before.fixed] })
  expect(draft).toMatchObject({ army: before.army, mode: 'fixed', pointsLimit: 1500, eventId: 'e' })
  expect(draft).toMatchObject({ opponentName: 'Kim', opponentFactionId: 'necrons', ...expected })
  expect(draft).not.toHaveProperty('tournament')
  // Matching with toMatchObject ignores extra fields, so a leftover opponent id in a paired event
  // needs this check of its own.
  if (pairing === 'swiss') expect(draft.eventOpponentId).toBeUndefined()
})

// The event's own limit is 1500 points, yet a combat patrol game must come out at 500.
test.each<[Event['kind'], object]>([
  ['tournament', { gameType: undefined, doubles: undefined, pointsLimit: 1500 }],
  ['combat-patrol', { gameType: 'combat-patrol', doubles: undefined, pointsLimit: 500 }],
  ['doubles', { gameType: undefined, doubles: true, pointsLimit: 1500 }],
])(
  'a game of a %s event is played in its format, and the opponent counts as battle ready',
  (kind, expected) => {
    const choices = initialChoices(eventSetupDraft({ ...event, kind }, game, kim, null), null)
    expect(choices).toMatchObject({ opponentBattleReady: true, ...expected })
    // Set to false first, so that true can only come from withoutOpponent resetting it.
    expect(withoutOpponent({ ...choices, opponentBattleReady: false }).opponentBattleReady).toBe(true)
  },
)

test('an organizer’s ruling corrects the battle log of the player concerned', () => {
  // Without other fields, each logged battle is a 37:36 win for its owner.
  const logged = (id: string, fields: object) =>
    ({ id, myScore: 37, opponentScore: 36, result: 'win', ...fields }) as BattleRecord
  // The log belongs to ben, who sits second, so this 36:26 reads as a 26:36 loss from his side.
  const played = { p1: 'ann', p2: 'ben', p1Score: 36, p2Score: 26, result: 'p1', organizerRuled: true }
  const games = [
    { ...played, id: 'ruled' },
    { ...played, id: 'reported', organizerRuled: false },
    { ...played, id: 'agreed', battleId: 'c', p1Score: 36, p2Score: 37, result: 'p2' },
    // A game that the opponent's phone reported first.
    { ...played, id: 'second', battleId: 'theirs', p2Report: { p1: 36, p2: 37, battleId: 'd' } },
    // The opponent's report wrongly names a battle in this player's log.
    { ...played, id: 'misnamed', battleId: 'e', p1Report: { p1: 36, p2: 26, battleId: 'e' } },
    // In each of the next two games, the player started two battles. Only the reported one is corrected, if it still
    // exists.
    { ...played, id: 'twice', p2Report: { p1: 36, p2: 37, battleId: 'f' } },
    { ...played, id: 'deleted', p2Report: { p1: 36, p2: 37, battleId: 'x' } },
    { ...played, id: 'linked', p1Score: 36, p2Score: 37, result: 'p2' },
  ] as Pairing[]
  // The ids run in order, so the expected log[0], log[3], log[5] and log[9] are battles a, d, f
  // and j. Battle c already agrees with its ruling, b's game has no ruling, and h is passed over
  // because ben's report names another battle, x.
  const log = [
    logged('a', { eventPairingId: 'ruled', conceded: 'opponent' }),
    logged('b', { eventPairingId: 'reported' }),
    logged('c', {}),
    logged('d', {}),
    logged('e', {}),
    logged('f', { eventPairingId: 'twice' }),
    logged('g', { eventPairingId: 'twice' }),
    logged('h', { eventPairingId: 'deleted' }),
    // The next league battle against the same opponent. This phone didn't know yet that the earlier game was over, so
    // it used that game's id again.
    logged('i', { eventPairingId: 'ruled', eventOpponentId: 'ann' }),
    // The other phone reported a different result, but the player has dismissed the dispute.
    logged('j', { eventPairingId: 'linked', roomCode: 'ROOM', disputeDismissedAt: 'x' }),
  ]
  // The win turns into a loss, so the concession is cleared. The strict comparison also demands
  // the explicit undefined key, even for battles that never had a concession.
  const ruled = { myScore: 26, opponentScore: 36, result: 'loss', conceded: undefined }
  // Corrections come in the order of the games. The scores of battle j already match, but it was
  // played in a linked room, so the ruling still has to mark it as settled. Its result stays a
  // win, hence no conceded key in its patch.
  expect(rulingCorrections(log, games, 'ben')).toStrictEqual([
    [log[0], ruled],
    [log[3], ruled],
    [log[5], ruled],
    [
      log[9],
      { myScore: 37, opponentScore: 36, result: 'win', organizerRuled: true, disputeDismissedAt: undefined },
    ],
  ])
  // Someone who sits on neither side of a game gets no corrections from it.
  expect(rulingCorrections(log, games, 'cleo')).toEqual([])
})

test('scores that a player types in at the event correct their battle log, and a concession still decides the result', () => {
  const log = [
    { id: 'a', eventPairingId: 'g', myScore: 10, opponentScore: 15, result: 'loss' },
    { id: 'b', eventPairingId: 'g', myScore: 10, opponentScore: 15, result: 'loss', conceded: 'me' },
    { id: 'c', eventPairingId: 'g', myScore: 20, opponentScore: 15, result: 'win' },
    { id: 'd', myScore: 10, opponentScore: 15, result: 'loss' },
  ] as BattleRecord[]
  const typed = { myScore: 20, opponentScore: 15 }
  // Battle a becomes a 20:15 win. Battle b gets the same scores but remains a loss, because its
  // owner conceded. Battle c already has these scores, and d isn't tied to the game, so neither is
  // returned.
  expect(typedScoreCorrections(log, game, 'kim', { mine: 20, theirs: 15 })).toEqual([
    [log[0], { ...typed, result: 'win' }],
    [log[1], { ...typed, result: 'loss' }],
  ])
})
