/*
 * Works through lists of effects and returns changed copies of a weapon or a defender, leaving the
 * originals as they were. Attack and defence effects arrive in the same kind of list, and each
 * function skips those of the other side. Effects build on one another in list order, while
 * re-rolls of attacks and damage wait until the weapon's final distributions are known. A
 * distribution is an array in which the index is the result and the entry its probability.
 */
import { constant, mean, mixture, shift } from './dice/distributions'
import { addFnp } from './dice/rolls'
import {
  analyzeKeywords,
  applyKeywords,
  bestReroll,
  type KeywordSituation,
  withConditionalKeywords,
  withGainedKeywords,
} from './keywords'
import type {
  DefenderInput,
  Distribution,
  EffectSpec,
  ReRollToken,
  SlotProfile,
  WeaponInput,
} from './records'

// Applies effects to the weapons and the target that the engine reads, one after another.

const rerolled = (damage: Distribution, again: (value: number) => boolean): Distribution => {
  // The total probability of results that are rolled again. It becomes the weight of a full second
  // roll, while the first part keeps the other results at their original probability. For a D6
  // that re-rolls 1 to 3, the weight is 1/2: a 1 ends at 1/12 and a 4 at 1/6 + 1/12 = 1/4.
  const chance = damage.reduce((sum, p, value) => (again(value) ? sum + p : sum), 0)
  if (!chance) return damage
  return mixture([
    { p: 1, d: damage.map((p, value) => (again(value) ? 0 : p)) },
    { p: chance, d: damage },
  ])
}

/** Re-rolls everything below the average, be it damage or a number of attacks; the second roll stands. */
export function rerollBelowAverage(rolled: Distribution): Distribution {
  // Allow for rounding errors in the mean, or an average roll could count as a low one.
  const average = mean(rolled) - 1e-9
  return rerolled(rolled, (value) => value < average)
}

/** Re-rolls the lowest result: dice that show a 1. */
export function damageRerollOnes(damage: Distribution): Distribution {
  // With a single possible result there is nothing to gain from a re-roll, so fixed damage is
  // returned unchanged.
  const possible = damage.flatMap((p, value) => (p > 0 ? [value] : []))
  return possible.length < 2 ? damage : rerolled(damage, (value) => value === possible[0])
}

/**
 * The id combines the rule's key with the position in its list, such as `Rule#0`. `withSpec` uses
 * it to recognise a rule that is already there, so two effects of the same rule grant its re-rolls
 * once.
 */
const singleRerolls = ({ rerollOne = [], rerollOneKey, intoSix }: EffectSpec): ReRollToken[] =>
  rerollOne.map((rolls, n) => ({ id: `${rerollOneKey}#${n}`, rolls, ...(intoSix && { six: true }) }))

/** Stops re-rolls from being used on this kind of roll, except those that turn a roll into a 6. */
export function withoutRollKind(
  tokens: readonly ReRollToken[],
  kind: ReRollToken['rolls'][number],
): ReRollToken[] {
  // A re-roll for hit or damage survives as one for hit alone; one with no rolls left is removed.
  return tokens
    .map((token) => (token.six ? token : { ...token, rolls: token.rolls.filter((roll) => roll !== kind) }))
    .filter(({ rolls }) => rolls.length)
}

/**
 * Applies one effect. The order within it is part of the rules: changes to attacks, Strength and
 * damage come first and fixed values replace them afterwards, so a fixed value wins inside one
 * effect, yet a later effect can still change it.
 */
