import type { WeaponKind } from '@/w40k/data/records'
import {
  type Attack,
  ruleThatAllowsShooting,
  SHOOTING_WAIVERS,
  sidesWithActiveEffects,
} from './activeEffects'
import type { AttackProfile, AttackSituation, FiringRules } from './attackers'
import { invulnNote, unappliedFnpNote } from './defenders'
import {
  type AttackContext,
  firingRules,
  profilesOfAllUnits,
  type SwitchableAttackProfile,
  withEnabledProfilesMarked,
} from './firing'
import { weaponKindOf } from './offers'
import { targetChangesFromAttacker, targetOf, withTargetChange } from './target'

/** Both sides of an attack, before effects on single weapons are applied. */
export interface AttackOutline extends AttackContext {
  attack: Attack
  kind: WeaponKind
  /** Names of the rules that let the attacker shoot after it fell back or advanced. */
  waivers: Partial<Record<keyof typeof SHOOTING_WAIVERS, string>>
  notes: readonly string[]
  rules: readonly FiringRules[]
  plain: readonly AttackProfile[]
  profiles: readonly SwitchableAttackProfile[]
}

const sameItems = <T>(a: readonly T[], b: readonly T[]) =>
  a.length === b.length && a.every((item, at) => item === b[at])

const sameRules = (a: readonly FiringRules[], b: readonly FiringRules[]) =>
  a.length === b.length &&
  a.every(
    ({ specs, whileEngaged }, at) =>
      sameItems(specs, b[at]!.specs) && sameItems(whileEngaged, b[at]!.whileEngaged),
  )

const sameSituation = (a: AttackSituation, b: AttackSituation) =>
  [...Object.keys(a), ...Object.keys(b)].every((flag) => a[flag as 'engaged'] === b[flag as 'engaged'])

export function attackOutlineOf(attack: Attack, before?: AttackOutline): AttackOutline {
  const { phase } = attack
  const kind = weaponKindOf(phase)
  const { attacker, defender } = sidesWithActiveEffects(attack, before)
  const { defenderInCover: inCover = false, ...moves } = attack.situation
  const situation: AttackSituation = { ...moves, charged: phase === 'fight' && Boolean(moves.charged) }
  const waivers: AttackOutline['waivers'] = {}
  for (const move of Object.keys(SHOOTING_WAIVERS) as (keyof typeof SHOOTING_WAIVERS)[]) {
    if (!situation[move]) continue
    waivers[move] = ruleThatAllowsShooting(attacker, move)
    if (waivers[move]) situation[move] = false
  }

  const sameTarget =
    before?.defender === defender && Boolean(before.attack.situation.defenderInCover) === inCover
  const target = sameTarget ? before.target : targetOf(defender, kind, inCover)
  const imposing = targetChangesFromAttacker(attacker, kind)
  const general = imposing.filter(({ spec }) => !spec.weaponIf)
  const input = general.reduce(withTargetChange, target.input)

  const rules = firingRules(attacker, kind)
  const sameWeapons =
    before?.attacker.view === attacker.view &&
    before.defender.view === defender.view &&
    sameRules(before.rules, rules) &&
    sameSituation(before.situation, situation)
  const models = target.profile.models.length
  const plain = sameWeapons
    ? before.plain
    : profilesOfAllUnits({ attacker, defender, phase, situation, rules, models })
  const sameChoice =
    sameWeapons &&
    before.attacker.side.enabledWeapons === attacker.side.enabledWeapons &&
    before.attacker.side.disabledWeapons === attacker.side.disabledWeapons
  const profiles = sameChoice ? before.profiles : withEnabledProfilesMarked(plain, attacker.side)

  const { profile, defences } = target
  const counted = new Set(defences.map(({ spec, effect }) => unappliedFnpNote(spec.fnp, effect.fx?.ruleName)))
  const stated = profile.notes.filter((note) => !counted.has(note))
  const notes = [...stated, ...defences.map(({ reach }) => reach.note), invulnNote(profile, kind)]
  return {
    attack,
    attacker,
    defender,
    kind,
    situation,
    waivers,
    target,
    imposing,
    input,
    notes: [...new Set(notes.filter((note) => note !== undefined))],
    rules,
    plain,
    profiles,
  }
}

/** The profiles that fire. */
export const firingProfiles = ({ profiles }: AttackOutline): SwitchableAttackProfile[] =>
  profiles.filter(({ enabled, computable }) => enabled && computable)
