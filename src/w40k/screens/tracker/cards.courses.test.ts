/*
 * Plays random courses of scoring secondary cards and keeps its own table of the points to expect,
 * one entry per side, round and card. `score` picks a card and either opens its sheet, which
 * `answer` then fills in, or taps in the manual tracker through `enter`. Both ask `entered` what
 * the limits leave of the points and hand that to `tapAndUpdateExpected` along with the tap. The
 * `always` check compares the scored cards in the session with the table and checks each side's
 * capped total.
 */
import { expect, vi } from 'vitest'
import { shuffle } from '@/basics/shuffle'
import type { Side } from '@/battle/sides'
import { playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import type { BattleSession, ScoringTickCounts } from '@/w40k/battle/records'
import { cardTurnKey, scoringTicksOfCard } from '@/w40k/battle/rules/cards/scoringWindows'
import { secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { FREE_SECONDARY } from '@/w40k/battle/rules/cards/secondaryEvents'
import { maxPointsForCard, roundSecondaries } from '@/w40k/battle/rules/cards/secondaryRounds'
import { SECONDARY_MISSIONS } from '@/w40k/data/missions'
import type { TrackerSheetOf } from './automatic/flow/sheets'
import { cardScoringForm, pointsOfCard, storeCardScore } from './automatic/scores/cardForm'
import { submitPrimaryScore } from './automatic/scores/primaryScoringForm'
import { scoringActions } from './scoring/scoringActions'
import {
  effectiveTicks,
  pointsOfForm,
  type ScoringForm,
  secondaryForm,
  shownTicks,
} from './scoring/scoringForm'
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
  sum,
  tapAndUpdateExpected,
  tapRandomLine,
} from './testing'

// The backend becomes an empty object. `onAppActivity` still returns a function, so code that
// calls the result to clean up keeps working.
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))

/** Fixed missions, with the most points that each can give in a round. */
const FIXED: Record<string, number> = {
  'A Grievous Blow': 15,
  Assassination: 15,
  'Engage on All Fronts': 4,
  Outflank: 5,
}
/**
 * Stands for a card without an entry and is also written to clear one. Its empty `turns` means
 * that the split by turn is known, whereas an undefined `turns` means that a limit has made it
 * unknown.
 */
const NOTHING: ScoreEntry = { lines: {}, vp: 0, turns: {} }

interface Card {
  side: Side
  round: number
  name: string
}

/**
 * Gives keys such as `me|2|Outflank`. `roomFor` splits them at the bar, and the final check finds
 * a side by the start of the key, so the side must stay first and names must not contain a bar.
 */
const keyOf = ({ side, round, name }: Card) => [side, round, name].join('|')
const entryOf = ({ entries }: ScoreTable, card: Card) => entries[keyOf(card)] ?? NOTHING
const isFixed = ({ windows }: ScoreTable, { side, name }: Card) =>
  name !== FREE_SECONDARY && secondaryModeFor(windows[0]!.session, side) === 'fixed'

/** The points that the card can still score in its round. For a Fixed mission, its limit over the battle counts too. */
function roomFor(table: ScoreTable, card: Card): number {
  // Collects the side's other entries and leaves out the card itself, because a new score replaces
  // its old one. The round comes out of the key as text and must become a number before it is
  // compared.
  const others = Object.entries(table.entries).flatMap(([key, { vp }]) => {
    const [side, round, name] = key.split('|')
    return side === card.side && key !== keyOf(card) ? [{ round: Number(round), name, vp }] : []
  })
  const given = (counts: (other: (typeof others)[number]) => boolean) =>
    sum(others.filter(counts).map(({ vp }) => vp))
  const ofRound = table.windows[0]!.session.edition === '10e' ? 40 : 15
  // Example outside the 10e edition: a Fixed mission gave 15 in round 1, and other cards gave 12
  // in round 2. In round 2 the round leaves 15 - 12 = 3 and the mission leaves 20 - 15 = 5, so the
  // room is 3.
  return Math.min(
    ofRound - given(({ round }) => round === card.round),
    isFixed(table, card) ? 20 - given(({ name }) => name === card.name) : ofRound,
  )
}

/**
 * A Fixed mission has to be listed in `FIXED`; otherwise the limit would be undefined and the sums
 * built on it would be NaN.
 */
const mostOf = (table: ScoreTable, card: Card) =>
  card.name === FREE_SECONDARY ? 40 : isFixed(table, card) ? FIXED[card.name]! : 5