function withSpec(weapon: WeaponInput, spec: EffectSpec): WeaponInput {
  const after = { ...weapon }
  const add = (field: 'hitMod' | 'woundMod' | 'apOnCritWound' | 'hazardMod', by: number | undefined) => {
    // A missing or zero modifier leaves the field alone, so a weapon without modifiers doesn't
    // gain fields set to 0.
    if (by) after[field] = (after[field] ?? 0) + by
  }
  add('hitMod', spec.hitMod)
  add('woundMod', spec.woundMod)
  add('apOnCritWound', spec.apOnCritWound)
  add('hazardMod', spec.hazardMod)
  if (spec.rerollHazard) after.rerollHazard = true
  // AP is negative, so improving it subtracts: -1 improved by 1 becomes -2.
  if (spec.improveAp) after.ap -= spec.improveAp
  if (spec.strengthDelta) after.strength += spec.strengthDelta
  if (spec.attacksDelta) after.attacks = shift(after.attacks, spec.attacksDelta)
  if (spec.damageDelta) after.damage = shift(after.damage, spec.damageDelta)
  // The lowest threshold wins, starting from an unmodified 6: effects with 4 and 5 leave 4 in
  // either order.
  if (spec.critHitOn) after.critHitOn = Math.min(after.critHitOn ?? 6, spec.critHitOn)
  if (spec.critWoundOn) after.critWoundOn = Math.min(after.critWoundOn ?? 6, spec.critWoundOn)
  if (spec.allHitsCrit) after.allHitsCrit = true
  if (spec.allWoundsCrit) after.allWoundsCrit = true
  if (spec.rerollHit) after.rerollHit = bestReroll(after.rerollHit, spec.rerollHit)
  if (spec.rerollWound) after.rerollWound = bestReroll(after.rerollWound, spec.rerollWound)
  if (spec.rerollOne?.length) {
    const held = after.rerollOne ?? []
    const more = singleRerolls(spec).filter(({ id }) => !held.some((token) => token.id === id))
    after.rerollOne = [...held, ...more]
  }
  if (spec.ignoreDebuffs) after.ignoreDebuffs = true
  if (spec.ignoreHitRollDebuffsOnly) after.ignoreHitRollDebuffsOnly = true
  if (spec.ignoreWoundDebuffs) after.ignoreWoundDebuffs = true
  if (spec.countTimes) after.count *= spec.countTimes
  if (spec.attacksConst !== undefined) after.attacks = constant(spec.attacksConst)
  if (spec.strengthConst !== undefined) after.strength = spec.strengthConst
  if (spec.damageConst !== undefined) after.damage = constant(spec.damageConst)
  // A null skill means the weapon doesn't roll to hit by skill, as with Torrent, and must stay
  // null.
  if (after.skill !== null) {
    // `skillPaid` is negative when the list has already improved the skill, so subtracting it
    // takes that back: 3 - (-1) = 4. Ordinary improvements are collected in `skillDelta` instead
    // and leave `skill` as it is.
    if (spec.skillPaid) after.skill -= spec.skillPaid
    if (spec.skillImprove) after.skillDelta = (after.skillDelta ?? 0) + spec.skillImprove
    if (spec.skillConst !== undefined) after.skill = spec.skillConst
  }
  return after
}

/**
 * Applies the attack effects that fit the weapon's kind, in order. `held`: the keywords whose effects `weapon` already
 * includes.
 */
export function applyAttackEffects(
  weapon: WeaponInput,
  specs: readonly EffectSpec[],
  situation: KeywordSituation = {},
  target: readonly string[] = [],
  held = analyzeKeywords(),
): WeaponInput {
  const reaching = specs.filter(
    ({ side, scopeKind }) => side === 'attack' && (!scopeKind || scopeKind === weapon.kind),
  )
  let after = weapon
  let keywords = held
  for (const spec of reaching) {
    after = withSpec(after, spec)
    if (spec.addKeywords?.length) {
      // Conditional keywords are resolved against the target before they are merged. Only `more`,
      // the part not yet included, is applied to the weapon, and `now` is remembered so that the
      // next effect with the same keyword isn't counted in full again.
      const gained = withConditionalKeywords(analyzeKeywords(spec.addKeywords), target)
      const { now, more } = withGainedKeywords(keywords, gained, spec.raisesHeld)
      after = applyKeywords(after, more, situation, target)
      keywords = now
    }
  }
  // Done once after the loop, so that "below average" refers to the final number of attacks and
  // several such effects don't stack.
  if (reaching.some((spec) => spec.rerollAttacks)) {
    after = { ...after, attacks: rerollBelowAverage(after.attacks) }
  }
  const optimal = reaching.some((spec) => spec.rerollDamage)
  if (!optimal && !reaching.some((spec) => spec.rerollDamageOnes)) return after
  // Re-rolling everything below the average takes precedence over re-rolling ones. Single re-rolls
  // then lose their use on damage, since the dice have already been re-rolled here.
  const damage = optimal ? rerollBelowAverage(after.damage) : damageRerollOnes(after.damage)
  return { ...after, damage, rerollOne: withoutRollKind(after.rerollOne ?? [], 'damage') }
}

