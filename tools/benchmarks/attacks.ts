/*
 * Times resolveAttacks on cases of growing weight, from one plain weapon to 180 attacks with dice
 * damage. The builders below supply a plain weapon and a defender, and each case changes only what
 * it is about. The cases run in order when the module is loaded.
 */
import { constant, parseDice } from '@/w40k/threat/dice/distributions'
import { resolveAttacks } from '@/w40k/threat/dice/engine'
import type { DefenderInput, WeaponInput } from '@/w40k/threat/records'
import { timeEach } from './time'

const weapon = (fields: Partial<WeaponInput>): WeaponInput => ({
  name: 'gun',
  count: 10,
  attacks: constant(2),
  skill: 3,
  strength: 4,
  ap: -1,
  damage: constant(1),
  kind: 'ranged',
  ...fields,
})
/**
 * The wound track has one entry for each model, so unit(5, 2) gives [2, 2, 2, 2, 2].
 */
const unit = (models: number, wounds: number): DefenderInput => ({
  toughness: 4,
  save: 3,
  woundTrack: new Array<number>(models).fill(wounds),
})
const storm = { lethal: true, sustained: constant(1) }
const three = [
  weapon(storm),
  weapon({ count: 2, damage: constant(2), ...storm }),
  weapon({ count: 1, attacks: parseDice('D6'), strength: 8, damage: parseDice('D3'), ...storm }),
]
/**
 * Two separate re-rolls: one for hit rolls only, the other to be spent on either a wound or a
 * damage roll.
 */
const rerollOne = [
  { id: 'hit', rolls: ['hit'] as const },
  { id: 'any', rolls: ['wound', 'damage'] as const },
]
/**
 * Twenty models with 9 attacks each make the 180 attacks, before any that sustained hits add.
 */
const worst = weapon({
  count: 20,
  attacks: constant(9),
  damage: parseDice('D6'),
  lethal: true,
  devastating: true,
  sustained: constant(2),
})

timeEach('One weapon of ten models against five', 500, () => resolveAttacks([weapon({})], unit(5, 2)))
timeEach('Three weapons with lethal and sustained hits against ten', 200, () =>
  resolveAttacks(three, unit(10, 2)),
)
timeEach('The same with two shared re-rolls', 20, () =>
  resolveAttacks(
    three.map((row) => ({ ...row, rerollOne })),
    unit(10, 2),
  ),
)
timeEach('180 attacks against 60 wounds', 5, () => resolveAttacks([worst], unit(20, 3)))
// The total of 60 wounds equals that of the case above, 20 models with 3 each, so the two differ
// only in how the wounds are spread.
timeEach('180 attacks against one model with 60 wounds', 5, () => resolveAttacks([worst], unit(1, 60)))
