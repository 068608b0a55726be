import { expect, vi } from 'vitest'
import type { Side } from '@/battle/sides'
import type { CourseMove, Courses, RandomSource } from '@/platform/testing/courses'
import { createMemoryStore, type MemoryStore } from '@/platform/testing/memoryStore'
import { inTwoWindows } from '@/platform/testing/windows'
import type { BattleSession, ScoringTickCounts } from '@/w40k/battle/records'
import { primaryLineMax, primaryLineOpen, scoringLineKey } from '@/w40k/battle/rules/cards/primaryMissions'
import type { TrackerSheet } from './automatic/flow/sheets'
import { withBattleEndStarted } from './automatic/scores/endRun'
import { advanceAfterScoring, undoLastAction } from './automatic/scores/queue'
import type { OpenTracker } from './automatic/testing'
import { effectiveTicks, pickLine, type ScoringForm, tickLine } from './scoring/scoringForm'

// Random moves for tests of the automatic and the manual tracker. Players score, undo, switch between browser windows
// and kill the app.

const openings = await inTwoWindows(async () => (await import('./automatic/testing')).openTracker)

/** Points of each ticked line, by the name of the line. */
export type ScoringLinePoints = Readonly<Record<string, number>>

/** What has been entered for a mission or a card in a round. */
export interface ScoreEntry {
  lines: ScoringLinePoints
  vp: number
  /** Points entered for the whole round at once. `turns` has those entered at the end of each turn, if known. */
  whole?: number
  turns?: Partial<Record<Side, ScoringLinePoints>>
}

export interface ScoreTable {
  device: MemoryStore
  /** Browser windows with the same battle. The players look at the first one. */
  windows: OpenTracker[]
  entries: Readonly<Record<string, ScoreEntry>>
  /** The entries to expect for every state that the battle has been in, by `keyOf`. */
  known: Map<string, ScoreTable['entries']>
  /** Answers the sheet that has opened, and describes how. */
  answer(table: ScoreTable, sheet: TrackerSheet, chance: RandomSource): Promise<string>
}

export const SIDES: readonly Side[] = ['me', 'opponent']
export const sum = (points: readonly number[]) => points.reduce((total, vp) => total + vp, 0)
export const hasManualTracker = ({ windows: [tracker] }: ScoreTable) => tracker!.session.tracking === 'manual'

/** Picks the side and round to enter points for: mostly the player's own side in the current round. */
export function randomSideAndRound(
  { windows: [tracker] }: ScoreTable,
  chance: RandomSource,
): { side: Side; round: number } {
  const { round } = tracker!.session
  return {
    side: chance.oneIn(4) ? 'opponent' : 'me',
    round: chance.oneIn(4) ? 1 + chance.below(round) : round,
  }
}

const WRITING_MS = 5

/** In-memory storage that takes a moment to write, like a real device. */
function createDevice(texts?: Record<string, string>): MemoryStore {
  const device = createMemoryStore(texts)
  const { setMany } = device
  device.setMany = async (changes) => {
    await new Promise((done) => setTimeout(done, WRITING_MS))
    await setMany(changes)
  }
  return device
}

/** Identifies a state of the battle by everything that has been scored or ticked in it. */
const keyOf = ({ cpLog, secondaryEvents, ticks, windowPoints, primaryEntered }: BattleSession) =>
  JSON.stringify([
    cpLog,
    secondaryEvents,
    ticks,
    windowPoints,
    SIDES.map((side) => primaryEntered?.[side] ?? []),
  ])

/** Performs a player's action, and stores the scores that the test expects after it. */
export async function tapAndUpdateExpected(
  table: ScoreTable,
  work: (tracker: OpenTracker) => unknown,
  entered: ScoreTable['entries'] = {},
) {
  const tracker = table.windows[0]!
  work(tracker)
  table.entries = { ...table.entries, ...entered }
  await vi.advanceTimersByTimeAsync(1)
  table.known.set(keyOf(tracker.session), table.entries)
}

