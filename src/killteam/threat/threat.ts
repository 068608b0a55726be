/*
 * Works out what one attack with a weapon is likely to do. `teamFx` lists the effects of a team's
 * rules that matter to one side, each with a key. `ktThreat` keeps those whose keys are switched
 * on, folds them into the attacker's weapon and the target's defence, and then runs
 * `simulateShoot` or `simulateFight`, depending on whether the weapon is a melee one.
 */
import { joinWithColon } from '@/i18n/tr'
import { isInjured } from '../data/game'
import type { KTEffect, KTOperative, KTTeamRules, KTWeapon } from '../data/records'
import { datacardRules } from '../data/rules'
import {
  applyWeaponFx,
  effectFitsWeapons,
  fxFitsOperative,
  fxFitsWeapon,
  improveTarget,
  isWeaponFx,
} from '../datasheets/effects'
import {
  type KTDamageReduction,
  type KTFightResult,
  type KTRerolls,
  type KTShootResult,
  neededRoll,
  simulateFight,
  simulateShoot,
} from './simulation'
import { parseWeaponRules } from './weaponRules'

// Turns an operative's weapon, the rules that are switched on and the situation into one simulation.

/** An effect that can be switched on for an attack. */
export interface KTFxEntry {
  /**
   * The source and the effect's place in its list, such as "Drill#1". The place is counted before
   * filtering, so removing an effect from the list shifts the keys after it.
   */
  key: string
  source: string
  fx: KTEffect
}

type Kind = 'attack' | 'defence'

function isOfKind(fx: KTEffect, kind: Kind): boolean {
  if (fx.weapon) return false
  if (fx.reroll === kind) return true
  if (kind === 'attack') return isWeaponFx(fx)
  // Compares with undefined, so a change of 0 still counts as one.
  return [fx.dr, fx.cover, fx.kept, fx.dcrit, fx.ignoreWr, fx.save].some((change) => change !== undefined)
}

/**
 * What a team's rules can change for one of its operatives: when it attacks, or, if `kind` is 'defence', when it is
 * attacked.
 */
export function teamFx(rules: KTTeamRules | undefined, op: KTOperative | undefined, kind: Kind): KTFxEntry[] {
  if (!rules) return []
  const { ability, action } = datacardRules(rules, op)
  const { abilities, actions } = rules
  const forTeam = [...Object.values(abilities), ...Object.values(actions)].filter((rule) => rule.forTeam)
  // The Set drops a team-wide rule that is also on the operative's own card. Team-wide rules come
  // first, so their order doesn't depend on the operative.
  const onCards = [...new Set([...forTeam, ...ability, ...action])]
  const lists = [rules.rules, rules.strategy, rules.firefight, rules.equipment, onCards]
  return lists
    .flat()
    .flatMap(({ name, fx = [], options = [] }) => [
      { source: name, fx },
      ...options.map((option) => ({ source: joinWithColon(name, option.name), fx: option.fx ?? [] })),
    ])
    .flatMap(({ source, fx }) => fx.map((effect, at) => ({ key: `${source}#${at}`, source, fx: effect })))
    .filter(({ fx }) => isOfKind(fx, kind) && (!op || (fxFitsOperative(fx, op) && effectFitsWeapons(fx, op))))
}

export const KT_MOST_ASSISTS = 4

/** The most wounds that an operative has left while it is injured. */
export const mostWhileInjured = (wounds: number): number => Math.max(1, Math.ceil(wounds / 2) - 1)

export interface KTThreatInput {
  weapon?: KTWeapon
  attackFx: readonly KTFxEntry[]
  defenceFx: readonly KTFxEntry[]
  /** Keys of the effects that are switched on. */
  on: ReadonlySet<string>
  save: string
  /** The wounds that the target has left; `startWounds` is how many it started with. */
  left: number
  /**
   * Decides when the target counts as injured, both in the result of a shot and for its own Hit in
   * a fight.
   */
  startWounds: number
  cover: boolean
  obscured: boolean
  injured: boolean
  attackerWounds: number
  /** The weapon with which the target strikes back. */
  retaliate?: KTWeapon
  assists: number
  enemyAssists: number
}

export type KTThreat = { w: KTWeapon } & (
  | { kind: 'shoot'; r: KTShootResult }
  | { kind: 'fight'; r: KTFightResult }
)

/**
 * Text that doesn't begin with a number gives 0, so such a weapon rolls no dice.
 */
const numberOf = (text: string): number => Number.parseInt(text, 10) || 0

/**
 * Adds one effect to the re-rolls gathered so far. Flags stay set, while single re-rolls add up:
 * two 'one' effects give `one: 2`. If `ones` is false, 'ones' counts as a single re-roll.
 */
const rerollOf = (how: KTEffect['how'], before: KTRerolls, ones: boolean): KTRerolls => {
  if (how === 'any' || how === 'relentless') return { ...before, any: true }
  if (how === 'ceaseless') return { ...before, ceaseless: true }
  return ones && how === 'ones' ? { ...before, ones: true } : { ...before, one: (before.one ?? 0) + 1 }
}

