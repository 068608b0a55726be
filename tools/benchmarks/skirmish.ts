// Measures single calculations in the simulators of Kill Team and Necromunda, which play out 5,000 or 8,000 attacks.

import { simulateFight, simulateShoot } from '@/killteam/threat/simulation'
import { parseWeaponRules } from '@/killteam/threat/weaponRules'
import { simulateNecroAttack } from '@/necromunda/threat/simulation'
import { timeEach } from './time'

/**
 * Sets up one plain weapon and one target, then hands timeEach a function for each simulation. The
 * Kill Team cases spread these shared objects and override single fields, so changing the weapon
 * shifts all three of their figures; the Necromunda case has its own numbers.
 */
const TURNS = 20
const gun = { atk: 5, hit: '3+', dmg: '3/4', rules: parseWeaponRules('') }
const target = { save: '3+', wounds: 12 }

timeEach('A shot', TURNS, () => simulateShoot({ ...gun, ...target }))
// The later rules key replaces the empty one from the weapon. Parsing happens inside the callback,
// so it is repeated with each call.
timeEach('A shot with many rules', TURNS, () =>
  simulateShoot({
    ...gun,
    ...target,
    rules: parseWeaponRules('Balanced, Ceaseless, Rending, Punishing, Piercing Crits 1, Devastating 2, Hot'),
    cover: true,
    dr: [{ by: 1, min: 3, first: true }],
    defenceRerolls: { one: 1 },
  }),
)
timeEach('A fight', TURNS, () =>
  simulateFight({ ...gun, wounds: 14 }, { ...gun, atk: 4, dmg: '4/5', wounds: 12 }),
)
timeEach('12 attacks in Necromunda', TURNS, () =>
  simulateNecroAttack({
    attacks: 12,
    skill: 3,
    strength: 4,
    ap: 1,
    lethality: 2,
    damage: 1,
    hitMod: 0,
    rerollMisses: true,
    toughness: 4,
    wounds: 3,
    save: 5,
    saveBonus: 0,
  }),
)
