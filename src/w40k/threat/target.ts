import { lowerKey } from '@/basics/names'
import type { Datasheet, StatKey, WeaponKind } from '@/w40k/data/records'
import { scopeApplies } from '@/w40k/datasheets/ruleScopes'
import { memoByRecord } from '@/w40k/lists/memo'
import { unitMods } from '@/w40k/lists/stats/unitMods'
import { type ListBonuses, type SideWithActiveEffects, withoutListBonuses } from './activeEffects'
import { applyDefenseEffects, invulnLossPatch } from './applyEffects'
import { type DefenderProfile, type DefendingModel, defenderInput, defenderProfile } from './defenders'
import { addFnp } from './dice/rolls'
import { appliesToWeaponKind, type OfferedEffect } from './offers'
import type { DefenderInput, EffectSpec } from './records'
import type { SideForce, SideUnit } from './sides'

// The unit under attack, with the changes that its own effects and the attacker's make to it.

/** The models that a defence protects: those that `slots` marks, or all if it is absent. */
interface Reach {
  slots?: readonly boolean[]
  /**
   * Whether the effect also changes what all models of the unit share, such as its Toughness. Saves only change for the
   * models that it protects.
   */
  whole: boolean
  note?: string
}

export interface DefensiveEffect {
  effect: OfferedEffect
  spec: EffectSpec
  reach: Reach
}

/** A change that the attacker makes to its target. */
export interface TargetChange {
  effect: OfferedEffect
  spec: EffectSpec
}

/** The target with the effects of its own side. */
export interface TargetWithActiveEffects {
  profile: DefenderProfile
  defences: readonly DefensiveEffect[]
  /** Includes all defences that apply against every weapon. The others are added for each attacking weapon. */
  input: DefenderInput
}

const isSave = ({ invuln, fnp, saveConst, losesInvuln }: EffectSpec) =>
  losesInvuln || invuln !== undefined || fnp !== undefined || saveConst !== undefined

/** The datasheet for this model: without keywords that only others of its unit have. */
function sheetOf({ owner: { unit }, kinds }: DefendingModel): Datasheet {
  const modelKeywords = unit.modelKeywords?.filter(({ models }) =>
    models.some((name) => kinds.includes(name)),
  )
  return modelKeywords && kinds.length ? { ...unit, modelKeywords } : unit
}

function reachOf(
  { fx, gathered }: OfferedEffect,
  spec: EffectSpec,
  { models }: DefenderProfile,
  { units }: SideForce,
): Reach {
  const led = units.length > 1
  const { appliesTo } = fx ?? {}
  const members = spec.memberAnyKeywords
  // Which models the effect is for, if not for all: a rule may protect a unit, but exclude another unit that is
  // attached to it.
  const scope = members
    ? { keywords: [...members] }
    : fx?.memberScoped
      ? appliesTo
      : appliesTo?.excludeKeywords && { excludeKeywords: appliesTo.excludeKeywords }
  if (scope) {
    const slots = models.map(
      (model) =>
        scopeApplies(scope, sheetOf(model)) && !(fx?.ownerExcluded && model.owner === gathered?.owner),
    )
    return slots.every(Boolean) ? { whole: true } : { slots, whole: false }
  }
  const owner = gathered?.owner
  if (fx?.ownerScoped && owner) {
    const bearers = models.map((model) => model.owner === owner && model.bearer)
    if (gathered.enhancement && bearers.some(Boolean)) {
      const note = `${fx.label} is its bearer's alone; the whole unit is shown with it`
      return { slots: bearers, whole: true, ...(!isSave(spec) && { note }) }
    }
    if (led) {
      const slots = models.map((model) => model.owner === owner)
      const whole = owner === units[0]
      const note = `${fx.label} is not applied across the attached family`
      return { slots, whole, ...(!whole && !isSave(spec) && { note }) }
    }
  }
  if (fx?.ownerExcluded && led && spec.toughnessDelta) {
    const note = `${fx.label} buffs the Bodyguard models' Toughness; the carrier's own T is shown buffed too`
    return { whole: true, note }
  }
  return { whole: true }
}

/** Adds a defensive effect to the target. Saves only change for the models that it protects. */
export function withDefensiveEffect(
  target: DefenderInput,
  { spec, reach: { slots, whole } }: DefensiveEffect,
): DefenderInput {
  if (!slots) return applyDefenseEffects(target, [spec])
  const { invuln, fnp, fnpMortalsOnly, saveConst, losesInvuln, ...others } = spec
  const after = whole ? applyDefenseEffects(target, [others]) : target
  if (!isSave(spec)) return after
  const perModel = after.perModel?.map((model, slot) => {
    if (!slots[slot]) return model
    const saved = {
      ...model,
      ...(losesInvuln && invulnLossPatch(spec)),
      ...(invuln !== undefined && { invuln: Math.min(model.invuln ?? 7, invuln) }),
      ...(saveConst !== undefined && { save: Math.min(model.save, saveConst) }),
    }
    return fnp === undefined ? saved : addFnp(saved, fnp, fnpMortalsOnly)
  })
  return { ...after, perModel }
}

export function withTargetChange(target: DefenderInput, { spec }: TargetChange): DefenderInput {
  const { targetToughnessDelta = 0, targetSaveMod = 0 } = spec
  const toughness = target.toughness + targetToughnessDelta
  return { ...target, toughness, saveMod: (target.saveMod ?? 0) + targetSaveMod }
}

const listBonusesOf = memoByRecord(({ sheet }: SideUnit): ReadonlyMap<string, ListBonuses> => {
  const brought = new Map<string, ListBonuses>()
  for (const { source, statDelta = {} } of unitMods(sheet)) {
    if (!source) continue
    const sum = { ...brought.get(lowerKey(source)) }
    for (const [key, step] of Object.entries(statDelta) as [StatKey, number][])
      sum[key] = (sum[key] ?? 0) + step
    brought.set(lowerKey(source), sum)
  }
  return brought
})

const defencesOf = (
  { effects, view: { force } }: SideWithActiveEffects,
  kind: WeaponKind,
  profile: DefenderProfile,
) =>
  effects.flatMap((effect): DefensiveEffect[] => {
    const fitting = effect.specs.filter((spec) => appliesToWeaponKind(spec, kind))
    const left = withoutListBonuses(fitting, effect, listBonusesOf(force.units[0]))
    return left.map((spec) => ({ effect, spec, reach: reachOf(effect, spec, profile, force) }))
  })

export const targetChangesFromAttacker = (
  { effects }: SideWithActiveEffects,
  kind: WeaponKind,
): TargetChange[] =>
  effects.flatMap((effect) =>
    effect.specs
      .filter((spec) => (spec.targetToughnessDelta || spec.targetSaveMod) && appliesToWeaponKind(spec, kind))
      .map((spec) => ({ effect, spec })),
  )

const plainInputs = memoByRecord((profile: DefenderProfile) => ({
  ranged: defenderInput(profile, 'ranged'),
  melee: defenderInput(profile, 'melee'),
}))

export function targetOf(
  defender: SideWithActiveEffects,
  kind: WeaponKind,
  inCover: boolean,
): TargetWithActiveEffects {
  const profile = defenderProfile(defender.side.force)
  const defences = defencesOf(defender, kind, profile)
  let input = plainInputs(profile)[kind]
  for (const defence of defences) if (!defence.spec.weaponIf) input = withDefensiveEffect(input, defence)
  if (inCover || profile.stealthCover) input = { ...input, cover: true }
  return { profile, defences, input }
}
