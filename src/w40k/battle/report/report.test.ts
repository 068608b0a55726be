/*
 * Checks what the report shows of a battle: its moves, scores, transcript and picture, and a list
 * added afterwards. Small builders make records and log entries with sensible defaults, and each
 * test overrides just the fields it is about. Log times come from a shared counter, so the order
 * in which entries are built is also their order in time.
 */
import { describe, expect, test } from 'vitest'
import { withFields } from '@/basics/fields'
import type { BattleRecord, CpLogEntry, DestroyedLogEntry, SecondaryEvent } from '../records'
import { migrateBattleRecord } from '../store/battleRecord'
import { army } from '../testing'
import { withListAfterGame, withoutListAfterGame } from './armies'
import { fullReport, moveDetail, moveText, pointsOfMove, reportGroupTitle } from './moves'
import { scoresByRound, secDetail } from './scores'
import { summaryPicture } from './summaryPicture'
import { reportTranscript } from './transcript'

/**
 * Runs the fields through the same migration as stored records, so tests see what the app would
 * see. Without a cpLog the result counts as a battle entered by hand.
 */
const record = (fields: object = {}): BattleRecord =>
  migrateBattleRecord({
    id: 'b',
    date: '2026-03-07',
    myScore: 75,
    opponentScore: 60,
    pointsLimit: 2000,
    rosterName: 'Iron Host',
    myFactionId: 'necrons',
    ...fields,
  })!

/**
 * Shared by all tests and never reset. Only the order of the times matters, not their values.
 */
let minute = 0
const at = () => `2026-03-07T10:${String(minute++).padStart(2, '0')}:00.000Z`
/**
 * The reason doubles as the id. An override of undefined takes a default away, which is how tests
 * make entries without a turn or phase.
 */
const paid = (reason: string, more: Partial<CpLogEntry> = {}) => ({
  id: reason,
  at: at(),
  undone: false,
  side: 'me',
  delta: -1,
  reason: `Stratagem: ${reason}`,
  kind: 'stratagem',
  round: 1,
  turn: 'me',
  phase: 'shooting',
  ...more,
})
/**
 * The uid is the name, so two calls with the same name concern the same unit unless a test gives
 * another uid. The id uses up a minute of its own, which doesn't disturb the order.
 */
const fell = (name: string, dead: boolean, more: Partial<DestroyedLogEntry> = {}) => ({
  id: at(),
  at: at(),
  side: 'opponent',
  name,
  uid: name,
  dead,
  round: 1,
  turn: 'me',
  phase: 'shooting',
  ...more,
})
/**
 * Drawn in round 1 and neither scored nor discarded, until a test says otherwise.
 */
const card = (name: string, more: Partial<SecondaryEvent>) => ({
  id: name,
  side: 'me',
  name,
  roundDrawn: 1,
  ...more,
})

