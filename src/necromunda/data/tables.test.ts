/*
 * Pins down the rule tables with worked values: limits of characteristics, advances owed,
 * promotions, injury rolls, bottling out and skills. Some tests compare two sources that have to
 * agree, such as the skills with their reminders, or the wording of the reference page with the
 * constants used in play. A change to one of these tables usually needs a matching change in its
 * partner.
 */
import { expect, test } from 'vitest'
import { SKILL_WHEN } from '../battle/reminders'
import { advanceChoices } from './advances'
import * as campaign from './campaign'
import { ADVANCE_AT, advancesOwed, nextAdvanceAt, promotionDue } from './fighters'
import { injuryBand } from './injuries'
import { atMax, BLANK_PROFILE, crawlDistance, dashDistance, retreatDistance, stepStat } from './profile'
import { NECRO_ACTIONS, NECRO_CAMPAIGN } from './reference'
import { NECRO_SKILLS, SKILL_SETS, skillForTypedName } from './skills'
import { mayBottleOut } from './statuses'

test('each step up improves a characteristic, which stays within its limits', () => {
  // Better means lower for WS, so 4 becomes 3, but higher for S, so 3 becomes 4. Sv is already at
  // its best at 3 and at its worst at 6, so neither step moves it.
  expect([stepStat('WS', 4, 1), stepStat('S', 3, 1), stepStat('Sv', 3, 1), stepStat('Sv', 6, -1)]).toEqual([
    3, 4, 3, 6,
  ])
  expect([stepStat('M', 12, 1), stepStat('W', 1, -1), atMax('WS', 2), atMax('Sv', 3)]).toEqual([
    12,
    1,
    true,
    true,
  ])
})

// The columns are XP, XP on joining, advances taken and advances owed. At 19 XP, joining with 9
// instead of 13 leaves two more thresholds to count. The last row shows that taking more than was
// earned gives 0, not a negative number.
test.each([
  ['a Ganger at 19 XP', 19, 13, 0, 1],
  ['recruited with 9 XP', 19, 9, 0, 3],
  ['with unknown XP when it joined', 4, undefined, 0, 1],
  ['with more advances than it earned', 4, 0, 3, 0],
])(
  'a fighter is owed the advances that it has earned since joining but not taken yet: %s',
  (_, xp, startXp, taken, owed) => {
    // `Array(taken)` has a length but no entries, so the count must depend on the length alone.
    expect(advancesOwed({ xp, startXp, advances: Array(taken) })).toBe(owed)
  },
)

test('there are twenty thresholds for advances, and two of them bring promotions', () => {
  // 229 is the last threshold: a fighter with 228 XP still has it ahead, and one with exactly 229
  // has nothing left to reach.
  expect([ADVANCE_AT.length, nextAdvanceAt(228), nextAdvanceAt(229)]).toEqual([20, 229, undefined])
  expect([promotionDue('prospect', 40), promotionDue('ganger', 37), promotionDue('leader', 99)]).toEqual([
    'specialist',
    'champion',
    undefined,
  ])
  expect(advanceChoices(7).map(({ from }) => from)).toEqual([2, 3, 5, 6, 7])
})

test('every roll of two dice gives an injury, and no other number does', () => {
  // Trying 0 to 99 covers numbers that dice can't show, such as 7, 20 or 67. They must give no
  // band.
  const rolls = Array.from({ length: 100 }, (_, d66) => d66).filter((d66) => injuryBand(d66))
  expect(rolls).toEqual(
    [1, 2, 3, 4, 5, 6].flatMap((tens) => [1, 2, 3, 4, 5, 6].map((one) => tens * 10 + one)),
  )
  // The rolls are in ascending order, so the last one without a state is the highest: each roll
  // from 31 up changes the fighter's state.
  expect(rolls.filter((d66) => !injuryBand(d66)!.state).at(-1)).toBe(26)
})

test('the gang may bottle out once a third of its crew, rounded up, has fallen', () => {
  const counts = [
    [7, 2],
    [7, 3],
    [6, 2],
    [0, 0],
  ] as const
  expect(counts.map(([crew, fallen]) => mayBottleOut(crew, fallen))).toEqual([false, true, true, false])
})

test('each skill has a moment for its reminder, and each set has its full number of skills', () => {
  // Comparing sorted ids catches both a skill without a reminder and a reminder without a skill.
  // `map` and the spread make new arrays, so sorting leaves the tables alone.
  expect(NECRO_SKILLS.map(({ id }) => id).sort()).toEqual([...SKILL_WHEN.keys()].sort())
  const counts = SKILL_SETS.map(({ id }) => NECRO_SKILLS.filter(({ set }) => set === id).length)
  expect(counts).toEqual([6, 6, 6, 6, 6, 6, 3])
  expect(NECRO_SKILLS.filter(({ summary }) => summary.length > 140)).toEqual([])
})

test('a typed name of a skill in the table is stored as that skill', () => {
  // Case, "&" for "and" and a space for a hyphen make no difference. A name that isn't in the
  // table keeps its spelling after "custom:".
  expect(['Hit & Run', 'hit and run', 'Counter Attack', 'Hand of God'].map(skillForTypedName)).toEqual([
    'hit-and-run',
    'hit-and-run',
    'counter-attack',
    'custom:Hand of God',
  ])
})

test('the reference page shows the same numbers as the tables', () => {
  // Finds a line by a word in it, so rewording the reference text can fail this test although the
  // numbers still agree.
  const line = (word: string) => NECRO_CAMPAIGN.find((text) => text.includes(word))
  expect(line('doc costs')).toContain(`${campaign.docCost(0)} credits, and ${campaign.DOC_BONUS_FEE} more`)
  expect(line('Training')).toContain(
    `${campaign.TRAIN_XP} XP; working a territory brings ${campaign.WORK_INCOME}`,
  )
  expect(line('Training')).toContain(`at most ${campaign.WORK_INCOME_MAX} a cycle`)
  const champions = { role: 'champion', state: 'ready' } as const
  expect(
    campaign.tradingPoints([
      { ...champions, role: 'leader' },
      champions,
      { ...champions, state: 'recovery' },
    ]),
  ).toBe(3)
  expect([1, 2, 4, 5].map(campaign.captureFate)).toEqual(['dies', 'ransom', 'ransom', 'escapes'])
  expect([0, 1, 3].map((bonus) => campaign.docOutcome(1, bonus))).toEqual(['dies', 'lasting', 'recovers'])
  const action = (name: string) => NECRO_ACTIONS.find((row) => row.name === name)?.text
  const runner = { ...BLANK_PROFILE, M: 5, I: 3, S: 4 }
  expect([dashDistance(runner), dashDistance(runner, true)]).toEqual([8, 11])
  expect([retreatDistance(runner), crawlDistance(runner)]).toEqual([3, 4])
  expect([action('Retreat'), action('Crawl')]).toEqual([
    expect.stringContaining('its Initiative'),
    expect.stringContaining('its Strength'),
  ])
})