/** Answers the sheets that open after a move, and describes the move and the answers. */
export async function answerOpenSheets(
  table: ScoreTable,
  chance: RandomSource,
  move: string,
): Promise<string> {
  const told = [move]
  while (told.length < 20) {
    await vi.advanceTimersByTimeAsync(250)
    const { sheet } = table.windows[0]!.flow.data.getState()
    if (!sheet || hasManualTracker(table)) return told.join('; ')
    told.push(await table.answer(table, sheet, chance))
  }
  return expect.fail(told.join('; '))
}

// ---- Scoring forms ----

const lineName = ({ round }: { round: string }, { text }: { text: string }) => `${round}: ${text}`

export const scoringLineNamesOf = ({ blocks }: ScoringForm): string[] =>
  blocks.flatMap((block) => block.lines.map((line) => lineName(block, line)))

/** The points that each ticked line gives. */
export function linePointsOf(form: ScoringForm, ticked: ScoringTickCounts): ScoringLinePoints {
  const counts = effectiveTicks(form, ticked)
  const points = form.blocks.flatMap((block, b) =>
    block.lines.map(
      (line, l) => [lineName(block, line), line.vp * (counts[scoringLineKey(b, l)] ?? 0)] as const,
    ),
  )
  return Object.fromEntries(points.filter(([, vp]) => vp))
}

/** Taps a random line that is available: ticks it, clears it or changes its count. */
export function tapRandomLine(
  form: ScoringForm,
  ticked: ScoringTickCounts,
  chance: RandomSource,
): ScoringTickCounts {
  const counts = effectiveTicks(form, ticked)
  const open = form.blocks.flatMap((block, b) =>
    block.lines.flatMap((line, l) => (primaryLineOpen(block, b, l, counts) ? [{ block, b, line, l }] : [])),
  )
  const { block, b, line, l } = chance.oneOf(open)
  if (block.alt) return pickLine(form, ticked, b, l)
  if (!line.per) return tickLine(form, ticked, b, l)
  const most = primaryLineMax(block, b, l, counts, form.countCap ?? form.cap)
  return { ...ticked, [scoringLineKey(b, l)]: chance.below(most + 1) }
}

// ---- Moves besides scoring ----

const leadOn: CourseMove<ScoreTable> = async (table, chance) => {
  if (hasManualTracker(table)) {
    await tapAndUpdateExpected(table, ({ engine }) => engine.endTurn())
    return 'the turn ends'
  }
  const { engine } = table.windows[0]!
  if (engine.isLastTurn && engine.atLastPhase) return
  const told: string[] = []
  do {
    await tapAndUpdateExpected(table, (tracker) => advanceAfterScoring(tracker.flow, tracker.engine))
    told.push(await answerOpenSheets(table, chance, 'Next Phase'))
  } while (!table.windows[0]!.engine.atLastPhase && told.length < 6)
  return told.join('; ')
}

const goBack: CourseMove<ScoreTable> = async (table, chance) => {
  if (hasManualTracker(table)) return
  const phase = chance.oneOf(['command', 'fight'] as const)
  await tapAndUpdateExpected(table, ({ engine }) => engine.goToPhase(phase))
  return answerOpenSheets(table, chance, `back to ${phase}`)
}

const changeTracker: CourseMove<ScoreTable> = async (table, chance) => {
  const next = hasManualTracker(table) ? 'automatic' : 'manual'
  await tapAndUpdateExpected(table, ({ engine }) => engine.setTracking(next))
  return answerOpenSheets(table, chance, `switch to the ${next} tracker`)
}

/** Expects the scores that the battle had when it was last in this state. Fails if it never was. */
function recall(table: ScoreTable) {
  const known = table.known.get(keyOf(table.windows[0]!.session))
  if (!known) expect.fail('the battle has never been so')
  table.entries = known
}

/**
 * The battle without the fields that only score sheets use. An undo must change one of the remaining fields, so that
 * players see its effect.
 */