describe('the full report', () => {
  /** The moves of each turn as text, such as "1 You · Shooting Phase: Grenade -1, …". */
  const told = (battle: BattleRecord) =>
    fullReport(battle).rounds.flatMap(({ round, groups }) =>
      groups.map((group) => `${round} ${reportGroupTitle(group)}: ${group.moves.map(moveText).join(', ')}`),
    )

  // The opponent goes first here, so their Fight phase comes before the player's Shooting phase,
  // although Grenade was logged earlier. The manual change keeps a phase but has no turn, which is
  // enough to move it to "Also this round". The 'turn' and 'undo' entries don't appear, and round
  // 11 is shown as round 8.
  test('a round lists its scores first, then moves without a phase, then the turns in the order of play', () => {
    const battle = record({
      firstTurn: 'opponent',
      cpLog: [
        paid('Grenade'),
        paid('Late', { turn: 'opponent', phase: 'fight' }),
        paid('x', { kind: 'manual', reason: 'Adjusted +', turn: undefined, delta: 1 }),
        paid('y', { kind: 'primary', reason: 'Take and Hold', vp: 0, phase: undefined }),
        paid('z', { kind: 'turn', reason: 'Command phase' }),
        paid('w', { kind: 'undo', reason: 'Undo: Grenade' }),
      ],
      armyChoices: [{ side: 'me', rule: 'Oath', option: 'Boyz', round: 11, turn: 'me', phase: 'command' }],
    })
    expect(told(battle)).toEqual([
      '1 Round scoring: Take and Hold',
      '1 Also this round: Adjusted +',
      '1 Opponent · Fight Phase: Stratagem: Late',
      '1 You · Shooting Phase: Stratagem: Grenade',
      '8 You · Command Phase: Oath: Boyz',
    ])
    // The primary entry also has the default delta of -1, but a score reports its victory points,
    // and 0 of them still count as a value.
    expect(fullReport(battle).rounds[0]?.groups.map(({ moves }) => pointsOfMove(moves[0]!))).toEqual([
      { vp: 0 },
      { cp: 1 },
      { cp: -1 },
      { cp: -1 },
    ])
  })

  test('undone moves are listed but not counted, and a unit destroyed twice counts once', () => {
    const battle = record({
      roundsPlayed: 3,
      cpLog: [paid('Grenade', { undone: true }), paid('Smoke', { unit: 'Boyz', by: 'Ana' })],
      destroyedLog: [
        fell('Boyz', true),
        fell('Boyz', false),
        fell('Boyz', true, { round: 2 }),
        fell('Nobz', true),
        fell('Nobz', false),
        fell('Boyz', true, { uid: 'other' }),
      ],
    })
    // Two stratagems and six marks make eight moves, less the undone one: 7. Of the units, the
    // first Boyz end up destroyed, Nobz came back, and the Boyz with another uid are a separate
    // unit, which makes 2. The third round comes from roundsPlayed alone, as the moves stop at
    // round 2.
    const { rounds, moves, stratagems, destroyed } = fullReport(battle)
    expect({ rounds: rounds.length, moves, stratagems, destroyed }).toEqual({
      rounds: 3,
      moves: 7,
      stratagems: 1,
      destroyed: 2,
    })
    // An undone move keeps its usual detail. Only the transcript line marks it as undone.
    expect(rounds[0]?.groups[0]?.moves.slice(0, 3).map(moveDetail)).toEqual([
      'Stratagem',
      'Stratagem · Boyz · Ana',
      'Unit destroyed',
    ])
    // The undone stratagem must stay visible along with its cost, even though the counts above
    // leave it out.
    expect(reportTranscript(battle)).toContain('    You: (undone) -1 CP  Stratagem: Grenade · Stratagem')
  })

  test('a record whose fields hold values of wrong types still has its report and picture', () => {
    // The last row has the right field names but a number or stray text in each, so it gets past
    // checks that only ask whether a row is an object.
    const rows = [7, 'x', null, [], {}, { side: 3, name: 3, reason: 3, kind: 3, round: 'x', at: 3, rule: 3 }]
    const lists = [
      'cpLog',
      'destroyedLog',
      'armyChoices',
      'secondaryEvents',
      'myDetachments',
      'opponentDetachments',
    ]
    const others = ['myList', 'opponentList', 'primaryByRound', 'title', 'notes', 'twist', 'clock', 'myName']
    // Every listed field gets the same wrong value at once, while the scores stay valid. That is
    // why the result line can still be expected word for word.
    for (const value of [rows, 7, 'text', {}, { units: 3 }]) {
      const battle = record(Object.fromEntries([...lists, ...others].map((field) => [field, value])))
      expect(reportTranscript(battle)).toContain(' 75 : 60 Opponent · Victory')
      expect(summaryPicture(battle).height).toBeGreaterThan(0)
    }
  })
})

