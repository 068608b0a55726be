/*
 * Runs pasted text through parsing and matching together, then checks the army's resulting header
 * fields.
 */
import { expect, test } from 'vitest'
import { parseArmyInLanguage } from './language/parseInLanguage'
import { matchArmy } from './matchArmy'

test('a first unit with dashes and points isn’t taken for the title', () => {
  // Doubled, the first price (150) stays below the units' total of 220, so parseListForge discards
  // the title reading.
  const text = 'Warboss – mega armour – Warlord – 75 pts\nBoyz – 85 pts\nTrukk – 60 pts'
  const { army } = parseArmyInLanguage(text, 'en', undefined, '11e')
  expect(matchArmy(army, '11e')).toMatchObject({ name: 'Orks', factionId: 'orks', pointsLimit: 2000 })
})
