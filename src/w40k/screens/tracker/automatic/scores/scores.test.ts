import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import { IDLE_LINK } from '@/w40k/battle/engine/link'
import { adoptState } from '@/w40k/battle/link/adopt'
import { requestOutcome } from '@/w40k/battle/link/answers'
import { opponentLeftOutcome, type WayOfLeaving } from '@/w40k/battle/link/partings'
import type { BattlePosition, BattleSession, ScoringTickCounts } from '@/w40k/battle/records'
import { primaryTicksInRound } from '@/w40k/battle/rules/cards/primaryWindows'
import { cardTurnKey } from '@/w40k/battle/rules/cards/scoringWindows'
import { deckOf, heldBy, newSecondaryEvent, secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { maxPointsForCard, roundSecondaries } from '@/w40k/battle/rules/cards/secondaryRounds'
import { SECONDARY_MISSIONS } from '@/w40k/data/missions'
import { pointsOfForm } from '../../scoring/scoringForm'
import type { TrackerSheet } from '../flow/sheets'
import { openTracker } from '../testing'
import { cardScoringForm, storeCardScore } from './cardForm'
import { withBattleEndStarted, withLastPhaseEnded } from './endRun'
import { primaryScoringForm, submitPrimaryScore } from './primaryScoringForm'
import { advanceAfterScoring, undoLastAction, wholeRoundSheet } from './queue'

vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))
// No printed card scores in a Command phase, so add two made-up ones that do.
vi.mock('@/w40k/data/secondaryCards', async (original) => {
  const { SECONDARY_INFO } = await original<typeof import('@/w40k/data/secondaryCards')>()
  const early = { when: 'End of your Command phase', scoring: [{ label: 'Done', vp: 4 }] }
  return { SECONDARY_INFO: { ...SECONDARY_INFO, Dawn: { tactical: early }, Dusk: { tactical: early } } }
})

const stops: (() => void)[] = []
beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

/** Opens a battle with its tracker; without `fields`, the battle in `storage`. */
async function play(fields?: Partial<BattleSession>, storage = createMemoryStore()) {
  let viewed = 0
  const tracker = await openTracker(storage, {
    fields: fields && { primaryMission: 'Immovable Object', round: 2, ...fields },
    scene: () => (viewed ? { viewed } : {}),
  })
  stops.push(tracker.stop)
  const kept = () => tracker.flow.data.getState()
  const tap = async (work: () => unknown) => {
    work()
    await vi.advanceTimersByTimeAsync(1)
  }
  return Object.assign(tracker, {
    storage,
    tap,
    kept,
    look(round: number) {
      viewed = round
      tracker.see()
    },
    next: (times = 1) =>
      tap(() => {
        for (let time = 0; time < times; time++) advanceAfterScoring(tracker.flow, tracker.engine)
      }),
    /** The sheet that has opened by itself. */
    async sheet() {
      await vi.advanceTimersByTimeAsync(250)
      return kept().sheet
    },
    close: () => tap(tracker.flow.close),
    /** Enters points on the primary sheet that is open. */
    score: (points: number, ticks: ScoringTickCounts = { '0-0': points }) =>
      tap(() => {
        const { sheet } = kept()
        if (sheet?.kind !== 'primary') throw new Error(`No primary sheet is open, but ${sheet?.kind}`)
        submitPrimaryScore(tracker.flow, tracker.engine, { sheet, points, ticks })
      }),
    vp: (side: Side = 'me') => tracker.session[side].primary,
    /** Goes back to the Fight phase, and into the End phase again. */
    async endAgain() {
      await tap(() => tracker.engine.goToPhase('fight'))
      await tap(() => tracker.engine.goToPhase('end'))
    },
  })
}

const end = { kind: 'primary', side: 'me', round: 2, window: 'turn' }

test('if players go back and end a turn again, its new primary points replace the old ones, even after a restart or an undo', async () => {
  const game = await play({})
  await game.next()
  expect(await game.sheet()).toMatchObject({ ...end, window: 'command' })
  await game.score(4)
  await game.next(4)
  expect(await game.sheet()).toMatchObject(end)
  await game.score(5)
  expect(game.vp()).toBe(9)

  const again = await play(undefined, game.storage)
  expect(again.vp()).toBe(9)
  for (const tracker of [game, again]) {
    await tracker.endAgain()
    expect(await tracker.sheet()).toMatchObject(end)
    expect(tracker.session.ticks?.['2|me|turn']).toEqual({ '0-0': 5 })
    await tracker.score(8)
    expect(tracker.vp()).toBe(12)
  }
  await game.tap(() => game.engine.undoLast())
  expect(game.vp()).toBe(9)

  // The 4 points from the Command phase stay when the turn's 5 points are undone and scored again.
  const fresh = await play({ phase: 'fight' })
  await fresh.tap(() => fresh.engine.scoreWindow(4, { round: 2, side: 'me', window: 'command' }, {}))
  await fresh.next()
  await fresh.sheet()
  await fresh.score(5)
  await fresh.tap(() => fresh.engine.undoLast())
  expect(fresh.vp()).toBe(4)
  await fresh.endAgain()
  await fresh.sheet()
  await fresh.score(5)
  expect(fresh.vp()).toBe(9)
})

