import { seededRandom } from '@/basics/seededRandom'
import type { KTParsedRules } from './weaponRules'

// Simulates attacks thousands of times. The random numbers come from a seed that depends on the inputs, so that the
// same attack always gives the same result.

const RUNS = 5000

/** Which dice are re-rolled; each at most once. */
export interface KTRerolls {
  /** Re-rolls every failed die. */
  any?: boolean
  /** Re-rolls all failed dice of one result, the most frequent one. */
  ceaseless?: boolean
  /** How many failed dice are re-rolled; each rule such as Balanced adds one. */
  one?: number
  /** Re-rolls every 1. */
  ones?: boolean
}

export interface KTDamageReduction {
  by: number
  /** Only reduces hits of this damage or more. */
  min?: number
  /** Reduces the damage of critical hits, too, not only of normal ones. */
  crit?: boolean
  /** Only reduces one hit of each attack. */
  first?: boolean
}

type Random = () => number

/** The 4 of "4+"; 7, which no die reaches, if the text has no target from 2 to 6. */
export function neededRoll(text: string): number {
  const target = Number.parseInt(text, 10)
  return target >= 2 && target <= 6 ? target : 7
}

const damagesOf = (text: string): [normal: number, critical: number] => {
  const [normal = 0, critical = 0] = text.split('/').map((part) => Number.parseInt(part, 10) || 0)
  return [normal, critical]
}

export interface KTRollResult {
  /** Number of normal successes; `c` counts the critical ones. */
  n: number
  c: number
  fails: number
}

const faces = new Int32Array(7)

/**
 * Rolls the dice and stores the counts in `rolled`. Single dice aren't kept: which of them fails makes no difference.
 */
export function rollDice(
  dice: number,
  target: number,
  critOn: number,
  { any, ceaseless, one = 0, ones }: KTRerolls,
  random: Random,
  rolled: KTRollResult = { n: 0, c: 0, fails: 0 },
): KTRollResult {
  rolled.n = 0
  rolled.c = 0
  rolled.fails = 0
  const rerolls = any || ceaseless || one > 0 || ones
  if (rerolls) faces.fill(0)
  const count = (face: number) => {
    if (face < target || face === 1) rolled.fails++
    else if (face >= critOn) rolled.c++
    else rolled.n++
  }
  for (let die = 0; die < dice; die++) {
    const face = 1 + Math.floor(random() * 6)
    count(face)
    if (rerolls) faces[face]!++
  }
  if (!rerolls) return rolled
  const again = (times: number) => {
    rolled.fails -= times
    for (let die = 0; die < times; die++) count(1 + Math.floor(random() * 6))
  }
  if (any) {
    again(rolled.fails)
    return rolled
  }
  let left = rolled.fails
  if (ones) {
    left -= faces[1]!
    again(faces[1]!)
    faces[1] = 0
  }
  if (ceaseless) {
    let most = 1
    for (let face = 2; face < Math.min(7, target); face++) if (faces[face]! > faces[most]!) most = face
    left -= faces[most]!
    again(faces[most]!)
  }
  again(Math.min(left, one))
  return rolled
}

/** Records whether the damage reductions that only apply to one hit have been used. */
interface FirstMark {
  spent: boolean
}

function reduced(
  damage: number,
  critical: boolean,
  reductions: readonly KTDamageReduction[],
  mark: FirstMark,
): number {
  let left = damage
  for (const { by, min, crit, first } of reductions) {
    if ((critical && !crit) || (min !== undefined && left < min) || (first && mark.spent)) continue
    if (first) mark.spent = true
    left -= by
  }
  return Math.max(0, left)
}

export interface KTDamageRules {
  damage: readonly [normal: number, critical: number]
  reductions: readonly KTDamageReduction[]
  /** Only critical saves block. */
  brutal: boolean
}

/** The least damage that the defender can take from these hits with these saves. */
export function bestBlocks(
  normals: number,
  crits: number,
  normalSaves: number,
  critSaves: number,
  { damage: [normal, critical], reductions, brutal }: KTDamageRules,
): number {
  const taken = (normalHits: number, critHits: number) => {
    const mark = { spent: false }
    let sum = 0
    const strike = (hits: number, damage: number, isCrit: boolean) => {
      for (let hit = 0; hit < hits; hit++) sum += reduced(damage, isCrit, reductions, mark)
    }
    if (brutal) strike(normalHits, normal, false)
    strike(critHits, critical, true)
    if (!brutal) strike(normalHits, normal, false)
    return sum
  }
  let least = Number.POSITIVE_INFINITY
  for (let k = 0; k <= Math.min(critSaves, crits); k++) {
    const open = normals - Math.min(critSaves - k, normals)
    // Two normal saves block a critical hit.
    const pairs = brutal ? 0 : Math.min(crits - k, normalSaves >> 1)
    for (let j = 0; j <= pairs; j++) {
      const blocked = brutal ? 0 : Math.min(normalSaves - 2 * j, open)
      least = Math.min(least, taken(open - blocked, crits - k - j))
    }
  }
  return least
}

