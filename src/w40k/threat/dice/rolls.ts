import { woundThreshold } from '@/basics/dice'
import type { DefenderInput, Distribution, RerollMode, SlotProfile, WeaponInput } from '../records'
import { binomial, mapValues, mixture } from './distributions'

// The rolls of an attack: what each needs, and how likely each result is.

export interface RollOutcome {
  fail: number
  normal: number
  crit: number
}

/** The rules for a hit or wound roll. An unmodified result of `missBelow` or less always fails. */
export interface Roll {
  threshold: number
  modifier: number
  critical: number
  /** Every success is critical. */
  allCritical?: boolean
  reroll: RerollMode
  missBelow: number
}

/** Limits the sum of all modifiers to between -1 and +1. */
const clampMod = (modifier: number): number => Math.max(-1, Math.min(1, modifier))

function netMod(ofWeapon = 0, ofTarget = 0, ignoresDebuffs = false): number {
  return ignoresDebuffs ? Math.max(0, ofWeapon) + Math.max(0, ofTarget) : ofWeapon + ofTarget
}

const coverCounts = (weapon: WeaponInput, defender: DefenderInput): boolean =>
  weapon.kind === 'ranged' &&
  !weapon.ignoresCover &&
  !weapon.ignoreDebuffs &&
  Boolean(defender.cover || weapon.forcesCover)

export function skillNet(weapon: WeaponInput, defender: DefenderInput) {
  const cover = coverCounts(weapon, defender)
  const change = weapon.skillDelta ?? 0
  const raw = (weapon.ignoreDebuffs ? Math.max(0, change) : change) - (cover ? 1 : 0)
  return { raw, net: clampMod(raw), cover }
}

/** The skill after its modifiers and cover, such as 3 for 3+; null if the weapon hits automatically. */
export function effectiveSkill(weapon: WeaponInput, defender: DefenderInput): number | null {
  if (weapon.skill === null) return null
  return Math.max(2, weapon.skill - skillNet(weapon, defender).net)
}

export function rollNets(weapon: WeaponInput, defender: DefenderInput) {
  const ignoresHit = weapon.ignoreDebuffs || weapon.ignoreHitRollDebuffsOnly
  return {
    hit: clampMod(netMod(weapon.hitMod, defender.hitMod, ignoresHit)),
    wound: clampMod(netMod(weapon.woundMod, defender.woundMod, weapon.ignoreWoundDebuffs)),
  }
}

export function hitRoll(weapon: WeaponInput, defender: DefenderInput): Roll | null {
  const threshold = effectiveSkill(weapon, defender)
  if (threshold === null) return null
  return {
    threshold,
    modifier: rollNets(weapon, defender).hit,
    critical: weapon.critHitOn ?? 6,
    allCritical: weapon.allHitsCrit,
    reroll: weapon.rerollHit ?? 'none',
    missBelow: weapon.missOnUnmodBelow ?? 0,
  }
}

export const woundRoll = (weapon: WeaponInput, defender: DefenderInput): Roll => ({
  threshold: woundThreshold(weapon.strength, defender.toughness),
  modifier: rollNets(weapon, defender).wound,
  critical: weapon.critWoundOn ?? 6,
  allCritical: weapon.allWoundsCrit,
  reroll: weapon.rerollWound ?? 'none',
  missBelow: 0,
})

type Needs = Pick<Roll, 'threshold' | 'modifier' | 'critical' | 'allCritical' | 'missBelow'>

function resultOf(face: number, needs: Needs): keyof RollOutcome {
  const { threshold, modifier, critical, allCritical, missBelow } = needs
  if (face <= missBelow) return 'fail'
  if (face >= critical) return 'crit'
  const passes = face === 6 || (face > 1 && face + clampMod(modifier) >= threshold)
  if (!passes) return 'fail'
  return allCritical ? 'crit' : 'normal'
}

/** The lowest face that succeeds, or null. */
export function neededFace(threshold: number, modifier: number, critical = 6, missBelow = 0): number | null {
  const needs = { threshold, modifier, critical, missBelow }
  return [1, 2, 3, 4, 5, 6].find((face) => resultOf(face, needs) !== 'fail') ?? null
}

/**
 * The chances of a roll's results in three cases: the unit has no single-use re-roll, it has one and keeps it, or it
 * spends one on a failure.
 */
export interface RollOutcomes {
  plain: RollOutcome
  unspent: RollOutcome
  spent: RollOutcome
}

const share = (faces: RollOutcome, part: number): RollOutcome => ({
  fail: faces.fail * part,
  normal: faces.normal * part,
  crit: faces.crit * part,
})

