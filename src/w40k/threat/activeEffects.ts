import { lowerKey } from '@/basics/names'
import type { ThreatSituation } from '@/prefs/threatMemory'
import type { StatKey, WeaponStatKey } from '@/w40k/data/records'
import { customSpecs } from './customFx'
import { shootingWaiversOf } from './effects/lookups'
import { armyRuleNames } from './gather'
import { ruleAdmits } from './matchers'
import {
  type EffectsOfferedToSide,
  effectsOfferedToSide,
  isToggleOn,
  type OfferedEffect,
  type SideWithGrantedKeywords,
  sideWithGrantedKeywords,
  togglesWithActiveState,
  trimExclusive,
} from './offers'
import type { EffectSpec, SideRole, ThreatPhase } from './records'
import type { ThreatSide } from './sides'

// Finds the effects in force on both sides.

export interface Attack {
  attacker: ThreatSide
  defender: ThreatSide
  phase: ThreatPhase
  situation: ThreatSituation
}

export interface SideWithActiveEffects {
  side: ThreatSide
  view: SideWithGrantedKeywords
  offers: EffectsOfferedToSide
  /** Stratagems first, then changes by hand, then rules and abilities. */
  effects: readonly OfferedEffect[]
}

interface SidesWithActiveEffects {
  attacker: SideWithActiveEffects
  defender: SideWithActiveEffects
}

/**
 * The switches for a side's effects, with how many of the same group may be on at once: one, unless a stratagem allows
 * more.
 */
const exclusiveToggles = (offers: EffectsOfferedToSide, active: readonly string[]) =>
  offers.picks.length ? togglesWithActiveState(offers, active) : offers.toggles

/** Switches off whatever exceeds the limit of its exclusive group, and keeps the newest of each group. */
function withinGroupLimits(side: ThreatSide, offers: EffectsOfferedToSide): ThreatSide {
  const { activeStratagems: active } = side
  const left = trimExclusive(active, exclusiveToggles(offers, active))
  return left === active ? side : { ...side, activeStratagems: left }
}

/** Whether the unit has charged or is engaged, since some effects only apply then. */
interface Moment {
  charged: boolean
  engaged: boolean
}

function sideInForce(
  side: ThreatSide,
  view: SideWithGrantedKeywords,
  offers: EffectsOfferedToSide,
  role: SideRole,
  { charged, engaged }: Moment,
): SideWithActiveEffects {
  const active = new Set(side.activeStratagems)
  const counting = offers.effects.filter(
    ({ auto, byCharge, name, fx, specs }) =>
      (engaged || !specs.some(({ firesWhileEngaged }) => firesWhileEngaged)) &&
      (auto || (byCharge ? charged : isToggleOn({ name, standing: fx?.standing }, active))),
  )
  const replaced = counting.flatMap(({ fx }) => (fx?.replaces ? [fx.ruleName] : []))
  const on = counting.filter(({ auto, fx }) => !(auto && fx && replaced.includes(fx.ruleName)))
  const custom = customSpecs(side.customFx, role).map(
    ({ spec, source }): OfferedEffect => ({ name: source, from: 'custom', specs: [spec] }),
  )
  const [stratagems, rules] = [true, false].map((is) =>
    on.filter(({ from }) => (from === 'stratagem') === is),
  )
  return { side, view, offers, effects: [...stratagems!, ...custom, ...rules!] }
}

const momentOf = ({ phase, situation }: Attack): Moment => ({
  charged: phase === 'fight' && Boolean(situation.charged),
  engaged: phase === 'shooting' && Boolean(situation.engaged),
})

const sameMoment = (a: Moment, b: Moment) => a.charged === b.charged && a.engaged === b.engaged

/**
 * Both sides of an attack, with the effects that apply to them now. `before`: a similar attack, from which a side is
 * reused if it hasn't changed.
 */