/** The entries to expect once these points have been entered for the card. */
function entered(table: ScoreTable, card: Card, points: number, next: Omit<ScoreEntry, 'vp'>) {
  const key = keyOf(card)
  // Zero or fewer points clear the card. This is checked before the room, so a card can be cleared
  // even in a full round.
  if (points <= 0) return { [key]: NOTHING }
  const room = roomFor(table, card)
  // With no room left the tap is expected to change nothing, so an empty set of changes is
  // returned instead of a cleared entry.
  if (room <= 0) return {}
  const given = Math.min(points, mostOf(table, card))
  // The card's own limit cuts first, then the room. Seven points for `Engage on All Fronts` become
  // 4, and with room for 3 they end as 3. The split by turn is then unknown, since 3 is neither
  // the 7 entered nor the 4 allowed.
  const vp = Math.min(given, room)
  // The app keeps the points of each turn if none were cut, or if only the card's maximum cut them and all were ticked.
  const isKnown = vp === points || (vp === given && totalOf(next.lines) === points)
  // A drawn card scores only once in the battle, so this score clears the card's score in every other round.
  const elsewhere = isFixed(table, card) || card.name === FREE_SECONDARY ? [] : [1, 2, 3, 4, 5]
  // The cleared rounds include the card's own round, so its new entry must come last to win. A
  // score without `turns` is stored as `whole`, which later turns add to.
  return {
    ...Object.fromEntries(elsewhere.map((round) => [keyOf({ ...card, round }), NOTHING])),
    [key]: next.turns
      ? { ...next, vp, turns: isKnown ? next.turns : undefined }
      : { ...next, vp, whole: vp, turns: {} },
  }
}

const totalOf = (lines: ScoringLinePoints) => sum(Object.values(lines))

/**
 * Adds or, with a `sign` of -1, subtracts line by line. Lines that end at zero are dropped,
 * because `toEqual` would otherwise see a difference between a line worth 0 and no line.
 */
const add = (lines: ScoringLinePoints, others: ScoringLinePoints, sign = 1): ScoringLinePoints =>
  Object.fromEntries(
    Object.keys({ ...lines, ...others })
      .map((name) => [name, (lines[name] ?? 0) + sign * (others[name] ?? 0)] as const)
      .filter(([, vp]) => vp),
  )

/** Cuts the points of each line to those for five models, since no card counts more. */
function countable(form: ScoringForm, lines: ScoringLinePoints): ScoringLinePoints {
  // Ticks two lines five times each to learn what five models give. A line that isn't in this
  // result keeps its points.
  const most = linePointsOf(form, { '0-0': 5, '0-1': 5 })
  return Object.fromEntries(Object.entries(lines).map(([name, vp]) => [name, Math.min(most[name] ?? vp, vp)]))
}

/**
 * Makes one to three taps, each on the ticks that the tap before it left.
 */
function tapForm(form: ScoringForm, ticked: ScoringTickCounts, chance: RandomSource): ScoringTickCounts {
  let ticks = ticked
  for (let taps = 1 + chance.below(3); taps > 0; taps--) ticks = tapRandomLine(form, ticks, chance)
  return ticks
}

/**
 * Answers a card's sheet in one of several ways: dismiss it, correct the score directly, leave the
 * turn without points, or tick lines. Returns a text that tells which way was taken.
 */