test('each scoring window keeps its own points, whatever the caps cut from the total', async () => {
  const others = { primary: 40, secondary: 0, cp: 0 }
  const game = await play({ round: 4, me: others, primaryByRound: { me: [15, 15, 10], opponent: [] } })
  const enter = (vp: number, window: 'command' | 'turn') =>
    game.tap(() => game.engine.scoreWindow(vp, { round: 4, side: 'me', window }, {}))
  await enter(4, 'command')
  await enter(8, 'turn')
  expect(game.vp()).toBe(45)
  await enter(0, 'turn')
  expect(game.vp()).toBe(44)

  // The round's cap of 15 counts only 11 of the 13 points from the end of the turn. Once the Command phase's 4 points
  // are removed, all 13 count.
  const full = await play({ primaryMission: 'Meatgrinder' })
  for (const [vp, window, ticks] of [
    [4, 'command', { '0-0': 1 }],
    [11, 'turn', { '0-0': 1, '1-0': 1, '1-1': 1 }],
    [0, 'command', {}],
  ] as const)
    await full.tap(() => full.engine.scoreWindow(vp, { round: 2, side: 'me', window }, ticks))
  expect(full.vp()).toBe(13)

  // The player replaces the 8 points from ticked boxes by typing 7. Scoring 9 more and removing them must give 7 again,
  // even though the round's cap of 15 is reached in between.
  const typed = await play({ primaryMission: 'Purge and Secure' })
  const turn = { round: 2, side: 'me', window: 'turn' } as const
  await typed.tap(() => typed.engine.scoreWindow(8, { ...turn, window: 'command' }, { '0-0': 2 }))
  await typed.tap(() => typed.engine.scorePrimary(7, 2, 'me'))
  await typed.tap(() => typed.engine.scoreWindow(9, turn, { '0-0': 1, '0-1': 1, '1-0': 1 }))
  await typed.tap(() => typed.engine.scoreWindow(0, turn, {}))
  expect(typed.vp()).toBe(7)

  // Points for the end of the battle come on top of the last round's cap.
  const last = await play({ round: 5, primaryMission: 'Unstoppable Force' })
  for (const [vp, window] of [
    [15, 'turn'],
    [5, 'endgame'],
    [12, 'turn'],
  ] as const)
    await last.tap(() => last.engine.scoreWindow(vp, { round: 5, side: 'me', window }, {}))
  expect(last.vp()).toBe(17)
  const ticks = { '3-0': 1 }
  await last.tap(() => last.engine.scorePrimary(5, 5, 'me', { uncapRound: true, ticks }))
  await last.tap(() => last.engine.scoreWindow(18, { round: 5, side: 'me', window: 'turn' }, {}))
  expect(last.vp()).toBe(20)
  // 25 points for five objectives at the end of the battle don't use up the last round's cap.
  const patrol = await play({ round: 5, gameType: 'combat-patrol', primaryMission: 'Purification' })
  await patrol.tap(() => patrol.engine.scorePrimary(25, 5, 'me', { uncapRound: true, ticks: { '0-0': 5 } }))
  await patrol.tap(() => patrol.engine.scoreWindow(10, { round: 5, side: 'me', window: 'turn' }, {}))
  expect(patrol.vp()).toBe(35)
})

test('primary points beyond the battle’s limit count after all if the score of an earlier round is lowered', async () => {
  const game = await play({ round: 4 })
  const enter = (vp: number, round: number) => game.tap(() => game.engine.scorePrimary(vp, round, 'me'))
  for (const round of [1, 2, 3]) await enter(15, round)
  await game.tap(() => game.engine.scoreWindow(9, { round: 4, side: 'me', window: 'turn' }, {}))
  expect([game.vp(), game.session.primaryByRound.me]).toEqual([45, [15, 15, 15, 0]])

  const again = await play(undefined, game.storage)
  await again.tap(() => again.engine.scorePrimary(5, 3, 'me'))
  expect([again.vp(), again.session.primaryByRound.me]).toEqual([44, [15, 15, 5, 9]])
  expect(again.session.cpLog.map(({ vp }) => vp)).toEqual([15, 15, 5, 9])
  await again.tap(() => again.engine.scoreWindow(4, { round: 4, side: 'me', window: 'turn' }, {}))
  expect(again.vp()).toBe(39)
})

test('a primary score for a whole round replaces the turn’s earlier score, and ending the turn again opens a sheet to adjust it', async () => {
  const game = await play({ phase: 'fight' })
  await game.next()
  await game.sheet()
  await game.score(5)
  await game.tap(() => game.flow.open(wholeRoundSheet('me', 2, 5)))
  await game.score(7)
  await game.endAgain()
  expect(await game.sheet()).toMatchObject({ ...end, window: 'all', adjust: true })
  await game.score(9)
  expect([game.vp(), await game.sheet()]).toEqual([9, null])
})

test('primary points that were ticked for the whole round, in either tracker, are shown for correction instead of being asked for again', async () => {
  const game = await play({})
  const ticks = { '0-0': 1, '1-0': 1 }
  await game.tap(() => game.flow.open(wholeRoundSheet('me', 2, 0)))
  await game.score(8, ticks)
  expect(primaryTicksInRound(game.session, 'me', 2)).toEqual(ticks)

  const byHand = await play({ tracking: 'manual' })
  await byHand.tap(() => byHand.engine.scorePrimary(8, 2, 'me', { ticks }))
  await byHand.tap(() => byHand.engine.setTracking('automatic'))
  for (const tracker of [game, byHand]) {
    await tracker.next()
    expect(await tracker.sheet()).toMatchObject({ ...end, window: 'all', adjust: true })
    await tracker.score(8)
    expect(tracker.vp()).toBe(8)
  }
})

test('a score that an earlier version of the app has asked for isn’t asked for again', async () => {
  const windowPoints = { '2|me|turn': null } as unknown as BattleSession['windowPoints']
  const { storage } = await play({ phase: 'end', windowPoints })
  expect(asked(await play(undefined, storage))).toEqual([])
})