export function sidesWithActiveEffects(
  attack: Attack,
  before?: SidesWithActiveEffects & { attack: Attack },
): SidesWithActiveEffects {
  const { phase } = attack
  let { attacker, defender } = attack
  for (;;) {
    const view = sideWithGrantedKeywords(attacker.force, attacker.activeStratagems, phase, 'attack')
    const others = sideWithGrantedKeywords(defender.force, defender.activeStratagems, phase, 'defense')
    const offers = effectsOfferedToSide(view, phase, 'attack', others)
    const defences = effectsOfferedToSide(others, phase, 'defense', view)
    const [left, leftOthers] = [withinGroupLimits(attacker, offers), withinGroupLimits(defender, defences)]
    if (left === attacker && leftOthers === defender) {
      const moment = momentOf(attack)
      const same = before?.attacker.side === attacker && before.attacker.offers === offers
      const sameOthers = before?.defender.side === defender && before.defender.offers === defences
      return {
        attacker:
          same && sameMoment(momentOf(before.attack), moment)
            ? before.attacker
            : sideInForce(attacker, view, offers, 'attack', moment),
        defender: sameOthers
          ? before.defender
          : sideInForce(defender, others, defences, 'defense', { charged: false, engaged: false }),
      }
    }
    attacker = left
    defender = leftOthers
  }
}

// ---- Bonuses that the army list has already applied ----

export type ListBonuses = Partial<Record<WeaponStatKey | StatKey, number>>

/**
 * Fields of an effect whose bonus the army list may already include in a characteristic. `sign`: -1 if a bonus lowers
 * the characteristic.
 */
const LIST_BONUS_FIELDS: [
  field: keyof EffectSpec & `${string}${'Delta' | 'Ap' | 'Improve'}`,
  key: keyof ListBonuses,
  sign: 1 | -1,
][] = [
  ['attacksDelta', 'a', 1],
  ['strengthDelta', 's', 1],
  ['damageDelta', 'd', 1],
  ['improveAp', 'ap', -1],
  ['skillImprove', 'skill', -1],
  ['toughnessDelta', 'T', 1],
  ['saveImprove', 'Sv', -1],
]

/** Leaves out bonuses that the army list's figures already include. */
export function withoutListBonuses(
  specs: readonly EffectSpec[],
  { fx, standing = [] }: OfferedEffect,
  brought: ReadonlyMap<string, ListBonuses>,
): readonly EffectSpec[] {
  const paidFor = fx && brought.size ? brought.get(lowerKey(fx.ruleName)) : undefined
  if (!paidFor) return specs
  // Whether the army list has applied the rule's permanent bonus, not the one in `specs`.
  const isPaid = (field: keyof EffectSpec) => standing.some((spec) => spec[field] !== undefined)
  const paidYet = { ...paidFor }
  return specs.map((spec) => {
    const left = { ...spec }
    for (const [field, key, sign] of LIST_BONUS_FIELDS) {
      const value = spec[field] as number | undefined
      const paid = (paidYet[key] ?? 0) * sign
      if (value === undefined || !paid || isPaid(field)) continue
      const taken = Math.min(value, paid)
      paidYet[key] = (paid - taken) * sign
      if (value > taken) Object.assign(left, { [field]: value - taken })
      else delete left[field]
    }
    // The army list shows this bonus to Hit rolls as a better skill. Undo that here: the bonus counts for the roll
    // instead, where all bonuses together are limited to +1.
    if (spec.hitMod && paidFor.skill && !spec.skillImprove && !isPaid('hitMod'))
      left.skillPaid = paidFor.skill
    return left
  })
}

// ---- Who may shoot ----

export const SHOOTING_WAIVERS = { fellBack: 'waivesFallBack', advanced: 'waivesAdvance' } as const

/** Names the rule that lets a unit shoot after it fell back or advanced. */
export function ruleThatAllowsShooting(
  { view, effects }: SideWithActiveEffects,
  move: keyof typeof SHOOTING_WAIVERS,
): string | undefined {
  const flag = SHOOTING_WAIVERS[move]
  const { force, units } = view
  const isLed = force.units.length > 1
  for (const { unit, factionId } of force.units) {
    const armyRules = armyRuleNames(force.edition, factionId)
    for (const ability of unit.abilities) {
      if (armyRules.has(lowerKey(ability.name))) continue
      const facts = shootingWaiversOf(factionId, ability)
      if (facts[flag] && (isLed || !facts.whileLeading)) return `${unit.name}: ${ability.name}`
    }
  }
  for (const kind of ['army', 'detachment']) {
    const rule = effects.find(({ from, fx }) => from === kind && fx?.[flag] && ruleAdmits(fx, units))
    if (rule) return `${rule.name} (${kind} rule)`
  }
  return undefined
}
