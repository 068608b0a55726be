/*
 * Plays random courses of primary scoring and compares the battle with a simple model of what was
 * entered. The model is the table's `entries`: for each side and round, the points of each line
 * and the total. A step either opens the sheet for a whole round and answers it, or taps in the
 * manual tracker, and each change of the battle goes together with its expected entry. The totals
 * are then checked against the model, with the battle's limit applied.
 */
import { expect, vi } from 'vitest'
import type { Side } from '@/battle/sides'
import { playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import type { BattleSession } from '@/w40k/battle/records'
import { missionOf } from '@/w40k/battle/rules/cards/primaryMissions'
import { primaryTicksInRound } from '@/w40k/battle/rules/cards/primaryWindows'
import missions from '@/w40k/data/primaryMissions.json'
import { patrolBoxes } from '@/w40k/lists/formats/patrolBoxes'
import type { TrackerSheetOf } from './automatic/flow/sheets'
import { primaryScoringForm, submitPrimaryScore, tickedPoints } from './automatic/scores/primaryScoringForm'
import { wholeRoundSheet, withoutDueScore } from './automatic/scores/queue'
import { scoringActions } from './scoring/scoringActions'
import { primaryRoundForm } from './scoring/scoringForm'
import {
  answerOpenSheets,
  hasManualTracker,
  linePointsOf,
  randomSideAndRound,
  type ScoreEntry,
  type ScoreTable,
  type ScoringLinePoints,
  SIDES,
  scoringCourses,
  scoringLineNamesOf,
  sum,
  tapAndUpdateExpected,
  tapRandomLine,
} from './testing'

vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))

const ROUNDS = [1, 2, 3, 4, 5]
const NOTHING: ScoreEntry = { lines: {}, vp: 0 }

const keyOf = (side: Side, round: number) => `${side} ${round}`
/**
 * A round without an entry counts as nothing entered.
 */
const entryOf = ({ entries }: ScoreTable, side: Side, round: number) => entries[keyOf(side, round)] ?? NOTHING

/** Points of a round. Those for the end of the battle come on top of the round's cap. */
function pointsOf(lines: ScoringLinePoints): number {
  // Lines are told apart by name alone: those starting with "End of" go into the second sum.
  const given = (atEnd: boolean) =>
    sum(Object.entries(lines).map(([name, vp]) => (name.startsWith('End of') === atEnd ? vp : 0)))
  // Lines of 10 and 8 with 5 for the end of the battle give min(15, 18) + 5 = 20.
  return Math.min(15, given(false)) + given(true)
}

const limitOf = ({ edition }: BattleSession) => (edition === '10e' ? 50 : 45)

/** The points of each round that count within the battle's limit. */
function counted(table: ScoreTable, side: Side): number[] {
  // Earlier rounds use up the limit first. With a limit of 45, rounds of 15, 15, 10 and 10 count
  // as 15, 15, 10 and 5, and a fifth counts as 0. The table keeps the full points, so lowering an
  // early round lets later ones count again.
  let left = limitOf(table.windows[0]!.session)
  return ROUNDS.map((round) => {
    const vp = Math.min(left, entryOf(table, side, round).vp)
    left -= vp
    return vp
  })
}

/**
 * Answers one primary sheet in a random way and returns a text that tells what was done. The
 * branches go from dismissing to typing a number to ticking lines, and each updates the expected
 * entry to match.
 */
async function answer(
  table: ScoreTable,
  sheet: TrackerSheetOf<'primary'>,
  chance: RandomSource,
): Promise<string> {
  const { side, round, window, adjust, due } = sheet
  const { session } = table.windows[0]!
  const form = primaryScoringForm(session, sheet)
  const key = keyOf(side, round)
  const entry = entryOf(table, side, round)
  // Submits the sheet and records `next` as the round's expected entry in the same step.
  const put = async (points: number, next: ScoreEntry, ticks = {}) => {
    await tapAndUpdateExpected(
      table,
      ({ flow, engine }) => submitPrimaryScore(flow, engine, { sheet, points, ticks }),
      {
        [key]: next,
      },
    )
    return `${key} ${window}: ${JSON.stringify(next)}`
  }
  // Dismissing passes no expected change, so the entry must stay as it was.
  if (chance.oneIn(8)) {
    await tapAndUpdateExpected(table, ({ flow }) => flow.close())
    return `${key} ${window} is dismissed`
  }
  // A number is typed here. Zero clears the lines too, while any other number leaves them and
  // replaces only the total, so the two can disagree from then on.
  if (adjust || !form.blocks.length) {
    const vp = chance.oneIn(2) ? counted(table, side)[round - 1]! : chance.below(form.roundCap + 1)
    return put(vp, vp ? { ...entry, vp } : NOTHING)
  }
  // No points are left for this window, so the due score is dropped from the flow before closing
  // and nothing is submitted.
  if (window !== 'all' && !form.cap) {
    await tapAndUpdateExpected(table, ({ flow }) => {
      flow.change((now) => withoutDueScore(now, due))
      flow.close()
    })
    return `${key} has reached its limit`
  }
  // The sheet may show only part of the round's lines. The others are kept and merged in, or the
  // expected entry would lose points scored in another window.
  const shown = scoringLineNamesOf(form)
  const others = Object.entries(entry.lines).filter(([name]) => !shown.includes(name))
  const withOthers = (lines: ScoringLinePoints) => ({ ...Object.fromEntries(others), ...lines })
  let ticks = (window !== 'all' && session.ticks?.[`${round}|${side}|${window}`]) || {}
  // Before any tap, the stored ticks must give back exactly the lines expected so far.
  if (window !== 'all') expect(withOthers(linePointsOf(form, ticks))).toEqual(entry.lines)
  // Tick nothing if the round was entered as a number.
  const isTyped = window !== 'all' && entry.vp !== pointsOf(entry.lines)
  for (let taps = isTyped ? 0 : chance.below(5); taps > 0; taps--) ticks = tapRandomLine(form, ticks, chance)
  const lines = withOthers(linePointsOf(form, ticks))
  // With a typed total the ticks are submitted unchanged, and the expected entry stays as it is.
  return put(tickedPoints(form, ticks), isTyped ? entry : { lines, vp: pointsOf(lines) }, ticks)
}