test('the automatic tracker asks for a mission’s points even if its boxes were ticked and cleared again in the manual tracker', async () => {
  const game = await play({ tracking: 'manual', round: 5, phase: 'end', primaryMission: 'Unstoppable Force' })
  for (const count of [1, 0])
    await game.tap(() =>
      game.engine.scorePrimary(5 * count, 5, 'me', {
        uncapRound: true,
        ticks: { '2-0': count, '3-0': count },
      }),
    )
  await game.tap(() => game.engine.setTracking('automatic'))
  await game.tap(() => game.flow.change((flow) => withLastPhaseEnded(flow, null)))
  for (const window of ['turn', 'endgame']) {
    expect(await game.sheet()).toMatchObject({ kind: 'primary', side: 'me', window })
    await game.score(5)
  }
  expect(game.vp()).toBe(10)
})

test('a Command phase asks for each score once, and ends after the last', async () => {
  const cards = ['Dawn', 'Dusk']
  const game = await play({
    secondaryMode: 'tactical',
    secondaries: cards,
    secondaryEvents: cards.map((name) => newSecondaryEvent('me', name, 2)),
  })
  await game.next(5)
  const sheets = []
  for (let sheet = await game.sheet(); sheet && sheets.length < 9; sheet = await game.sheet()) {
    sheets.push('name' in sheet ? sheet.name : sheet.kind)
    await game.next()
    expect(game.session.phase).toBe('command')
    await (sheet.kind === 'primary' ? game.score(0) : game.close())
  }
  expect([sheets, game.session.phase]).toEqual([['primary', 'Dawn', 'Dusk'], 'movement'])

  // If the battle goes back to the Command phase and leaves it again, the scores of the Command phase are asked for
  // again.
  await game.tap(() => game.engine.goToPhase('command'))
  await game.tap(() => game.engine.goToPhase('movement'))
  expect(game.kept().dueScores).toHaveLength(3)
})

test('a player who cancels the sheet of their mission stays in the phase, and is asked again', async () => {
  const game = await play({})
  for (const window of ['command', 'turn']) {
    for (let time = 0; time < 2; time++) {
      await game.next()
      expect(await game.sheet()).toMatchObject({ ...end, window })
      await game.close()
      expect([game.session.phase, await game.sheet()]).toEqual([window === 'turn' ? 'end' : window, null])
    }
    await game.next()
    await game.sheet()
    await game.score(4)
    if (window === 'command') await game.next(3)
  }
  expect([game.vp(), game.session.activeTurn]).toEqual([8, 'opponent'])
})

test('closing a sheet that the player has opened leaves the due scores in the queue', async () => {
  const cards = { me: 'Centre Ground', opponent: 'Outflank' }
  const game = await play({
    phase: 'fight',
    secondaryMode: 'tactical',
    secondaries: [cards.me],
    oppSecondaries: ['Assassination', cards.opponent],
    secondaryEvents: [
      newSecondaryEvent('me', cards.me, 2),
      newSecondaryEvent('opponent', 'Assassination', 2),
      newSecondaryEvent('opponent', cards.opponent, 2),
    ],
  })
  await game.next()
  await game.tap(() => game.flow.open({ kind: 'card', side: 'me', name: cards.me, round: 2 }))
  await game.close()
  const due = game.kept().dueScores.map(({ card, spot }) => [card, spot.side, spot.handover])
  expect(due).toEqual([
    [undefined, 'me', false],
    [cards.me, 'me', false],
    ['Assassination', 'opponent', true],
  ])
  expect(await game.sheet()).toMatchObject(end)
  // A card that is scored by hand isn't asked for again.
  await game.tap(() => game.engine.scoreSecondary(cards.me, 5, 2, 'me'))
  await game.close()
  expect(await game.sheet()).toMatchObject({ kind: 'card', side: 'opponent', name: 'Assassination' })
})

/** Receives the battle's position from the other phone. */
const hear = (game: Awaited<ReturnType<typeof play>>, position: BattlePosition) =>
  game.tap(() =>
    game.store.updateSession((session) =>
      adoptState(
        { session, link: IDLE_LINK },
        {
          ...position,
          activeTurn: flip(position.activeTurn),
          me: session.opponent,
          log: [],
          secondaryEvents: [],
        },
      ),
    ),
  )

/** Receives the news that the other phone has left the battle. */
const part = (game: Awaited<ReturnType<typeof play>>, how: WayOfLeaving, reached?: BattlePosition) =>
  game.tap(() =>
    game.store.updateSession(
      (session) => opponentLeftOutcome({ session, link: IDLE_LINK }, how, reached).patch,
    ),
  )

const asked = (game: Awaited<ReturnType<typeof play>>) =>
  game.kept().dueScores.map(({ round, window, card }) => [round, card ?? window].join(' '))

const theirTurn = (firstTurn: Side): Partial<BattleSession> => ({
  roomCode: 'R',
  phase: 'movement',
  activeTurn: 'opponent',
  firstTurn,
  secondaryMode: 'tactical',
  secondaries: ['Assassination', 'Outflank'],
  deck: ['No Prisoners', 'Plunder', 'Overwhelming Force', 'Beacon'],
  secondaryEvents: [newSecondaryEvent('me', 'Assassination', 1), newSecondaryEvent('me', 'Outflank', 1)],
})