async function answer(
  table: ScoreTable,
  sheet: TrackerSheetOf<'card'>,
  chance: RandomSource,
): Promise<string> {
  const { session, flow } = table.windows[0]!
  // Found if the sheet belongs to a due score at the end of a turn. It is undefined for a sheet
  // that `score` opened by itself, and this decides whether points are added to a turn or replace
  // the whole score.
  const asked = flow.data.getState().dueScores.find(({ id }) => id === sheet.due)
  const form = cardScoringForm(session, sheet, asked?.ended)
  const entry = entryOf(table, sheet)
  const key = keyOf(sheet)
  // Passes no changes to the table, so dismissing a sheet must leave the score as it was.
  const close = async () => {
    await tapAndUpdateExpected(table, () => flow.close())
    return `${key} is dismissed`
  }
  // This turn's ticks and the card's other points in the round must add up to its score.
  if (asked && form && entry.turns) expect(form.base + pointsOfForm(form, form.ticked)).toBe(entry.vp)
  // Dismiss the sheet if a limit has cut the card's earlier points, since it is then unknown how many each turn gave.
  if (!form || chance.oneIn(8) || (asked && !entry.turns)) return close()
  // `points` is the card's full score for the round. With ticks, the app is given what the ticks
  // are worth and the form's base separately, so its own sum is tested against the expected one.
  const score = async (points: number, next: Omit<ScoreEntry, 'vp'>, ticks?: ScoringTickCounts) => {
    // Worked out before the tap, while the table still holds the earlier entries from which the
    // room is computed.
    const after = entered(table, sheet, points, next)
    await tapAndUpdateExpected(
      table,
      ({ engine }) => {
        const now = ticks ? pointsOfForm(form, ticks) : points
        storeCardScore(engine, sheet, { base: form.base, points: now, ticks, ended: asked?.ended })
        flow.close()
      },
      after,
    )
    return `${key} ${asked?.ended ?? ''}: ${JSON.stringify(after)}`
  }
  // Sometimes corrects an existing score by entering a number. The number lies between 1 and the
  // smaller of the card's limit and the room, so nothing is cut and the entry must match it
  // exactly.
  if (!asked && entry.vp && chance.oneIn(2)) {
    const vp = 1 + chance.below(Math.min(mostOf(table, sheet), roomFor(table, sheet)))
    return score(vp, { lines: entry.lines })
  }
  /** Scores the end of a turn on top of what the card gave before. */
  const scoreTurn = (ended: Side, now: ScoringLinePoints, ticks: ScoringTickCounts) => {
    // `whole` holds points that belong to no turn, and `turns` the lines that each ended turn
    // gave.
    const { whole = 0, turns = {} } = entry
    // Replaces what this turn gave before, so answering twice for one turn doesn't count it twice.
    // With `whole` at 1, 2 points from one side's turn and 2 from the other's, the total is 5.
    const next = { ...turns, [ended]: now }
    return score(
      whole + sum(Object.values(next).map(totalOf)),
      { lines: add(add(entry.lines, turns[ended] ?? {}, -1), now), whole, turns: next },
      ticks,
    )
  }
  // Leaves the turn without points. If the card has more than its base, this turn has already
  // given some, and scoring it with no ticks takes them back. Otherwise the answer is only noted
  // and the entry stays.
  if (asked && chance.oneIn(4)) {
    if ((pointsOfCard(session, sheet) ?? 0) > form.base) return scoreTurn(asked.ended, {}, {})
    await tapAndUpdateExpected(table, ({ engine }) => {
      engine.noteAnswer(cardTurnKey(sheet, asked.ended))
      flow.close()
    })
    return `${key} keeps its points`
  }
  const ticks = effectiveTicks(form, tapForm(form, form.ticked, chance))
  // Ticks worth nothing are treated as a dismissal, since storing them would be a score of zero.
  if (!pointsOfForm(form, ticks)) return close()
  const lines = linePointsOf(form, ticks)
  // An answer for a turn is added to the card's other points. A sheet opened without a due score
  // replaces them with the total of the lines.
  return asked ? scoreTurn(asked.ended, lines, ticks) : score(totalOf(lines), { lines }, ticks)
}

/** Taps once on the sheet of a card in the manual tracker. */
async function enter(table: ScoreTable, card: Card, chance: RandomSource): Promise<string> {
  const { session, engine } = table.windows[0]!
  const { side, round, name } = card
  const byHand = scoringActions(engine, side, round)
  const entry = entryOf(table, card)
  // A card that isn't in the round's hand, or was discarded, has no row and so no form. It can
  // then only be changed in steps of points further down.
  const row = roundSecondaries(session, round, side).find((other) => other.name === name && !other.discarded)
  const form = row && secondaryForm(name, secondaryModeFor(session, side))
  if (form) {
    const ticked = scoringTicksOfCard(session, { ...row, ...card })
    // `shownTicks` may give back the very object it was passed. The next check relies on that
    // identity: only then must the ticks explain the entry, line by line up to five models, or
    // show no lines for a card without points.
    const shown = shownTicks(form, ticked, entry.vp, maxPointsForCard(session, side, round, name))
    if (shown === ticked)
      expect(linePointsOf(form, shown)).toEqual(entry.vp ? countable(form, entry.lines) : {})
    // Half of the taps on a card with a form go to a line. The others, and those on a card without
    // a form, change the points directly.
    if (chance.oneIn(2)) {
      // Some lines only count together with another line. Remove their ticks while that other line isn't ticked, or
      // they would add points as soon as a later turn ticks it.
      const ticks = effectiveTicks(form, tapRandomLine(form, shown, chance))
      const lines = linePointsOf(form, ticks)
      const after = entered(table, card, totalOf(lines), { lines })
      await tapAndUpdateExpected(table, () => byHand.tickSecondary(form, ticks, name), after)
      return JSON.stringify(after)
    }
  }
  // The steps are meant to cross the limits at both ends. A drawn card with 5 points goes to 20
  // and is cut back to 5, or goes to -10 and is cleared.
  const vp = entry.vp + chance.oneOf([-15, -1, 5, 15])
  const after = entered(table, card, vp, { lines: entry.lines })
  await tapAndUpdateExpected(table, () => byHand.secondary(name, vp), after)
  return JSON.stringify(after)
}

