import { woundThreshold } from '@/basics/dice'
import { seededRandom } from '@/basics/seededRandom'
import type { NecroFighter, NecroWeapon } from '../lists/records'

// Simulates an attack thousands of times. The random seed is derived from the inputs, so that the same attack always
// shows the same figures.

export interface NecroAttack {
  attacks: number
  /** The number to roll: 4 stands for "4+". */
  skill: number
  strength: number
  /** Armour piercing: 1 stands for "-1". */
  ap: number
  /** Number of Injury dice that are rolled when the target drops to 0 wounds. */
  lethality: number
  damage: number
}

/** The number behind a weapon's printed characteristic, such as "S+2", "-1" or "4+". */
export function printedNumber(text: string | undefined, strength: number, fallback: number): number {
  const printed = text?.trim() ?? ''
  const ofBearer = /^s(?:\s*([+-])\s*(\d+))?$/i.exec(printed)
  if (ofBearer) return strength + Number(`${ofBearer[1] ?? ''}${ofBearer[2] ?? 0}`)
  const value = Number.parseInt(printed, 10)
  return Number.isNaN(value) ? fallback : value
}

/** The values of an attack, such as its strength and damage, read from the profiles of the fighter and the weapon. */
export function necroAttackBase(fighter?: NecroFighter, weapon?: NecroWeapon): NecroAttack {
  const stats = fighter?.profile
  const strength = stats?.S ?? 3
  const melee = weapon?.melee ?? false
  return {
    attacks: melee ? (stats?.A ?? 1) : 1,
    skill: (melee ? stats?.WS : stats?.BS) ?? 4,
    strength: printedNumber(weapon?.s, strength, strength),
    ap: Math.abs(printedNumber(weapon?.ap, 0, 0)),
    lethality: printedNumber(weapon?.l, 0, 1),
    damage: Number(/damage\s*\((\d+)\)/i.exec(weapon?.traits ?? '')?.[1] ?? 1),
  }
}

export interface NecroAttackInput extends NecroAttack {
  hitMod: number
  /** Whether failed hit rolls are re-rolled, as with Hatred. */
  rerollMisses: boolean
  toughness: number
  wounds: number
  /** 7 or more means no save. */
  save: number
  /** Bonus to the save, for example from cover or range. */
  saveBonus: number
  runs?: number
}

export interface NecroAttackOdds {
  /** Chance of at least one hit. `pWound` is the chance of at least one wound that isn't saved. */
  pHit: number
  pWound: number
  avgWoundsLost: number
  pStanding: number
  pInjured: number
  pSerious: number
  pOoa: number
}

const RUNS = 8000

/** Limits numbers of dice from share codes and free text, which may be huge. */
const MOST_DICE = 100

export function simulateNecroAttack(input: NecroAttackInput): NecroAttackOdds {
  const { strength, toughness, wounds, rerollMisses, runs = RUNS } = input
  const random = seededRandom(1260 + 11 * input.attacks + 7 * strength + 5 * toughness + wounds)
  const attacks = Math.min(MOST_DICE, input.attacks)
  const lethality = Math.max(1, Math.min(MOST_DICE, input.lethality))
  const damage = Math.max(1, input.damage)
  // Dice are rolled as `random() * 6`: a 1 is any number below 1, so "4+" means at least 3. A 1 always misses and a 6
  // always hits; a save of 1 or 2 always fails.
  const hitOn = Math.max(2, Math.min(6, input.skill - input.hitMod)) - 1
  const woundOn = woundThreshold(strength, toughness) - 1
  const saveTarget = input.save + input.ap - input.saveBonus
  const saveOn = saveTarget > 6 ? 6 : Math.max(3, saveTarget) - 1
  const ended = [0, 0, 0, 0]
  let hitRuns = 0
  let woundRuns = 0
  let lost = 0
  for (let run = 0; run < runs; run++) {
    let left = wounds
    let worst = 0
    let hit = false
    let wounded = false
    for (let attack = 0; attack < attacks && worst < 3; attack++) {
      if (random() * 6 < hitOn && !(rerollMisses && random() * 6 >= hitOn)) continue
      hit = true
      if (random() * 6 < woundOn || random() * 6 >= saveOn) continue
      wounded = true
      const taken = Math.min(left, damage)
      lost += taken
      left -= taken
      if (left > 0) continue
      for (let die = 0; die < lethality; die++) {
        const face = random() * 6
        // Injury dice (`face` counts from 0): a 1 means Out of Action, 2 to 4 Seriously Injured, 5 or 6 Injured.
        const outcome = face < 1 ? 3 : face < 4 ? 2 : 1
        if (outcome > worst) worst = outcome
      }
    }
    if (hit) hitRuns++
    if (wounded) woundRuns++
    ended[worst]!++
  }
  const [pStanding, pInjured, pSerious, pOoa] = ended.map((count) => count / runs)
  return {
    pHit: hitRuns / runs,
    pWound: woundRuns / runs,
    avgWoundsLost: lost / runs,
    pStanding: pStanding!,
    pInjured: pInjured!,
    pSerious: pSerious!,
    pOoa: pOoa!,
  }
}