test.each<[string, Side]>([
  ['first', 'opponent'],
  ['second', 'me'],
])(
  'points due to the other player in the %s turn of a round are asked for, even if their tracker was closed',
  async (_, firstTurn) => {
    const mine = { round: firstTurn === 'me' ? 3 : 2, activeTurn: 'me', phase: 'command' } as const
    const open = await play(theirTurn(firstTurn))
    await hear(open, mine)
    expect(asked(open)).toEqual(['2 Assassination'])

    const closed = await play(theirTurn(firstTurn))
    closed.leave()
    await hear(closed, { round: 2, activeTurn: 'opponent', phase: 'end' })
    await hear(closed, mine)
    const again = await play(undefined, closed.storage)
    expect(asked(again)).toEqual(['2 Assassination'])
    expect(await again.sheet()).toMatchObject({ kind: 'card', name: 'Assassination', round: 2 })
    await again.close()
    expect(await again.sheet()).toBeNull()
    expect(asked(await play(undefined, closed.storage))).toEqual([])
  },
)

test('a player whose phone missed a whole turn of theirs is asked for all its scores, but not for cards they never saw', async () => {
  const game = await play(theirTurn('opponent'))
  await hear(game, { round: 3, activeTurn: 'opponent', phase: 'movement' })
  expect(asked(game)).toEqual(['2 Assassination', '2 command', '2 turn', '2 Assassination', '2 Outflank'])
  expect(game.session.secondaries).toHaveLength(4)
})

test('missed scores stay in the queue while other scores are entered or fall due', async () => {
  const game = await play({
    ...theirTurn('opponent'),
    secondaryMode: 'fixed',
    secondaries: ['Assassination'],
    secondaryEvents: [],
  })
  await hear(game, { round: 3, activeTurn: 'opponent', phase: 'movement' })
  const missed = ['2 command', '2 turn', '2 Assassination']
  expect(asked(game)).toEqual(['2 Assassination', ...missed])
  await game.sheet()
  await game.tap(() => {
    const card = { side: 'me', round: 2, name: 'Assassination' } as const
    storeCardScore(game.engine, card, { base: 0, points: 3, ticks: { '0-0': 1 }, ended: 'opponent' })
    game.flow.close()
  })
  await hear(game, { round: 3, activeTurn: 'opponent', phase: 'end' })
  expect(asked(game)).toEqual([...missed, '3 Assassination'])
})

test('scores that had fallen due aren’t asked for any more once the player has gone on in the manual tracker', async () => {
  const game = await play(theirTurn('opponent'))
  game.leave()
  await hear(game, { round: 2, activeTurn: 'me', phase: 'command' })
  await game.tap(() => game.engine.setTracking('manual'))
  await game.tap(() => game.engine.scorePrimary(5))
  await game.tap(() => game.engine.endTurn())
  await hear(game, { round: 3, activeTurn: 'me', phase: 'command' })
  await game.tap(() => game.engine.setTracking('automatic'))
  expect(asked(await play(undefined, game.storage))).toEqual([])
})

test('a phone that missed the end of its player’s turn still asks for the scores when the opponent’s request moves it to the next turn', async () => {
  const game = await play({ roomCode: 'R', phase: 'fight' })
  const position = { round: 2, activeTurn: 'me', phase: 'movement' } as const
  const request = { id: 'rq', kind: 'rewind', title: '', from: 'Bo', lines: [], position } as const
  await game.tap(() =>
    game.store.updateSession((session) => requestOutcome({ session, link: IDLE_LINK }, request).patch),
  )
  expect([game.session.activeTurn, asked(game)]).toEqual(['opponent', ['2 turn']])
})

test('approving the other player’s request to go back closes the score sheet for the end of turn that is undone', async () => {
  const game = await play(theirTurn('me'))
  await hear(game, { round: 2, activeTurn: 'opponent', phase: 'end' })
  expect(await game.sheet()).toMatchObject({ kind: 'card', name: 'Assassination' })
  const position = { round: 2, activeTurn: 'me', phase: 'movement' } as const
  const request = { id: 'rq', kind: 'rewind', title: '', from: 'Bo', lines: [], position } as const
  await game.tap(() =>
    game.store.updateSession((session) => requestOutcome({ session, link: IDLE_LINK }, request).patch),
  )
  expect([game.session.phase, game.kept().sheet, asked(game)]).toEqual(['movement', null, []])
})

const turnEnd: Partial<BattleSession> = {
  phase: 'fight',
  secondaryMode: 'tactical',
  secondaries: ['Centre Ground', 'Outflank'],
  oppSecondaries: ['Assassination'],
  secondaryEvents: [
    newSecondaryEvent('me', 'Centre Ground', 2),
    newSecondaryEvent('me', 'Outflank', 2),
    newSecondaryEvent('opponent', 'Assassination', 2),
  ],
}

test('after the app was closed in the middle of the scoring, only the unanswered scores are asked for', async () => {
  const game = await play(turnEnd)
  const due = (tracker: typeof game) => tracker.kept().dueScores.map(({ card, spot }) => card ?? spot.side)
  await game.next()
  await game.sheet()
  await game.score(0)
  const kept = { side: 'me', round: 2, name: 'Centre Ground' } as const
  await game.tap(() => game.engine.noteAnswer(cardTurnKey(kept, 'me')))

  const again = await play(undefined, game.storage)
  expect(due(again)).toEqual(['Outflank', 'Assassination'])
  // A dismissed score isn't asked for again; an undone one is, when the turn is about to end.
  const outflank = { ...kept, name: 'Outflank' }
  await again.sheet()
  await again.tap(() => {
    storeCardScore(again.engine, outflank, { base: 0, points: 3, ticks: {}, ended: 'me' })
    again.flow.close()
  })
  await again.sheet()
  await again.close()
  expect(await again.sheet()).toBeNull()
  await again.tap(() => again.engine.undoLast())
  await again.next()
  expect([due(again), again.session.phase]).toEqual([['Outflank'], 'end'])
  await again.sheet()
  await again.close()
  expect([again.session.activeTurn, again.session.phase]).toEqual(['opponent', 'command'])
})

