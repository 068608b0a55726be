/*
 * Checks the rules behind the switches and figures of the screen: which situation flags exclude
 * each other, the budget for detachments, the rounding of results and the translation of rule
 * names. The functions under test take plain values, so only the translation test has to install
 * anything.
 */
import { expect, onTestFinished, test } from 'vitest'
import { contentKey, installContent } from '@/i18n/content'
import { installCatalog } from '@/i18n/tr'
import { exceedsDetachmentPoints, type SituationFlag, toggledDetachment, toggledSituation } from './patches'
import { attackMetricValue, chanceText, ruleSwitchText } from './texts'

/**
 * Turns "a b" into { a: true, b: true }. Splitting an empty text gives one empty string, which is
 * dropped, so '' stands for no flags at all.
 */
const flags = (text: string) =>
  Object.fromEntries(text.split(' ').flatMap((flag) => (flag ? [[flag, true]] : [])))

// Each row holds the tapped flag, the flags before and the flags after; their order doesn't
// matter. In the second row the tapped flag was already on, so the tap switches it off and takes
// the spotter with it.
test.each<[SituationFlag, string, string]>([
  ['fellBack', 'stationary engaged charged overwatch halfRange', 'halfRange fellBack'],
  ['noLineOfSight', 'noLineOfSight indirectSpotter', ''],
  ['engaged', 'beyond12 noLineOfSight indirectSpotter charged', 'charged engaged'],
  ['overwatch', 'stationary advanced defenderInCover', 'stationary overwatch defenderInCover'],
  ['stationary', 'advanced overwatch', 'stationary overwatch'],
])(
  'a tap on "%s" also switches off whatever no longer fits, if these were on before: %s',
  (flag, before, after) => {
    expect(toggledSituation(flags(before), flag)).toEqual(flags(after))
  },
)

test('the chosen detachments can’t cost more than three points together', () => {
  // "a" has no `dp` and counts as 1. Adding "c" to "a" and "b" would make 1 + 1 + 2 = 4 and is
  // refused, while "b" and "c" reach exactly 3 and are allowed.
  const offered = [{ name: 'a' }, { name: 'b', dp: 1 }, { name: 'c', dp: 2 }]
  const [a, , c] = offered
  expect(exceedsDetachmentPoints(['a', 'b'], c!, offered)).toBe(true)
  expect(toggledDetachment(['a', 'b'], c!, offered)).toBeUndefined()
  expect(toggledDetachment(['a', 'b'], a!, offered)).toEqual(['b'])
  expect(toggledDetachment(['b'], c!, offered)).toEqual(['b', 'c'])
})

test('chances and average results are rounded for the table', () => {
  // 0.0999 lies below the 10% threshold and keeps its decimal, so it rounds to "10.0%", while 0.1
  // gives "10%".
  expect([0.0999, 0.1, 1, 0.004, 0].map(chanceText)).toEqual(['10.0%', '10%', '100%', '0.4%', '0.0%'])
  // The highest result is the last index: 10 damage for 11 entries and 5 models for 6. The shares
  // are thus 2.5 / 10 and 2.4 / 5.
  const result = {
    effectiveDamage: new Array(11).fill(0),
    expEffectiveDamage: 2.5,
    modelsSlain: new Array(6).fill(0),
    expModelsSlain: 2.4,
    pUnitDestroyed: 0.25,
    perWeapon: [],
  }
  expect(attackMetricValue('slain', result)).toEqual({ figure: '2.4/5', share: 0.48 })
  expect(attackMetricValue('damage', result)).toEqual({ figure: '2.5', share: 0.25 })
  expect(attackMetricValue('wipe', result)).toEqual({ figure: '25%', share: 0.25 })
  expect(attackMetricValue('slain', null)).toEqual({ figure: '0.0', share: 0 })
})

test('a switch that turns a rule on or off shows the rule’s name as printed on the cards in the player’s language', () => {
  const words = {
    Psychic: 'Psionisch',
    'in cover': 'in Deckung',
    'Damaged: 1-4 Wounds Remaining': 'Beschädigt: 1-4 LP',
  }
  installCatalog('de', new Map())
  installContent({
    t: Object.fromEntries(Object.entries(words).map(([english, local]) => [contentKey(english), local])),
  })
  // The language is shared by the whole module, so it is put back even if the expectation below
  // fails.
  onTestFinished(() => {
    installCatalog('en', new Map())
    installContent(null)
  })
  const switches = {
    'Soul Sight (Psychic)': 'Soul Sight (Psionisch)',
    'Librarian: Soul Sight (Psychic)': 'Librarian: Soul Sight (Psionisch)',
    'dark pacts: in cover': 'Dark Pacts: in Deckung',
    'Damaged: 1-4 Wounds Remaining': 'Beschädigt: 1-4 LP',
  }
  expect(Object.keys(switches).map(ruleSwitchText)).toEqual(Object.values(switches))
})