export function rollOutcomes(roll: Roll): RollOutcomes {
  const faces: RollOutcome = { fail: 0, normal: 0, crit: 0 }
  for (let face = 1; face <= 6; face++) faces[resultOf(face, roll)]++
  const upTo = (face: number) => Math.min(faces.fail, face)
  const failuresAgain = { none: 0, ones: upTo(1), twos: upTo(2), failed: 6, noncrit: 6 }
  const again = Math.min(faces.fail, failuresAgain[roll.reroll])
  const normalAgain = roll.reroll === 'noncrit' ? faces.normal : 0
  const second = share(faces, (again + normalAgain) / 36)
  const stands = {
    normal: (faces.normal - normalAgain) / 6 + second.normal,
    crit: faces.crit / 6 + second.crit,
  }
  return {
    plain: { fail: (faces.fail - again) / 6 + second.fail, ...stands },
    unspent: { fail: second.fail, ...stands },
    spent: share(faces, (faces.fail - again) / 36),
  }
}

export function savesOfModel(defender: DefenderInput, slot: number): SlotProfile {
  const own = defender.perModel?.[slot]
  if (own) return own
  const { save, invuln = null, fnp = null, fnpMortalsOnly = false, fnpVsMortals = null } = defender
  return { save, invuln, fnp, fnpMortalsOnly, fnpVsMortals }
}

/** The value for one model. `values` has either one value for all models, or one for each. */
export const valueForModel = (
  values: number | readonly number[] | undefined,
  slot: number,
  none: number,
): number => (typeof values === 'object' ? (values[slot] ?? none) : (values ?? none))

const saveChance = (needed: number): number => (needed >= 7 ? 0 : (7 - Math.max(2, needed)) / 6)

function apAgainst(ap: number, { apWorsen = 0 }: DefenderInput): number {
  return apWorsen ? Math.min(0, ap + apWorsen) : ap
}

/** The armour save that this model needs against the weapon. */
export function armourSave(
  weapon: WeaponInput,
  defender: DefenderInput,
  slot: number,
  save: number,
  betterAp = 0,
): number {
  const modifier = (defender.saveMod ?? 0) + valueForModel(weapon.defSaveMod, slot, 0)
  return save - apAgainst(weapon.ap - betterAp, defender) - Math.min(1, modifier)
}

/** The chance that this model saves a wounding attack. */
export function savedChance(
  weapon: WeaponInput,
  defender: DefenderInput,
  slot: number,
  model: SlotProfile,
  betterAp = 0,
): number {
  const armour = armourSave(weapon, defender, slot, model.save, betterAp)
  return Math.max(saveChance(armour), saveChance(model.invuln ?? 7))
}

/** What is left of each attack's damage: halved, then reduced, then capped. */
export function mitigate(damage: Distribution, defender: DefenderInput): Distribution {
  const { damageHalve, damageMinus = 0, damageCap } = defender
  if (!damageHalve && !damageMinus && damageCap == null) return damage
  return mapValues(damage, (value) => {
    if (value === 0) return 0
    const halved = damageHalve ? Math.ceil(value / 2) : value
    return Math.min(damageCap ?? Number.POSITIVE_INFINITY, Math.max(1, halved - damageMinus))
  })
}

/** The damage that is left after Feel No Pain. `fnp`: the roll needed; 7 means none. */
export function thinFnp(damage: Distribution, fnp: number): Distribution {
  if (fnp >= 7) return damage
  return mixture(damage.map((p, value) => ({ p, d: p ? binomial(value, (fnp - 1) / 6) : [] })))
}

/** The best Feel No Pain rolls against an attack's damage and against mortal wounds; 7 stands for none. */
export function fnpAgainst(weapon: WeaponInput, slot: number, model: SlotProfile) {
  const own = model.fnp ?? 7
  const against = valueForModel(weapon.fnpAgainst, slot, 7)
  return {
    damage: Math.min(against, model.fnpMortalsOnly ? 7 : own),
    mortals: Math.min(against, own, model.fnpVsMortals ?? 7),
  }
}

type WithFnp = Partial<Pick<SlotProfile, 'fnp' | 'fnpMortalsOnly' | 'fnpVsMortals'>>

/** Adds a further Feel No Pain to those that a unit or model has. */
export function addFnp<T extends WithFnp>(owner: T, fnp: number, mortalsOnly = false): T {
  const general = Math.min(owner.fnpMortalsOnly ? 7 : (owner.fnp ?? 7), mortalsOnly ? 7 : fnp)
  const vsMortals = Math.min(owner.fnp ?? 7, owner.fnpVsMortals ?? 7, fnp)
  if (general >= 7) return { ...owner, fnp: vsMortals, fnpMortalsOnly: true, fnpVsMortals: null }
  const better = vsMortals < general ? vsMortals : null
  return { ...owner, fnp: general, fnpMortalsOnly: false, fnpVsMortals: better }
}