function attackSide(weapon: KTWeapon, entries: readonly KTFxEntry[]) {
  let changed = weapon
  let rerolls: KTRerolls = {}
  for (const { fx } of entries) {
    // Tests the fit against the printed weapon, not `changed`, so an earlier effect can't decide
    // whether a later one applies.
    if (fx.reroll === 'attack') rerolls = rerollOf(fx.how, rerolls, true)
    else if (fxFitsWeapon(fx, weapon)) changed = applyWeaponFx(changed, fx)
  }
  return { weapon: changed, rerolls }
}

function defenceSide(printed: string, entries: readonly KTFxEntry[]) {
  let save = printed
  let defenceRerolls: KTRerolls = {}
  let coverExtra = 0
  const kept = { normal: 0, crit: 0 }
  let defenceCritOn = 6
  let ignorePiercing = false
  let ignoreSaturate = false
  const dr: KTDamageReduction[] = []
  for (const { fx } of entries) {
    if (fx.reroll === 'defence') defenceRerolls = rerollOf(fx.how, defenceRerolls, false)
    // The order of entries matters, as the simulation compares `min` with the damage left by
    // earlier reductions: after a reduction by 1, a hit of 4 no longer meets a `min` of 4. The
    // default of 1 keeps a hit already at 0 from using up a `first` reduction.
    if (fx.dr) dr.push({ by: fx.dr, min: fx.min ?? 1, crit: Boolean(fx.crit), first: fx.first })
    coverExtra += fx.cover ?? 0
    if (fx.kept) kept[fx.kept]++
    // The lowest number wins, and 6 is the default.
    defenceCritOn = Math.min(defenceCritOn, fx.dcrit ?? 6)
    ignorePiercing ||= fx.ignoreWr === 'Piercing'
    ignoreSaturate ||= fx.ignoreWr === 'Saturate'
    if (fx.save) save = improveTarget(save, fx.save)
  }
  return { save, defenceRerolls, coverExtra, kept, defenceCritOn, ignorePiercing, ignoreSaturate, dr }
}

/** The Hit of a weapon in a fight: one better for each assisting operative, one worse if injured. */
function fightHit(hit: string, assists: number, injured: boolean): string {
  const target = neededRoll(hit)
  // Adds up assists and injury before limiting the result to 2+ to 6+, so a 2+ with one assist and
  // an injury stays 2+. A text without a target from 2 to 6 is returned as it is.
  return target > 6 ? hit : `${Math.max(2, Math.min(6, target - assists + (injured ? 1 : 0)))}+`
}

/**
 * Stands in for a missing weapon of the target: without dice it neither strikes nor blocks, and
 * the fight needs no special case.
 */
const EMPTY_HANDS = { atk: '0', hit: '6+', dmg: '0/0', wr: '' }

export function ktThreat(input: KTThreatInput): KTThreat | undefined {
  const { left, startWounds, cover, obscured, injured, attackerWounds } = input
  if (!input.weapon) return undefined
  const isOn = ({ key }: KTFxEntry) => input.on.has(key)
  const { weapon, rerolls } = attackSide(input.weapon, input.attackFx.filter(isOn))
  // `dr` is split off because it counts in shots and fights alike; the other fields concern
  // defence dice, which a fight doesn't roll.
  const { dr, ...defence } = defenceSide(input.save, input.defenceFx.filter(isOn))
  const attacker = {
    atk: numberOf(weapon.atk),
    hit: weapon.hit,
    dmg: weapon.dmg,
    rules: parseWeaponRules(weapon.wr),
    rerolls,
  }
  if (!weapon.melee) {
    const r = simulateShoot({
      ...attacker,
      ...defence,
      dr,
      injured,
      wounds: left,
      startWounds,
      cover,
      obscured,
    })
    return { kind: 'shoot', w: weapon, r }
  }
  const assists = Math.max(0, input.assists)
  const back = input.retaliate ?? EMPTY_HANDS
  // `injured` isn't passed on here, because `fightHit` has already worsened the Hit and the
  // simulation would do so again.
  const r = simulateFight(
    {
      ...attacker,
      hit: fightHit(weapon.hit, assists, injured),
      wounds: injured ? mostWhileInjured(attackerWounds) : attackerWounds,
    },
    {
      atk: numberOf(back.atk),
      hit: fightHit(back.hit, Math.max(0, input.enemyAssists), isInjured(left, startWounds)),
      dmg: back.dmg,
      rules: parseWeaponRules(back.wr),
      wounds: left,
      dr,
    },
  )
  // The returned Hit includes the assists but not the injury: 4+ with two assists is 2+ here, even
  // if an injured attacker fought with 3+.
  return { kind: 'fight', w: assists ? { ...weapon, hit: improveTarget(weapon.hit, assists) } : weapon, r }
}