describe('scores by round', () => {
  // The rounds add up to 15 in each case: 10 primary points and 5 for Assassination. A final score
  // of 25 leaves 10, the amount for a painted army, 22 leaves 7, and 9 would leave -6, which is
  // raised to 0.
  test.each([
    [
      'ten points more than in the rounds are the bonus for a painted army',
      25,
      { bonus: 10, bonusIsBattleReady: true },
    ],
    ['any other number of extra points is an adjustment', 22, { bonus: 7, bonusIsBattleReady: false }],
    ['a score below the sum of the rounds has no bonus', 9, { bonus: 0 }],
  ])('%s', (_, myScore, totals) => {
    // The discarded card has a scored round and points, yet must not count: round 2 totals 5, not
    // 9.
    const battle = record({
      myScore,
      primaryByRound: { me: [5, 0, 5], opponent: [] },
      secondaryEvents: [
        card('Assassination', { roundScored: 2, points: 5 }),
        card('Gone', { roundScored: 2, points: 4, discarded: true }),
      ],
    })
    const { rounds, totals: sums } = scoresByRound(battle)
    expect(rounds.map(({ me }) => me.total)).toEqual([5, 5, 5])
    expect(sums.me).toMatchObject({ primary: 10, secondary: 5, ...totals })
  })

  test('secondary points beyond the battle’s limit don’t count', () => {
    const secondaryEvents = [1, 2, 3, 4, 5].map((round) =>
      card(`Card ${round}`, { roundScored: round, points: 10 }),
    )
    // Five cards of 10 make 50 points, cut to the limit of 45. The bonus is taken from the cut
    // sum, 75 - 20 - 45 = 10; with all 50 it would be 5 and no longer match a painted army.
    const battle = record({ myScore: 75, primaryByRound: { me: [20], opponent: [] }, secondaryEvents })
    expect(scoresByRound(battle).totals.me).toMatchObject({
      primary: 20,
      secondary: 45,
      bonus: 10,
      bonusIsBattleReady: true,
    })
  })

  // The drawn round is named only when it differs from the round in which the card was scored or
  // discarded. A discarded card without a round gets the bare word, even though its drawn round is
  // known.
  test.each([
    [{ roundScored: 1 }, 'Scored · Round 1'],
    [{ roundScored: 3 }, 'Drawn Round 1 · Scored Round 3'],
    [{}, 'Held · drawn Round 1'],
    [{ discarded: true }, 'Discarded'],
    [{ discarded: true, roundDiscarded: 2 }, 'Drawn Round 1 · Discarded Round 2'],
    [{ roundDrawn: undefined }, 'Unscored'],
  ])('a secondary card with %j is described as “%s”', (fields, text) => {
    expect(secDetail(card('Card', fields) as SecondaryEvent)).toBe(text)
  })
})