const centre = { side: 'me', round: 2, name: 'Centre Ground' } as const
const once = { base: 0, points: 3, ticks: { '0-0': 1 }, ended: 'me' } as const

test.each<[string, (engine: BattleEngine) => void, (engine: BattleEngine) => void]>([
  [
    'discard',
    (engine) => engine.discardSecondary(centre.name, true, 'me'),
    (engine) => engine.undiscardSecondary(centre.name, 'me'),
  ],
  [
    'score',
    (engine) => storeCardScore(engine, centre, once),
    (engine) => engine.unscoreSecondary(centre.name, 2, 'me'),
  ],
])('a card whose %s is taken back is asked for again before the turn ends', async (_, answer, takeBack) => {
  const game = await play(turnEnd)
  await game.next()
  await game.sheet()
  await game.score(0)
  await game.sheet()
  await game.tap(() => {
    answer(game.engine)
    game.flow.close()
  })
  for (let card = 0; card < 2; card++) {
    await game.sheet()
    await game.close()
  }
  await game.tap(() => takeBack(game.engine))
  await game.next()
  expect([asked(game), game.session.phase]).toEqual([['2 Centre Ground'], 'end'])
})

test('a Fixed mission that the player scores after dismissing its sheet isn’t asked for again', async () => {
  const game = await play({ phase: 'end', secondaries: ['Assassination'], ticks: { '2|me|turn': {} } })
  expect(await game.sheet()).toMatchObject({ name: 'Assassination' })
  await game.close()
  await game.tap(() => game.engine.scoreSecondary('Assassination', 3, 2, 'me'))
  await game.next()
  expect([asked(game), game.session.activeTurn]).toEqual([[], 'opponent'])
})

test('playing the end of a turn again can lower a Fixed mission’s score, even to 0', async () => {
  const game = await play({ phase: 'fight', secondaries: ['Assassination'] })
  const end = async (points: number) => {
    await game.endAgain()
    await game.sheet()
    await game.score(0)
    expect(await game.sheet()).toMatchObject(card)
    const { base = 0 } = cardScoringForm(game.session, card, 'me') ?? {}
    await game.tap(() => {
      storeCardScore(game.engine, card, { base, points, ticks: { '0-0': points / 3 }, ended: 'me' })
      game.flow.close()
    })
    return game.session.me.secondary
  }
  const card = { side: 'me', round: 2, name: 'Assassination' } as const
  await game.next()
  expect([await end(6), await end(3), await end(0)]).toEqual([6, 3, 0])
  await game.next()
  expect(game.session.activeTurn).toBe('opponent')
})

test('clearing a Fixed mission’s score of the second turn takes nothing from the first, even if the cap had cut the sum', async () => {
  const card = { side: 'me', round: 2, name: 'A Grievous Blow' } as const
  const game = await play({ secondaries: [card.name] })
  const end = async (ended: Side, count: number) => {
    const form = cardScoringForm(game.session, card, ended)!
    const ticks = { '0-0': count }
    const answer = { base: form.base, points: pointsOfForm(form, ticks), ticks, ended }
    await game.tap(() => storeCardScore(game.engine, card, answer))
    return game.session.me.secondary
  }
  expect([await end('me', 2), await end('opponent', 2), await end('opponent', 0)]).toEqual([8, 15, 8])
})

test('undoing a score before the next score sheet opens cancels the phase change or the end of the battle', async () => {
  const game = await play({
    secondaryMode: 'tactical',
    secondaries: ['Dawn'],
    secondaryEvents: [newSecondaryEvent('me', 'Dawn', 2)],
  })
  await game.next()
  await game.sheet()
  await game.score(4)
  await game.tap(() => undoLastAction(game.flow, game.engine))
  expect([await game.sheet(), game.session.phase]).toEqual([null, 'command'])
  await game.next()
  expect(asked(game)).toEqual(['2 command', '2 Dawn'])

  const missions = { primaryMission: 'Unstoppable Force', opponentPrimaryMission: 'Unstoppable Force' }
  const last = await play({ ...missions, round: 5, phase: 'end', ticks: { '5|me|turn': {} } })
  await last.tap(() => last.flow.change((flow) => withBattleEndStarted(flow)))
  await last.sheet()
  await last.score(5)
  await last.tap(() => undoLastAction(last.flow, last.engine))
  expect([await last.sheet(), last.kept().endRun]).toEqual([null, null])
})

test('if the end of a turn is undone before its sheets have opened, they don’t open any more', async () => {
  const game = await play(turnEnd)
  await game.next()
  await game.tap(() => game.engine.undoLast())
  expect([await game.sheet(), game.session.phase]).toEqual([null, 'fight'])
})

test.each([
  ['me', ['me', 'Outflank', 'Assassination']],
  ['opponent', ['Assassination']],
] as const)(
  'a linked phone that opens as the turn of %s ends asks for its own side',
  async (activeTurn, due) => {
    const secondaries = ['Outflank', 'Assassination']
    const game = await play({
      ...turnEnd,
      roomCode: 'R',
      phase: 'end',
      activeTurn,
      secondaries,
      secondaryEvents: secondaries.map((name) => newSecondaryEvent('me', name, 2)),
    })
    expect(game.kept().dueScores.map(({ card, spot }) => card ?? spot.side)).toEqual(due)
  },
)