async function score(table: ScoreTable, chance: RandomSource) {
  const { session } = table.windows[0]!
  const place = randomSideAndRound(table, chance)
  const hand = roundSecondaries(session, place.round, place.side).filter(({ discarded }) => !discarded)
  // The free score is used when the hand is empty, and now and then otherwise.
  const isFree = !hand.length || chance.oneIn(8)
  const card = { ...place, name: isFree ? FREE_SECONDARY : chance.oneOf(hand).name }
  // Without the manual tracker a card is scored through its sheet. The free score is entered by
  // hand in either case.
  if (!isFree && !hasManualTracker(table)) {
    await tapAndUpdateExpected(table, ({ flow }) => flow.open({ kind: 'card', ...card }))
    return answerOpenSheets(table, chance, `the sheet of ${keyOf(card)}`)
  }
  const told = ['by hand']
  // Taps one to four times on the same card, so that later taps start from ticks and limits that
  // earlier ones left.
  for (let taps = 1 + chance.below(4); taps > 0; taps--) told.push(await enter(table, card, chance))
  return told.join('; ')
}

/**
 * One course in four plays the 10e edition with no further changes. In the others each side draws
 * its own mode, so a Fixed side can meet a tactical one.
 */
function setup(chance: RandomSource): Partial<BattleSession> {
  if (chance.oneIn(4)) return { edition: '10e' }
  const modes = SIDES.map(() => chance.oneOf(['fixed', 'tactical'] as const))
  // A Fixed side holds two missions from `FIXED` and has no deck. A tactical side starts with an
  // empty hand and a shuffled deck.
  const [mine, theirs] = modes.map((mode) =>
    mode === 'fixed'
      ? {
          hand: ['Assassination', chance.oneOf(['A Grievous Blow', 'Engage on All Fronts', 'Outflank'])],
          deck: [],
        }
      : { hand: [], deck: shuffle(SECONDARY_MISSIONS) },
  )
  return {
    primaryMission: 'Immovable Object',
    opponentPrimaryMission: 'Immovable Object',
    secondaryMode: modes[0],
    oppSecondaryMode: modes[1],
    secondaries: mine!.hand,
    deck: mine!.deck,
    oppSecondaries: theirs!.hand,
    oppDeck: theirs!.deck,
  }
}

playRandomCourses(
  'secondary cards give the points that were entered for them, in both trackers',
  scoringCourses({
    times: 20,
    setup,
    score,
    async answer(table, sheet, chance) {
      if (sheet.kind === 'card') return answer(table, sheet, chance)
      // Sheets of other kinds must not disturb the secondary scores. The primary sheet is
      // submitted with 0 points and the rest are closed, and the table gets no changes.
      await tapAndUpdateExpected(table, ({ engine, flow }) => {
        if (sheet.kind !== 'primary') return flow.close()
        submitPrimaryScore(flow, engine, { sheet, points: 0, ticks: {} })
      })
      return sheet.kind
    },
    always(table) {
      const { session } = table.windows[0]!
      // An event counts once it has a round in which it scored, unless it was discarded.
      const scored = session.secondaryEvents.filter(
        ({ roundScored, discarded }) => roundScored !== undefined && !discarded,
      )
      // Cleared entries stay in the table with 0 points but have no scored event to match, so they
      // are left out.
      const points = Object.entries(table.entries).filter(([, { vp }]) => vp)
      // The key uses the round in which the card scored, which can differ from the `round` that
      // its event carries.
      expect(
        Object.fromEntries(scored.map((card) => [keyOf({ ...card, round: card.roundScored! }), card.points])),
      ).toEqual(Object.fromEntries(points.map(([key, { vp }]) => [key, vp])))
      for (const side of SIDES) {
        const total = sum(points.map(([key, { vp }]) => (key.startsWith(side) ? vp : 0)))
        // The limit over the battle applies to the total and not to the cards. Outside the 10e
        // edition, four full rounds of 15 make 60 in the table but 45 in the session.
        expect(session[side].secondary).toBe(Math.min(session.edition === '10e' ? 40 : 45, total))
      }
    },
  }),
)
