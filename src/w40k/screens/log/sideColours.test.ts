/*
 * Checks the side colours for every faction in the list, with both armies of the same faction,
 * which is the hardest case for telling them apart.
 */
import { expect, test } from 'vitest'
import { contrastRatio, DARK_PANEL } from '@/theme/colour'
import { FactionList } from '@/theme/factionThemes'
import { accentsTooClose } from '@/theme/opponentAccent'
import type { BattleRecord } from '@/w40k/battle/records'
import { sideColours } from './sideColours'

test('scores have enough contrast on the dark panel in the colours of every faction', () => {
  // Collects each failing colour with its faction id, so a failed test lists them all at once. The
  // cast works because sideColours reads only these two ids.
  const faint = FactionList.flatMap(({ id }) => {
    const { tints, inks } = sideColours({ myFactionId: id, opponentFactionId: id } as BattleRecord)
    return [tints.me, tints.opponent, inks.me, inks.opponent]
      .filter((colour) => contrastRatio(colour, DARK_PANEL) < 4.5)
      .map((colour) => `${id} ${colour}`)
  })
  expect(faint).toEqual([])
})

test('two armies of one faction can be told apart in the report', () => {
  const alike = FactionList.filter(({ id }) => {
    const { inks } = sideColours({ myFactionId: id, opponentFactionId: id } as BattleRecord)
    return accentsTooClose(inks.me, inks.opponent)
  })
  expect(alike).toEqual([])
})