test('the player is shown the card that New Orders has drawn', async () => {
  const game = await play({
    secondaryMode: 'tactical',
    secondaries: ['Outflank'],
    secondaryEvents: [newSecondaryEvent('me', 'Outflank', 2)],
    deck: ['No Prisoners'],
  })
  await game.tap(() => game.engine.adjustCp('me', 1))
  await game.tap(() => game.engine.newOrders('Outflank'))
  expect(await game.sheet()).toEqual({ kind: 'drawn', side: 'me', name: 'No Prisoners' })
  await game.close()
  expect(await game.sheet()).toBeNull()
})

test.each(['Immovable Object', 'A Mission of Our Own'])(
  'a scoring sheet scores the round in which it became due, whichever round is viewed: %s',
  async (primaryMission) => {
    const scored = { primary: 3, secondary: 0, cp: 0 }
    const primaryByRound = { me: [3], opponent: [] }
    const game = await play({ round: 3, phase: 'fight', primaryMission, me: scored, primaryByRound })
    game.look(1)
    await game.next()
    expect(await game.sheet()).toMatchObject({ ...end, round: 3 })
    await game.score(6)
    expect(game.session.primaryByRound.me).toEqual([3, 0, 6])
  },
)

test.each([
  ['11e', 1],
  ['10e', 2],
] as const)(
  'the points of a mission of the players’ own are asked for in the %s edition from round %s on',
  async (edition, from) => {
    const asked: number[] = []
    for (const round of [1, 2]) {
      const game = await play({ edition, round, phase: 'fight', primaryMission: '' })
      await game.next()
      if (await game.sheet()) asked.push(round)
    }
    expect(asked[0]).toBe(from)
  },
)

test.each([
  ['the other rounds have used up the battle’s limit', [0, 25, 25]],
  ['the round already has points, e.g. from its Command phase', [0, 10, 5, 10]],
])('players aren’t asked to score a mission of their own once %s', async (_, rounds) => {
  const game = await play({
    edition: '10e',
    round: 4,
    phase: 'fight',
    primaryMission: '',
    me: { primary: rounds.reduce((sum, vp) => sum + vp), secondary: 0, cp: 0 },
    primaryByRound: { me: rounds, opponent: [] },
  })
  await game.next()
  expect(await game.sheet()).toBeNull()
})

test.each(['command', 'fight'] as const)(
  'a printed mission isn’t asked for either once the other rounds have used up the battle’s limit: %s phase',
  async (phase) => {
    const askedAfter = async (rounds: number[]) => {
      const me = { primary: rounds.reduce((sum, vp) => sum + vp), secondary: 0, cp: 0 }
      const game = await play({ round: 4, phase, me, primaryByRound: { me: rounds, opponent: [] } })
      await game.next()
      return (await game.sheet())?.kind
    }
    expect([await askedAfter([15, 15, 14]), await askedAfter([15, 15, 15])]).toEqual(['primary', undefined])
  },
)

test('each side is asked once for its points at the end of the battle, even after a restart, and again after an undo', async () => {
  const last = {
    round: 5,
    phase: 'end',
    activeTurn: 'opponent',
    primaryMission: 'Unstoppable Force',
    opponentPrimaryMission: 'Unstoppable Force',
    ticks: { '5|opponent|turn': {} },
  } as const
  const game = await play(last)
  const finish = (tracker: typeof game, conceded?: Side) =>
    tracker.tap(() => tracker.flow.change((flow) => withBattleEndStarted(flow, conceded)))
  const asked = { kind: 'primary', round: 5, window: 'endgame' }
  await finish(game, 'opponent')
  expect(await game.sheet()).toMatchObject({ ...asked, side: 'me' })
  await game.score(5)
  expect(await game.sheet()).toMatchObject({ ...asked, side: 'opponent' })
  await game.close()
  expect([await game.sheet(), game.kept().endRun]).toEqual([null, null])

  const again = await play(undefined, game.storage)
  await finish(again)
  expect(await again.sheet()).toMatchObject({ ...asked, side: 'opponent' })
  await again.score(0)
  // Cancelling the first attempt to end the battle also dropped the opponent's concession.
  expect(again.kept().endRun).toMatchObject({ isOver: true, conceded: undefined })
  expect(again.vp()).toBe(5)

  await game.tap(() => game.engine.undoLast())
  await finish(game)
  expect(await game.sheet()).toMatchObject({ ...asked, side: 'me' })
})

test.each([
  ['ended', 'end', true],
  ['abandoned', 'abandon', false],
] as const)(
  'the opponent’s points for the end of the battle are asked for unless their own phone has asked: it %s the battle',
  async (_, how, isOver) => {
    const game = await play({
      roomCode: 'R',
      round: 5,
      phase: 'end',
      activeTurn: 'opponent',
      opponentPrimaryMission: 'Unstoppable Force',
    })
    await part(game, how)
    await game.tap(() => game.flow.change((flow) => withBattleEndStarted(flow)))
    // If the opponent ended the battle, their own phone has asked for their final points, so no score is left to ask
    // for here. If they abandoned it, this phone must ask.
    expect(game.kept().endRun?.isOver === true).toBe(isOver)
  },
)