describe('the transcript', () => {
  test('describes a game logged by hand', () => {
    expect(reportTranscript(record({ startedOn: '2026-03-07' }))).toBe(`Battle Report · Sat 7 Mar 2026
You 75 : 60 Opponent · Victory

Game
  Game size: 2000 pts

Matchup
  You
    Army: Iron Host · Necrons
  Opponent

Full Report
Entered by hand, so there is no move-by-move log.

Generated with Quorvel`)
  })

  test('a tracked game’s transcript says who conceded, where it was played, and what each side scored in each round', () => {
    // The empty cpLog matters: it makes this a tracked game, so the report gives counts and an
    // empty round instead of the note about games entered by hand. The adjustments are what the
    // rounds don't explain: 75 - 5 - 5 = 65 for the player, and all 60 for the opponent.
    const battle = record({
      opponentName: 'Ana',
      opponentFactionId: 'orks',
      conceded: 'opponent',
      battlePoints: true,
      venueName: 'The Keep',
      organizerKind: 'me',
      firstTurn: 'opponent',
      primaryMission: 'Take and Hold',
      primaryByRound: { me: [5], opponent: [0] },
      secondaryEvents: [card('Assassination', { roundScored: 1, points: 5 })],
      cpLog: [],
      roundsPlayed: 1,
    })
    const lines = reportTranscript(battle).split('\n')
    expect(lines.slice(1, 4)).toEqual([
      'You 75 : 60 Ana · Victory',
      'By concession: Ana conceded the battle.',
      'Played at The Keep · Organized by you',
    ])
    // Stops one line before the closing line, to leave out the blank line between them.
    expect(lines.slice(lines.indexOf('Matchup'), lines.indexOf('Generated with Quorvel') - 1)).toEqual([
      'Matchup',
      '  You',
      '    Army: Iron Host · Necrons',
      '  Opponent: Ana',
      '    Army: Orks',
      '',
      'Scores by Round',
      '  Round 1',
      '    You: 10 VP (Primary 5 · Assassination 5)',
      '    Opponent: 0 VP (Primary 0 · Secondary 0)',
      '  Total',
      '    You: 75 VP (Primary 5 · Secondary 5 · Adjusted +65)',
      '    Opponent: 60 VP (Primary 0 · Secondary 0 · Adjusted +60)',
      '',
      'Secondaries',
      '  You',
      '    Assassination: 5 VP · Scored · Round 1',
      '',
      'Full Report',
      'Moves 0 · Stratagems 0 · Units destroyed 0',
      '',
      'Round 1',
      '  Nothing recorded this round.',
    ])
  })

  test.each([
    [
      'King of the Colosseum',
      { gameType: 'kotc', pointsLimit: 600, terrainLayout: 'A' },
      ['Game size: King of the Colosseum (600 pts)', 'Twist: No Twist', 'Battlefield: Colosseum'],
    ],
    [
      'Combat Patrol',
      { gameType: 'combat-patrol', layoutRoll: 3, terrainLayout: 'B' },
      ['Game size: Combat Patrol', 'Battlefield: Rolled 3: Layout B'],
    ],
  ])('a %s game is listed with its game size and battlefield', (_, fields, lines) => {
    const text = reportTranscript(record(fields))
    // Joining the lines with the heading before and the next section after them proves that the
    // Game section holds exactly these lines, in this order.
    expect(text).toContain(['Game', ...lines.map((line) => `  ${line}`), '', 'Matchup'].join('\n'))
  })
})

describe('the summary picture', () => {
  test('is as high as its content', () => {
    // An exact height, so any change to the picture's spacing or rows has to be matched here.
    expect(summaryPicture(record()).height).toBe(443)
    // Missions, detachments and a scored round add content. The score of 15 with 5 primary points
    // also leaves a bonus of 10.
    const battle = record({
      myScore: 15,
      opponentScore: 0,
      primaryMission: 'Take and Hold',
      myDetachments: ['Awakened Dynasty'],
      opponentDetachments: ['War Horde'],
      primaryByRound: { me: [5], opponent: [0] },
    })
    expect(summaryPicture(battle).height).toBe(808)
  })
})

test('a list added after the game can be removed again without a trace', () => {
  const battle = record()
  // The pasted list says it is painted, but the stored one must not: the assertion on battleReady
  // below checks that the mark is dropped.
  const pasted = { ...army('orks', [{ name: 'Boyz' }]), detachments: ['War Horde'], battleReady: true }
  const added = withFields(battle, withListAfterGame(battle, pasted))
  expect(added).toMatchObject({
    opponentFactionId: 'orks',
    opponentDetachments: ['War Horde'],
    opponentListPrivate: true,
  })
  expect(added.opponentList?.battleReady).toBeUndefined()
  // Going through JSON and the migration stands for saving and loading. The added list must
  // survive it unchanged, and must still be removable afterwards.
  const stored = migrateBattleRecord(JSON.parse(JSON.stringify(added)))!
  expect(stored).toEqual(added)
  expect(withFields(stored, withoutListAfterGame(stored))).toEqual(battle)

  // A faction and detachments that were already recorded win over those of the pasted list, and
  // they must still be there once the list is removed.
  const known = record({ opponentFactionId: 'necrons', opponentDetachments: ['Awakened Dynasty'] })
  const kept = withFields(known, withListAfterGame(known, pasted))
  expect([kept.opponentFactionId, kept.opponentDetachments]).toEqual(['necrons', ['Awakened Dynasty']])
  expect(withFields(kept, withoutListAfterGame(kept))).toEqual(known)
})