function onPage({ windows }: ScoreTable) {
  const { ticks, windowPoints, primaryEntered, ...shown } = windows[0]!.session
  // In the manual tracker, each tick is an undo step.
  return shown.tracking === 'manual' ? { ...shown, ticks } : shown
}

const takeBack: CourseMove<ScoreTable> = async (table, chance) => {
  const { flow, engine } = table.windows[0]!
  if (!engine.canUndo) return
  const before = onPage(table)
  if (hasManualTracker(table)) engine.undoLast()
  else undoLastAction(flow, engine)
  await vi.advanceTimersByTimeAsync(1)
  expect(onPage(table)).not.toEqual(before)
  recall(table)
  return answerOpenSheets(table, chance, 'Undo')
}

const killApp: CourseMove<ScoreTable> = async (table, chance) => {
  const isSaved = chance.oneIn(2)
  if (isSaved) await vi.advanceTimersByTimeAsync(2 * WRITING_MS)
  const { entries } = table
  for (const { stop } of table.windows) stop()
  table.device = createDevice(Object.fromEntries(table.device.texts))
  table.windows = [await openings[0](table.device)]
  recall(table)
  if (isSaved) expect(table.entries).toEqual(entries)
  return answerOpenSheets(table, chance, 'the app is killed')
}

const otherWindow: CourseMove<ScoreTable> = async (table, chance) => {
  await vi.advanceTimersByTimeAsync(100)
  const [left, other = await openings[1](table.device)] = table.windows
  table.windows = [other, left!]
  return answerOpenSheets(table, chance, 'switch to the other window')
}

const endBattle: CourseMove<ScoreTable> = async (table, chance) => {
  const tracker = table.windows[0]!
  let told = 'End Battle'
  if (!hasManualTracker(table)) {
    await tapAndUpdateExpected(table, ({ flow }) => flow.change((now) => withBattleEndStarted(now)))
    told = await answerOpenSheets(table, chance, told)
    if (!tracker.flow.data.getState().endRun?.isOver) return told
    // Reset the final score sheets, as the app does just before it ends the battle.
    tracker.flow.change(() => ({ endRun: null }))
  }
  const { me, opponent } = tracker.session
  const id = tracker.engine.endBattle({ complete: true })!
  const { myScore, opponentScore = 0 } = tracker.store.getBattle(id)!
  expect([myScore, opponentScore - 10]).toEqual([me, opponent].map((side) => side.primary + side.secondary))
  tracker.store.reopenBattle(id)
  await vi.advanceTimersByTimeAsync(1)
  return answerOpenSheets(table, chance, `${told}; Resume`)
}

interface Story extends Pick<Courses<ScoreTable>, 'always' | 'times'> {
  setup(chance: RandomSource): Partial<BattleSession>
  score: CourseMove<ScoreTable>
  answer: ScoreTable['answer']
}

export const scoringCourses = ({ setup, score, answer, ...others }: Story): Courses<ScoreTable> => ({
  ...others,
  length: 50,
  async begin(chance) {
    const device = createDevice()
    const round = chance.oneOf([1, 1, 2, 5])
    const byHand = chance.oneIn(2) ? ({ tracking: 'manual' } as const) : {}
    const fields = { round, maxRound: round, ...byHand, ...setup(chance) }
    const table: ScoreTable = {
      device,
      windows: [await openings[0](device, { fields })],
      entries: {},
      known: new Map(),
      answer,
    }
    await tapAndUpdateExpected(table, () => {})
    await vi.advanceTimersByTimeAsync(2 * WRITING_MS)
    return table
  },
  moves: [
    [16, score],
    [6, leadOn],
    [4, goBack],
    [2, changeTracker],
    [2, takeBack],
    [1, killApp],
    [1, otherWindow],
    [1, endBattle],
  ],
  clear({ windows }) {
    for (const { stop } of windows) stop()
  },
})