test('when the link between two phones ends, players aren’t asked again for scores that either phone has already asked for', async () => {
  const theirEnd: Partial<BattleSession> = {
    roomCode: 'R',
    phase: 'end',
    activeTurn: 'opponent',
    firstTurn: 'opponent',
    opponentPrimaryMission: 'Immovable Object',
    opponent: { primary: 9, secondary: 0, cp: 0 },
    primaryByRound: { me: [], opponent: [0, 9] },
    secondaryMode: 'tactical',
    secondaries: ['Assassination'],
    secondaryEvents: [
      newSecondaryEvent('me', 'Assassination', 2),
      newSecondaryEvent('opponent', 'Outflank', 2),
    ],
  }
  const open = async () => {
    const game = await play(theirEnd)
    expect(await game.sheet()).toMatchObject({ side: 'me', name: 'Assassination' })
    await game.close()
    return game
  }
  // This player ends the link. The other phone may not have asked for the opponent's scores, so this phone asks.
  const left = await open()
  await left.tap(() => left.engine.goSolo())
  await left.next()
  expect(asked(left)).toEqual(['2 turn', '2 Outflank'])

  const game = await open()
  await part(game, 'solo')
  await game.next()
  expect([asked(game), game.session.activeTurn]).toEqual([[], 'me'])
  await game.tap(() => game.engine.undoLast())
  await game.endAgain()
  expect(await game.sheet()).toMatchObject({ side: 'opponent', window: 'all', adjust: true })
})

test('scores of an opponent who has played to the end of the battle count once, even if this phone is behind', async () => {
  const game = await play({
    roomCode: 'R',
    round: 4,
    phase: 'end',
    ticks: { '4|me|turn': {} },
    opponentPrimaryMission: 'Immovable Object',
    opponent: { primary: 9, secondary: 0, cp: 0 },
    primaryByRound: { me: [], opponent: [0, 0, 0, 9] },
  })
  await part(game, 'end', { round: 5, activeTurn: 'opponent', phase: 'end' })
  await game.next()
  await game.next()
  expect(await game.sheet()).toMatchObject({ side: 'opponent', round: 4, window: 'all', adjust: true })
})

test('a score that the player undoes in the last turn is asked for again before the battle ends', async () => {
  const game = await play({ round: 5, phase: 'fight', activeTurn: 'opponent' })
  await game.next()
  await game.sheet()
  await game.score(5)
  await game.tap(() => game.engine.undoLast())
  await game.tap(() => game.flow.change(withLastPhaseEnded))
  expect(asked(game)).toEqual(['5 turn'])
})

test('end-of-battle points that were already ticked on the sheet for the whole last round aren’t asked for again', async () => {
  const game = await play({
    round: 5,
    phase: 'end',
    activeTurn: 'opponent',
    primaryMission: 'Unstoppable Force',
    ticks: { '5|opponent|turn': {} },
  })
  await game.tap(() => game.flow.open(wholeRoundSheet('me', 5, 0)))
  await game.score(5, { '3-0': 1 })
  await game.tap(() => game.flow.change((flow) => withBattleEndStarted(flow)))
  expect([game.vp(), game.kept().endRun?.isOver]).toEqual([5, true])
})

test('cards drawn at the table are asked for once a turn, and dismissing the offered swap keeps the card', async () => {
  const deck = ['Outflank', 'Bring it Down']
  const game = await play({
    phase: 'end',
    activeTurn: 'opponent',
    ticks: { '2|opponent|turn': {} },
    secondaryMode: 'tactical',
    oppSecondaryMode: 'fixed',
    manualDraws: true,
    deck,
    secondaries: [],
  })
  await game.next()
  expect(await game.sheet()).toEqual({ kind: 'draw', side: 'me' })
  for (const card of deck) await game.tap(() => game.engine.recordDraw(card, 'me'))
  await game.close()
  expect(await game.sheet()).toEqual({ kind: 'whenDrawn', side: 'me', name: 'Bring it Down' })
  await game.close()
  expect([await game.sheet(), game.session.secondaries]).toEqual([null, deck])

  // The undo skips the declined swap and takes back the card.
  await game.tap(() => game.engine.undoLast())
  expect([await game.sheet(), game.session.secondaries]).toEqual([null, ['Outflank']])
})

/** The ticks for each sheet, in the order in which the sheets must open. */
type Answers = Record<string, ScoringTickCounts>