export const invulnLossPatch = ({
  losesInvuln,
}: EffectSpec): Pick<SlotProfile, 'frail'> | { invuln: null } =>
  losesInvuln === 'hurt' ? { frail: true } : { invuln: null }

/**
 * Applies what defence effects change in the defender itself. `attackAfterEffects` applies what they change in the
 * attacking weapon.
 */
export function applyDefenseEffects(defender: DefenderInput, specs: readonly EffectSpec[]): DefenderInput {
  // The copy is shallow, so `perModel` must be replaced with new arrays and objects below, never
  // changed in place.
  let after = { ...defender }
  for (const spec of specs) {
    if (spec.side !== 'defense') continue
    const { fnp, invuln, damageCap, saveImprove, saveImproveFloor, saveConst } = spec
    after.hitMod = (after.hitMod ?? 0) + (spec.defHitMod ?? 0)
    after.woundMod = (after.woundMod ?? 0) + (spec.defWoundMod ?? 0)
    if (fnp !== undefined) {
      after = addFnp(after, fnp, spec.fnpMortalsOnly)
      after.perModel = after.perModel?.map((model) => addFnp(model, fnp, spec.fnpMortalsOnly))
    }
    // Losing the save is handled before gaining one, so an effect that does both leaves the new
    // save standing. With 'hurt', the models are marked `frail` and the unit's own value stays.
    if (spec.losesInvuln) {
      const lost = invulnLossPatch(spec)
      if (spec.losesInvuln === 'now') after.invuln = null
      after.perModel = after.perModel?.map((model) => ({ ...model, ...lost }))
    }
    if (invuln !== undefined) {
      // 7 stands for no invulnerable save, being worse than any roll of a D6, so the granted one
      // always wins against it.
      after.invuln = Math.min(after.invuln ?? 7, invuln)
      after.perModel = after.perModel?.map((model) => ({
        ...model,
        invuln: Math.min(model.invuln ?? 7, invuln),
      }))
    }
    if (saveConst !== undefined) {
      after.save = Math.min(after.save, saveConst)
      after.perModel = after.perModel?.map((model) => ({ ...model, save: Math.min(model.save, saveConst) }))
    }
    after.toughness += spec.toughnessDelta ?? 0
    after.damageMinus = (after.damageMinus ?? 0) + (spec.damageReduce ?? 0)
    if (damageCap !== undefined) after.damageCap = Math.min(after.damageCap ?? damageCap, damageCap)
    if (spec.halveDamage) after.damageHalve = true
    if (spec.cover) after.cover = true
    after.apWorsen = (after.apWorsen ?? 0) + (spec.apWorsen ?? 0)
    if (saveImprove) {
      // Limits the improvement to the distance between the unit's save and the floor. Save 4 with
      // floor 3 leaves room for 1, even if the effect improves by 2; a save already at or beyond
      // the floor gets 0.
      const room = saveImproveFloor === undefined ? saveImprove : Math.max(0, after.save - saveImproveFloor)
      after.saveMod = (after.saveMod ?? 0) + Math.min(saveImprove, room)
    }
  }
  return after
}

/**
 * These fields say whom an effect reaches or how another field works. A field that isn't listed
 * counts as changing numbers, so a new descriptive field has to be added here. `addKeywords` is
 * listed because its content is judged separately.
 */
const PASSIVE_FIELDS = new Set<keyof EffectSpec>([
  'side',
  'assumes',
  'unitIf',
  'memberAnyKeywords',
  'memberNoneKeywords',
  'scopeKind',
  'weaponIf',
  'saveImproveFloor',
  'fnpMortalsOnly',
  'rerollOneKey',
  'addKeywords',
  'raisesHeld',
])

/** Whether the effect can change any number at all. */
export function specMovesNumbers(spec: EffectSpec): boolean {
  const fields = Object.entries(spec) as [keyof EffectSpec, unknown][]
  // Any value other than null or undefined counts, including 0 and false.
  if (fields.some(([field, value]) => value != null && !PASSIVE_FIELDS.has(field))) return true
  // Keywords that leave nothing but these three entries, as Precision does, have no effect on the
  // numbers.
  const { tags, notModelled, unknown, ...modelled } = analyzeKeywords(spec.addKeywords)
  return Object.keys(modelled).length > 0
}
