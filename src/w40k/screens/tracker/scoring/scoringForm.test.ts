/*
 * Checks how scoring forms are built from card and mission names, and how ticks turn into points
 * and back. Ticks are counts under keys of the form "block-line", both from 0, so '1-0' is the
 * first line of the second block. The expected numbers come from the real cards and missions, so a
 * change to their data can break a test as well as a change to the logic.
 */
import { expect, test } from 'vitest'
import {
  effectiveTicks,
  pickLine,
  pointsOfForm,
  primaryRoundForm,
  secondaryForm,
  shownTicks,
  tickLine,
} from './scoringForm'

/**
 * The `!` keeps the tests short; it is right only for names that have a form.
 */
const form = (name: string, mode: 'tactical' | 'fixed' = 'tactical') => secondaryForm(name, mode)!

// After the label come the card, the mode, whether the first block holds alternatives, the cap,
// and how often each line of that block may count.
test.each([
  ['alternatives', 'Centre Ground', 'tactical', true, 5, [1, 1]],
  ['items up to a cap', 'No Prisoners', 'tactical', false, 5, [3]],
  ['lines that add up', 'Assassination', 'tactical', false, 5, [1, 1]],
  ['two counters', 'Assassination', 'fixed', false, 15, [5, 5]],
  ['no fixed side', 'Display of Might', 'fixed', true, 5, [1, 1]],
] as const)('a card’s scoring becomes the right form: %s', (_, name, mode, alt, cap, most) => {
  const { blocks, ...rest } = form(name, mode)
  expect(blocks[0]?.alt).toBe(alt)
  expect(rest.cap).toBe(cap)
  // 99 is far above what any of these lines allows, so what remains is each line's own maximum.
  // For a card with one line, '0-1' matches nothing, and only the lines of the form are compared.
  const counts = effectiveTicks({ blocks, ...rest }, { '0-0': 99, '0-1': 99 })
  expect(blocks[0]?.lines.map((_, line) => counts[`0-${line}`])).toEqual(most)
})

test('on a mission card, a line with extra points can’t count more often than the line that it adds to', () => {
  // The extra line is ticked twice but counts once, because the line that it adds to is ticked
  // once.
  expect(pointsOfForm(form('Assassination', 'fixed'), { '0-0': 1, '0-1': 2 })).toBe(4)
  const stronghold = (home: number) => pointsOfForm(form('Defend Stronghold'), { '0-0': home, '0-1': 1 })
  expect([stronghold(1), stronghold(0)]).toEqual([5, 0])
  const dominance = primaryRoundForm('Battlefield Dominance', 3)!
  const points = (held: number, others: number) => pointsOfForm(dominance, { '0-0': held, '0-1': others })
  // One held objective gives 3 however many extras are ticked, three with two extras give 13, and
  // without a held one the extras give nothing.
  expect([points(1, 3), points(3, 2), points(0, 3)]).toEqual([3, 13, 0])
})

test('a card that scores in both turns offers only the lines of the turn that has ended', () => {
  const points = (ended: 'own' | 'opponent') =>
    secondaryForm('Display of Might', 'tactical', ended)?.blocks[0]?.lines.map(({ vp }) => vp)
  // After the side's own turn the line worth 2 is left, after the opponent's the one worth 5.
  expect([points('own'), points('opponent')]).toEqual([[2], [5]])
})

test('a card shows its stored ticks if they match its score, and otherwise what the score implies', () => {
  const card = form('No Prisoners')
  const counted = { '0-0': 3 }
  expect(pointsOfForm(card, counted)).toBe(5)
  // 5 is what three ticks score, so they are kept. 4 doesn't match and is read as two ticks, while
  // 1 is too little for even one.
  expect([5, 4, 1, 0].map((score) => shownTicks(card, counted, score)['0-0'])).toEqual([3, 2, 0, 0])
  // The last argument limits what the stored ticks can score. With a limit of 3 they give exactly
  // 3 and are kept; with 5 they would give 5, so the score of 3 is read as one tick.
  expect([3, 5].map((most) => shownTicks(card, counted, 3, most)['0-0'])).toEqual([3, 1])
  expect(shownTicks(form('Centre Ground'), {}, 3)).toEqual({ '0-0': 1, '0-1': 0 })
  expect(shownTicks(form('Assassination', 'fixed'), counted, 3)).toBe(counted)
})

test('only one of several alternatives can be ticked, and a second tap clears it', () => {
  const mission = primaryRoundForm('Purge and Secure', 2)!
  const first = pickLine(mission, { '1-0': 2 }, 0, 0)
  // Picking writes 0 to the other line of the block, but leaves the count in the second block
  // alone.
  expect(first).toEqual({ '0-0': 1, '0-1': 0, '1-0': 2 })
  expect(pickLine(mission, first, 0, 1)).toEqual({ '0-0': 0, '0-1': 1, '1-0': 2 })
  expect(pickLine(mission, first, 0, 0)).toEqual({ '0-0': 0, '0-1': 0, '1-0': 2 })
  // 3 for the picked alternative, and two ticks at 4 each from the other block: 11.
  expect(pointsOfForm(mission, first)).toBe(3 + 2 * 4)
})

test('only points for the end of the battle can go beyond a round’s cap', () => {
  // The last round alone doesn't raise the cap: in round 5 one mission goes from 15 to 45, while
  // another stays at 15.
  const caps = [4, 5].map((round) => primaryRoundForm('Inescapable Dominion', round)?.cap)
  expect([...caps, primaryRoundForm('Immovable Object', 5)?.cap]).toEqual([15, 45, 15])
  // The round's own lines stop at 15, and the 5 for the end of the battle come on top.
  expect(pointsOfForm(primaryRoundForm('Gather Intel', 5)!, { '0-0': 1, '1-0': 2, '2-0': 1 })).toBe(15 + 5)
  // Names without a form must give undefined. 'constructor' is among them because plain objects
  // inherit a property of that name, which a careless lookup would find.
  expect([
    primaryRoundForm('', 1),
    primaryRoundForm('constructor', 1),
    secondaryForm('Nothing', 'fixed'),
  ]).toEqual([undefined, undefined, undefined])
})

test('ticking the line for two objectives also ticks the line for one', () => {
  const mission = primaryRoundForm('Prepare the Way', 2)!
  const [home, one, two] = ['0-0', '1-0', '1-1']
  const both = tickLine(mission, { [home]: 1 }, 1, 1)
  expect([both, pointsOfForm(mission, both)]).toEqual([{ [home]: 1, [one]: 1, [two]: 1 }, 15])
  // Clearing the line for two keeps the line for one, since one objective can still be held.
  expect(tickLine(mission, both, 1, 1)).toEqual({ [home]: 1, [one]: 1, [two]: 0 })
  // Clearing the line for one clears both, as two can't be held without one.
  expect(tickLine(mission, both, 1, 0)).toEqual({ [home]: 1, [one]: 0, [two]: 0 })

  const campaign = primaryRoundForm('Expansionary Campaign', 3)!
  // Starting with no ticks, a single tap on the second line is worth 10, including the line that
  // gets ticked with it.
  expect(pointsOfForm(campaign, tickLine(campaign, {}, 0, 1))).toBe(10)
})