interface Attacker {
  atk: number
  hit: string
  /** Normal and critical damage, as "3/5". */
  dmg: string
  rules: KTParsedRules
  rerolls?: KTRerolls
  injured?: boolean
}

/**
 * Returns the roll that an attack die needs to hit, and a function that rolls all attack dice and stores the result in
 * its argument. Against an obscured target, one success is lost and none is critical.
 */
function attackDice(
  { atk, hit, rules, rerolls = {}, injured, obscured }: Attacker & { obscured?: boolean },
  random: Random,
) {
  const sure = Math.min(rules.accurate, atk)
  const target = Math.min(6, neededRoll(hit) + (injured ? 1 : 0))
  const again: KTRerolls = {
    any: rules.relentless || rerolls.any,
    ceaseless: rules.ceaseless || rerolls.ceaseless,
    one: (rules.balanced ? 1 : 0) + (rerolls.one ?? 0),
    ones: rerolls.ones,
  }
  const { critOn, punishing, rending, severe } = rules
  const roll = (rolled: KTRollResult) => {
    rollDice(atk - sure, target, critOn, again, random, rolled)
    rolled.n += sure
    if (obscured) {
      rolled.n = Math.max(0, rolled.n + rolled.c - 1)
      rolled.c = 0
    } else if (rolled.c) {
      if (punishing && rolled.fails) rolled.n++
      if (rending && rolled.n) {
        rolled.n--
        rolled.c++
      }
    } else if (severe && rolled.n) {
      rolled.n--
      rolled.c++
    }
  }
  return { target, roll }
}

export interface KTShootInput extends Attacker {
  save: string
  wounds: number
  startWounds?: number
  cover?: boolean
  /** Cover saves beyond the first. */
  coverExtra?: number
  /** Defence dice that count as this kind of success without a roll. */
  kept?: Record<'normal' | 'crit', number>
  obscured?: boolean
  defenceRerolls?: KTRerolls
  defenceCritOn?: number
  dr?: readonly KTDamageReduction[]
  ignorePiercing?: boolean
  ignoreSaturate?: boolean
  runs?: number
}

export interface KTShootResult {
  avgDamage: number
  /** Chance that the target is incapacitated. */
  pDown: number
  pInjured: number
  /** Chance of each amount of damage; the last entry is the chance of incapacitating the target. */
  spread: number[]
  /** Average damage of a Hot weapon to its shooter. */
  hotSelf: number
}

const DEFENCE_DICE = 3

export function simulateShoot(input: KTShootInput): KTShootResult {
  const { atk, rules, wounds, startWounds = wounds, cover, coverExtra = 0 } = input
  const { kept, defenceRerolls = {}, defenceCritOn = 6, dr = [], runs = RUNS } = input
  const { ignorePiercing, ignoreSaturate } = input
  const random = seededRandom(24301 + 31 * atk + 7 * neededRoll(input.hit) + wounds)
  const attack = attackDice(input, random)
  const save = neededRoll(input.save)
  const blocks: KTDamageRules = { damage: damagesOf(input.dmg), reductions: dr, brutal: rules.brutal }
  const coverSaves = cover && (ignoreSaturate || !rules.saturate) ? 1 + coverExtra : 0
  const sure = { normal: coverSaves + (kept?.normal ?? 0), crit: kept?.crit ?? 0 }
  const hits: KTRollResult = { n: 0, c: 0, fails: 0 }
  const saves: KTRollResult = { n: 0, c: 0, fails: 0 }
  // Caches the damage by hits and saves, since the same results come up again and again.
  const known = new Int32Array((atk + 1) ** 2 * (DEFENCE_DICE + 1) ** 2).fill(-1)
  const spread: number[] = new Array(wounds + 1).fill(0)
  let total = 0
  let injured = 0
  let hotSelf = 0
  for (let run = 0; run < runs; run++) {
    attack.roll(hits)
    const piercing = ignorePiercing ? 0 : rules.piercing + (hits.c ? rules.piercingCrits : 0)
    const dice = Math.max(0, DEFENCE_DICE - piercing)
    const retainedCrits = Math.min(dice, sure.crit)
    const retained = Math.min(dice - retainedCrits, sure.normal)
    rollDice(dice - retainedCrits - retained, save, defenceCritOn, defenceRerolls, random, saves)
    const normalSaves = saves.n + retained
    const critSaves = saves.c + retainedCrits
    const key =
      ((hits.n * (atk + 1) + hits.c) * (DEFENCE_DICE + 1) + normalSaves) * (DEFENCE_DICE + 1) + critSaves
    if (known[key]! < 0) known[key] = bestBlocks(hits.n, hits.c, normalSaves, critSaves, blocks)
    const damage = hits.c * rules.devastating + known[key]!
    total += damage
    spread[Math.min(wounds, damage)]!++
    if (damage < wounds && wounds - damage < startWounds / 2) injured++
    if (rules.hot) {
      const face = 1 + Math.floor(random() * 6)
      if (face < attack.target) hotSelf += 2 * face
    }
  }
  const shares = spread.map((count) => count / runs)
  return {
    avgDamage: total / runs,
    pDown: shares[wounds]!,
    pInjured: injured / runs,
    spread: shares,
    hotSelf: hotSelf / runs,
  }
}

