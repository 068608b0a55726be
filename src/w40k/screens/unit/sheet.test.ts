/*
 * Tests the helpers around a datasheet: font sizes of figures, links, choices made in battle,
 * rules used once per army, and the rules of allied units. Most of them use real faction data, so
 * they depend on the names and wording of those units and rules. Where a helper needs a battle or
 * a whole sheet, the test passes an object with just some of the fields and casts it.
 */
import { expect, test } from 'vitest'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import { table } from '@/w40k/battle/engine/testing'
import { myList } from '@/w40k/battle/testing'
import { getFactionData, getUnit } from '@/w40k/data/registry'
import { deriveUnitView } from '@/w40k/datasheets/derived/unitView'
import type { RosterUnit } from '@/w40k/lists/records'
import { battleChoicesIn, datasheetBattleData } from './datasheetBattleData'
import { figureRoom, fittedFigureSize } from './figures'
import { forceRuleRows, isRuleUsedByArmy, ruleRefs, type ShownDatasheet } from './sheet'
import { datasheetLink } from './sheetLinks'

// The columns are the text, the cell's width, the normal font size and the expected one. Undefined
// means that the normal size stays.
test.each([
  ['it fits already', '24"', 60, 19, undefined],
  ['before its cell is measured', 'D6+3', 0, 19, undefined],
  ['the largest size that fits', 'D6+3', 42, 19, 16],
  ['never too small to read', 'D6+3', 10, 19, 10],
  ['a line break at a space, if that is enough', 'Melee 12"', 60, 19, undefined],
])('a figure’s font size is adapted to the width of its cell: %s', (_, text, room, size, fitted) => {
  expect(fittedFigureSize(text, room, size)).toBe(fitted)
  // Shows that the result is the largest possible: at 16 the figure fits, at 17 it doesn't. The
  // minimum of 10 is exempt, since it is used even where the text is too wide.
  if (fitted && fitted > 10) {
    expect([fitted, fitted + 1].map((tried) => figureRoom(text, tried) <= room)).toEqual([true, false])
  }
})

test('a datasheet’s link has its faction and unit as separate, encoded parts; units created by the player have no link', () => {
  const link = (faction: string, unit: string) => datasheetLink(faction, unit, 'https://app.example')
  expect(link('orks', 'boyz')).toBe('https://app.example/d/orks/boyz')
  // A slash inside an id has to be encoded, or it would split one part of the path into two.
  expect(link('a/b', 'é c')).toBe('https://app.example/d/a%2Fb/%C3%A9%20c')
  expect([link('', 'boyz'), link('orks', 'crucible:1'), datasheetLink('orks', 'boyz', '')]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})

test('a choice that a unit’s own ability offers before the battle shows on datasheets', () => {
  const list = myList('imperial-agents', [{ name: 'Rogue Trader Entourage' }])
  const game = table({ rosterId: list.id, myFactionId: 'imperial-agents' }, list)
  // The choice is made through the game itself, so the test covers the way from the recorded
  // choice to the text on the sheet.
  const session = game.play('pickArmyChoice', 'Backroom Deals', 'Voidsmen-at-Arms')
  // Just a part of an engine. If `datasheetBattleData` comes to read another member, it has to be
  // added here, as the cast hides its absence from type checking.
  const engine = {
    session,
    destroyedUnits: { me: [], opponent: [] },
    spawnedUnits: [],
    activationRows: [],
    canMarkDestroyed: () => true,
  } as unknown as BattleEngine
  const { choices } = datasheetBattleData(
    { rosterId: list.id, uid: 'u1', battle: '1' } as never,
    engine,
    list,
  )
  expect(battleChoicesIn(choices)?.[0]?.text).toBe('Your Backroom Deals target is Voidsmen-at-Arms.')
})

test('a Waaagh! is marked as used for the whole army, not for single units', () => {
  const unit = getUnit('11e', 'orks', 'boyz')!
  const text = getFactionData('11e', 'orks')!.armyRules!.find(({ name }) => name === 'Waaagh!')!.description
  // The chosen option gets the army rule's own text. Since the limit is recognised from the text,
  // both the rule and the option must count as used by the army.
  const battleChoices = [{ rule: 'Waaagh!', option: 'War Cry', text }]
  const { abilityRows } = deriveUnitView({ edition: '11e', factionId: 'orks', unit, battleChoices })
  expect(abilityRows.filter(isRuleUsedByArmy).map(({ name }) => name)).toEqual(['Waaagh!', 'War Cry'])
})

// The third rule has a limit for each unit, not for the army. The last fails by its band alone,
// whatever its text says.
test.each([
  ['Detachment', 'rules', 'Once per battle, in your Command phase, you can declare this threat.', true],
  ['Detachment', 'rules', 'You can choose one of the following, each only once per battle.', true],
  ['Detachment', 'rules', 'Once per battle for each unit, this unit can choose anew.', false],
  ['Active', 'own', 'Once per battle round, one unit from your army with this ability can use it.', false],
] as const)(
  'a rule’s text tells whether the whole army shares one use of it: %s, %s, %s',
  (tag, band, description, byArmy) => {
    // Only `tag`, `band` and `description` matter to the function; the other fields just complete
    // the row.
    expect(isRuleUsedByArmy({ key: '', name: '', memberIdx: 0, tag, band, description })).toBe(byArmy)
  },
)

// Each row gives the ally's faction, its unit, the army that takes it, that army's detachment and
// the ally's army rule.
test.each([
  ['imperial-knights', 'Armiger Warglaive', 'adepta-sororitas', 'Hallowed Martyrs', 'Code Chivalric'],
  ['chaos-space-marines', 'Cultist Mob', 'chaos-knights', 'Iconoclast Fiefdom', 'Dark Pacts'],
  ['adeptus-mechanicus', 'Skitarii Rangers', 'imperial-knights', 'Questor Forgepact', 'Doctrina Imperatives'],
])(
  'the sheet of an ally from %s shows no army rule of its own faction',
  (ally, name, army, detachment, rule) => {
    const unit = getFactionData('11e', ally)!.units.find((each) => each.name === name)!
    // Lists where the rule shows up for the unit in an army of the given faction. `more` can mark
    // the unit as an ally.
    const told = (factionId: string, more: Partial<RosterUnit> = {}) => {
      const list = {
        ...myList(factionId, [{ name, unitId: unit.id, ...more }]),
        detachmentNames: [detachment],
      }
      const place = { edition: '11e', factionId: ally, unit } as const
      const view = deriveUnitView({ ...place, roster: list, rosterUnit: list.units[0] })
      // Holds what `forceRuleRows` and `ruleRefs` read, and nothing about battle or ownership.
      const sheet = { ...place, list, view } as unknown as ShownDatasheet
      return [...forceRuleRows(sheet).map((row) => row.name), ...ruleRefs(sheet)].filter(
        (row) => row === rule,
      )
    }
    // In its own faction's army the rule appears twice, once as a row and once as a reference.
    // This proves that the name is right, so the empty result for the ally can't come from a
    // misspelling.
    expect([told(ally), told(army, { alliedFactionId: ally })]).toEqual([[rule, rule], []])
  },
)