test.each<[string, string, Answers, Record<Side, number[]>]>([
  [
    'Battlefield Dominance',
    'Outmanoeuvre',
    {
      '1|me|turn': { '0-0': 1 },
      '1|opponent|turn': { '1-0': 2 },
      // 11 points in the Command phase: three objectives for 3 each, and 2 extra for one of them. The end of the turn
      // adds 2.
      '2|me|command': { '0-0': 3, '0-1': 1 },
      '2|me|turn': { '0-0': 1 },
      // 10 points for two objectives. The end of the turn would add another 10, of which the round's cap of 15 allows
      // 5.
      '2|opponent|command': { '0-0': 2 },
      '2|opponent|turn': { '0-0': 1 },
      // 4 × 3 + 3 × 2 = 18 points, capped at 15 for a round.
      '3|me|command': { '0-0': 4, '0-1': 3 },
      '3|opponent|command': { '0-0': 1 },
      '3|opponent|turn': {},
      // 2 × 3 + 2 = 8 points. `0-1` counts only once, since one of the two objectives is the home objective.
      '4|me|command': { '0-0': 2, '0-1': 3 },
      '4|opponent|turn': { '1-0': 1 },
      '5|me|turn': { '0-0': 2 },
      '5|opponent|turn': { '1-0': 1 },
    },
    { me: [2, 13, 15, 8, 6], opponent: [8, 15, 5, 6, 6] },
  ],
  [
    'Consecrate',
    'Vital Link',
    {
      '1|me|turn': { '0-0': 1 },
      '1|opponent|turn': { '0-0': 1, '0-1': 2 },
      '2|me|command': { '0-0': 1, '0-1': 1 },
      '2|me|turn': { '0-1': 1 },
      '2|opponent|command': { '0-0': 1, '0-1': 1 },
      '2|opponent|turn': { '0-0': 1, '0-1': 3 },
      '3|me|command': { '0-0': 1 },
      '3|me|turn': { '0-1': 1 },
      // No points: the line that this one adds to isn't ticked.
      '3|opponent|command': { '0-1': 1 },
      '3|opponent|turn': { '0-0': 1 },
      '4|me|command': { '0-0': 1 },
      '4|me|turn': {},
      '4|opponent|command': { '0-0': 1, '0-1': 1 },
      '4|opponent|turn': { '0-0': 1, '0-1': 6 },
      // The last Command phase is scored at the end of its turn.
      '5|me|turn': { '0-0': 1, '1-0': 1 },
      '5|opponent|turn': { '0-0': 1, '0-1': 1, '1-0': 1 },
      '5|me|endgame': { '0-0': 1 },
      // 10 points, of which the battle's limit allows 4.
      '5|opponent|endgame': { '0-0': 1 },
    },
    { me: [3, 14, 10, 4, 12], opponent: [4, 13, 2, 15, 11] },
  ],
])('a whole battle adds up to the right totals: %s against %s', async (mine, theirs, answers, rounds) => {
  const game = await play({ round: 1, primaryMission: mine, opponentPrimaryMission: theirs })
  const asked: string[] = []
  while (!game.kept().endRun?.isOver && asked.length < 30) {
    const sheet = await game.sheet()
    if (sheet?.kind === 'primary') {
      const key = [sheet.round, sheet.side, sheet.window].join('|')
      asked.push(key)
      const ticks = answers[key] ?? {}
      const form = primaryScoringForm(game.session, sheet)
      await game.score(pointsOfForm(form, ticks), ticks)
    } else if (game.engine.isLastTurn && game.engine.atLastPhase)
      await game.tap(() => game.flow.change((flow) => withBattleEndStarted(flow)))
    else await game.next()
  }
  expect(asked).toEqual(Object.keys(answers))
  expect(game.session.primaryByRound).toEqual(rounds)
  const sum = (side: Side) => rounds[side].reduce((total, points) => total + points, 0)
  expect([game.vp('me'), game.vp('opponent')]).toEqual([sum('me'), sum('opponent')])
})

const DECK: readonly string[] = SECONDARY_MISSIONS
const TACTICAL: Partial<BattleSession> = { secondaryMode: 'tactical', deck: [...DECK], secondaries: [] }
const FIXED: Partial<BattleSession> = {
  secondaryMode: 'fixed',
  secondaries: ['Assassination', 'Bring it Down'],
}

test.each<[string, Partial<BattleSession>]>([
  ['dealt cards', TACTICAL],
  ['cards drawn at the table', { ...TACTICAL, manualDraws: true }],
  ['fixed cards against tactical ones', { ...FIXED, oppSecondaryMode: 'tactical' }],
])('after five rounds with %s, the totals match the score sheets and no card is lost', async (_, fields) => {
  const game = await play({ round: 1, opponentPrimaryMission: 'Outmanoeuvre', ...fields })
  const said = { me: 0, opponent: 0 }
  const isTactical = (side: Side) => secondaryModeFor(game.session, side) === 'tactical'

  /** Discards a card and takes that back, swaps a card, and uses New Orders. */
  async function changeHand(side: Side) {
    const first = () => heldBy(game.session, side)[0]!
    const card = first()
    await game.tap(() => game.engine.discardSecondary(card, true, side))
    await game.tap(() => game.engine.undiscardSecondary(card, side))
    await game.tap(() => game.engine.swapSecondary(first(), side, { replacement: 'random' }))
    await game.tap(() => game.engine.newOrders(first(), side))
    expect(game.engine.newOrdersUsed(side)).toBe(true)
  }

  async function answer(sheet: TrackerSheet) {
    if (sheet.kind === 'primary') {
      const points = Math.min(3, primaryScoringForm(game.session, sheet).cap)
      said[sheet.side] += points
      return game.score(points)
    }
    if (sheet.kind === 'card') {
      const { side, name, round } = sheet
      const row = roundSecondaries(game.session, round, side).find((card) => card.name === name)
      const before = row?.scored ?? 0
      const points = Math.min(before + 2, maxPointsForCard(game.session, side, round, name))
      said[side] += points - before
      await game.tap(() => game.engine.scoreSecondary(name, points, round, side))
    }
    if (sheet.kind === 'draw')
      for (let card = 0; card < 2; card++) await game.tap(() => game.engine.drawRandomSecondary(sheet.side))
    await game.close()
  }

  for (let step = 0; step < 400 && !game.kept().endRun?.isOver; step++) {
    const { activeTurn, round, phase } = game.session
    const sheet = await game.sheet()
    if (sheet) await answer(sheet)
    else if (game.engine.isLastTurn && game.engine.atLastPhase)
      await game.tap(() => game.flow.change((flow) => withBattleEndStarted(flow)))
    else {
      if (
        round === 2 &&
        phase === 'command' &&
        isTactical(activeTurn) &&
        !game.engine.newOrdersUsed(activeTurn)
      )
        await changeHand(activeTurn)
      await game.next()
    }
  }
  expect(game.kept().endRun?.isOver).toBe(true)
  for (const side of ['me', 'opponent'] as const) {
    const { primary, secondary } = game.session[side]
    expect(primary + secondary).toBe(said[side])
    if (!isTactical(side)) continue
    const played = game.session.secondaryEvents.filter((card) => card.side === side && !card.swapId)
    expect([...deckOf(game.session, side), ...played.map(({ name }) => name)].sort()).toEqual(
      [...DECK].sort(),
    )
  }
})