export interface KTFighter extends Attacker {
  wounds: number
  /** Reduces the damage that this side takes. */
  dr?: readonly KTDamageReduction[]
}

export interface KTFightResult {
  avgToDefender: number
  avgToAttacker: number
  pDefenderDown: number
  pAttackerDown: number
  pBothStand: number
}

/** One side of a simulated fight. */
interface Fighting {
  start: KTFighter
  roll: (rolled: KTRollResult) => void
  normal: number
  critical: number
  dice: KTRollResult
  wounds: number
  dealt: number
  shocked: boolean
  mark: FirstMark
}

function fighting(start: KTFighter, random: Random): Fighting {
  const [normal, critical] = damagesOf(start.dmg)
  const dice = { n: 0, c: 0, fails: 0 }
  const { roll } = attackDice(start, random)
  return { start, roll, normal, critical, dice, wounds: 0, dealt: 0, shocked: false, mark: { spent: false } }
}

function strike(side: Fighting, other: Fighting, critical: boolean): void {
  const { dice, start } = side
  if (critical) dice.c--
  else dice.n--
  const { dr = [] } = other.start
  const damage = reduced(critical ? side.critical : side.normal, critical, dr, other.mark)
  other.wounds -= damage
  side.dealt += damage
  if (!critical || !start.rules.shock || side.shocked) return
  side.shocked = true
  if (other.dice.n) other.dice.n--
  else if (other.dice.c) other.dice.c--
}

/** Strikes if that kills the enemy, or if the enemy's dice can't kill this side. Otherwise blocks if possible. */
function act(side: Fighting, other: Fighting): void {
  const { n, c } = side.dice
  const theirs = other.dice
  if (n + c === 0) return
  const killsWithNormal = n > 0 && side.normal >= other.wounds
  const kills = killsWithNormal || (c > 0 && side.critical >= other.wounds)
  const threatened = theirs.n * other.normal + theirs.c * other.critical >= side.wounds
  const blocksWithNormal = n > 0 && !other.start.rules.brutal
  if (kills || !threatened) {
    strike(side, other, c > 0 && !killsWithNormal)
  } else if (c && theirs.c) {
    side.dice.c--
    theirs.c--
  } else if (theirs.n && (blocksWithNormal || c)) {
    if (blocksWithNormal) side.dice.n--
    else side.dice.c--
    theirs.n--
  } else {
    strike(side, other, c > 0)
  }
}

const MOST_ACTIONS = 40

export function simulateFight(attacker: KTFighter, defender: KTFighter, runs = RUNS): KTFightResult {
  const random = seededRandom(
    3862 + 13 * attacker.atk + 17 * defender.atk + attacker.wounds + 3 * defender.wounds,
  )
  const one = fighting(attacker, random)
  const two = fighting(defender, random)
  const begin = (side: Fighting) => {
    side.roll(side.dice)
    side.wounds = side.start.wounds
    side.shocked = false
    side.mark.spent = false
  }
  const devastate = (side: Fighting, other: Fighting) => {
    const damage = side.dice.c * side.start.rules.devastating
    other.wounds -= damage
    side.dealt += damage
  }
  let attackerDown = 0
  let defenderDown = 0
  let bothStand = 0
  for (let run = 0; run < runs; run++) {
    begin(one)
    begin(two)
    devastate(one, two)
    devastate(two, one)
    for (let action = 0; action < MOST_ACTIONS; action++) {
      if (one.wounds <= 0 || two.wounds <= 0) break
      if (one.dice.n + one.dice.c + two.dice.n + two.dice.c === 0) break
      if (action % 2) act(two, one)
      else act(one, two)
    }
    if (two.wounds <= 0) defenderDown++
    if (one.wounds <= 0) attackerDown++
    if (one.wounds > 0 && two.wounds > 0) bothStand++
  }
  return {
    avgToDefender: one.dealt / runs,
    avgToAttacker: two.dealt / runs,
    pDefenderDown: defenderDown / runs,
    pAttackerDown: attackerDown / runs,
    pBothStand: bothStand / runs,
  }
}