/** Taps once on the sheet of a mission in the manual tracker. */
async function enter(table: ScoreTable, side: Side, round: number, chance: RandomSource): Promise<string> {
  // Three times out of four a line is tapped, if the mission has a form for the round; otherwise
  // the number is changed.
  const { session, engine } = table.windows[0]!
  const key = keyOf(side, round)
  const entry = entryOf(table, side, round)
  const form = primaryRoundForm(missionOf(session, side), round)
  const byHand = scoringActions(engine, side, round)
  const before = primaryTicksInRound(session, side, round)
  if (form) expect(linePointsOf(form, before)).toEqual(entry.lines)
  if (form && !chance.oneIn(4)) {
    const ticks = tapRandomLine(form, before, chance)
    const lines = linePointsOf(form, ticks)
    await tapAndUpdateExpected(table, () => byHand.tickPrimary(form, ticks), {
      [key]: { lines, vp: pointsOf(lines) },
    })
    return JSON.stringify(lines)
  }
  // Highest number accepted by hand: the whole limit in round 5, otherwise 50 in the 10e edition
  // and 15 elsewhere.
  const most = round === 5 ? limitOf(session) : session.edition === '10e' ? 50 : 15
  const shown = counted(table, side)[round - 1]!
  // Steps from the points that count and stays within 0 and `most`: 14 + 5 gives 15 where the most
  // is 15, and 3 − 5 gives 0.
  const vp = Math.min(most, Math.max(0, shown + chance.oneOf([-5, -1, 1, 5])))
  await tapAndUpdateExpected(table, () => byHand.primary(vp), { [key]: vp ? { ...entry, vp } : NOTHING })
  return String(vp)
}

async function score(table: ScoreTable, chance: RandomSource) {
  const { side, round } = randomSideAndRound(table, chance)
  // Without a manual tracker the sheet is opened with the points that count now, and
  // `answerOpenSheets` takes over. With one, several taps follow on the same side and round.
  if (!hasManualTracker(table)) {
    const vp = counted(table, side)[round - 1]!
    await tapAndUpdateExpected(table, ({ flow }) => flow.open(wholeRoundSheet(side, round, vp)))
    return answerOpenSheets(table, chance, `the primary sheet of ${keyOf(side, round)}`)
  }
  const told = [`${keyOf(side, round)} by hand`]
  for (let taps = 1 + chance.below(4); taps > 0; taps--) told.push(await enter(table, side, round, chance))
  return told.join('; ')
}

const names = missions.map(({ name }) => name)
const boxes = patrolBoxes().map(({ mission }) => mission.name)

playRandomCourses(
  'a primary mission gives the points that were entered for it, in both trackers',
  scoringCourses({
    times: 20,
    setup(chance) {
      // The plain format is listed twice to make it come up more often than each of the others.
      const [deck, format] = chance.oneOf([
        [names, {}],
        [names, {}],
        [names, { gameType: 'kotc' }],
        [boxes, { gameType: 'combat-patrol' }],
        [[''], { edition: '10e' }],
      ] as const)
      return { ...format, primaryMission: chance.oneOf(deck), opponentPrimaryMission: chance.oneOf(deck) }
    },
    score,
    // Sheets of other kinds are closed unanswered, as they aren't expected to change the primary
    // points.
    async answer(table, sheet, chance) {
      if (sheet.kind === 'primary') return answer(table, sheet, chance)
      await tapAndUpdateExpected(table, ({ flow }) => flow.close())
      return sheet.kind
    },
    // Checks both the points of each round and each side's total, so a total that isn't updated
    // along with its rounds fails too.
    always(table) {
      const { session } = table.windows[0]!
      for (const side of SIDES) {
        const points = counted(table, side)
        expect(ROUNDS.map((_, at) => session.primaryByRound[side][at] ?? 0)).toEqual(points)
        expect(session[side].primary).toBe(sum(points))
      }
    },
  }),
)
