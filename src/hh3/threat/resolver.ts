import { tr, trk, withLocalDecimals } from '@/i18n/tr'
import type { HH3WeaponMode } from '../data/records'
import {
  averageRoll,
  bearerMod,
  hasSpecial,
  isTemplate,
  parseSave,
  specialCharacteristics,
  specialX,
} from './readings'

// Calculates what one weapon of a unit does to another unit on average. The notes name what the averages leave out.

export interface HH3AttackerProfile {
  models: number
  bs?: number
  ws?: number
  s?: number
  a?: number
}

export interface HH3InfantryTarget {
  kind: 'infantry'
  t: number
  w: number
  ws: number
  /** Saves as printed. */
  sav?: string
  inv?: string
  cover?: string
  /** Number of models in the target unit. If absent, any number can be slain. */
  models?: number
}

export interface HH3VehicleTarget {
  kind: 'vehicle'
  /** Armour value of the facing that is attacked. */
  av: number
  hp: number
  inv?: string
  cover?: string
  superHeavyOrFlyer: boolean
}

export type HH3DefenderProfile = HH3InfantryTarget | HH3VehicleTarget

export interface HH3AttackToggles {
  snapShots?: boolean
  stationary?: boolean
  charged?: boolean
  forceActive?: boolean
  meltaRange?: boolean
  outnumbered?: boolean
  modelsUnderTemplate?: number
}

export interface HH3AttackResult {
  attacks: number
  hits: number
  /** Average number of wounds that the target suffers before its saves; 0 against a vehicle. */
  wounds: number
  unsaved: number
  damage: number
  slain: number
  /** Average number of glancing hits; 0 unless the target is a vehicle. */
  glances: number
  penetrations: number
  hullPoints: number
  notes: string[]
}

/** How many models a template or marker covers: as many as the player says, but no more than there are. */
export const modelsHitByTemplate = (defender: HH3DefenderProfile | undefined, asked = 3): number =>
  Math.min(asked, defender?.kind === 'vehicle' ? 1 : Math.ceil(defender?.models ?? asked))

/**
 * The printed rolls to hit in melee: a row for each Weapon Skill of the attacker, a column for each of the target. No
 * formula gives them.
 */
export const MELEE_HIT: readonly (readonly number[])[] = [
  [4, 6, 6, 6, 6, 6, 6, 6, 6, 6],
  [2, 4, 5, 6, 6, 6, 6, 6, 6, 6],
  [2, 3, 4, 5, 5, 6, 6, 6, 6, 6],
  [2, 2, 3, 4, 5, 5, 6, 6, 6, 6],
  [2, 2, 3, 3, 4, 5, 5, 5, 6, 6],
  [2, 2, 2, 3, 3, 4, 5, 5, 5, 5],
  [2, 2, 2, 3, 3, 3, 4, 5, 5, 5],
  [2, 2, 2, 2, 3, 3, 3, 4, 5, 5],
  [2, 2, 2, 2, 2, 3, 3, 3, 4, 5],
  [2, 2, 2, 2, 2, 3, 3, 3, 3, 4],
]

const NEVER = 7
const FACES = [2, 3, 4, 5, 6] as const

const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** The chance of rolling this or more on a die. */
const rolls = (target: number): number => within((7 - target) / 6, 0, 1)

/** The roll needed to wound, or `NEVER` if the target is too tough. `strength` is at most 10. */
function woundTarget(strength: number, toughness: number): number {
  const gap = toughness - strength
  return toughness > 10 || gap >= 4 ? NEVER : within(4 + gap, 2, 6)
}

interface RangedHit {
  tn: number
  /** Every attack hits. */
  auto: boolean
  critOn: number
  fail: boolean
}

export function rangedHit(skill: number, snapShots = false): RangedHit {
  const bs = within(skill, 1, 10)
  if (snapShots) {
    const tn = [NEVER, 6, 6, 5, 5, 4, 4, 3, 3, 2][bs - 1]!
    return { tn, auto: false, critOn: NEVER, fail: tn === NEVER }
  }
  const critOn = bs > 5 ? [6, 5, 4, 3, 1][bs - 6]! : NEVER
  return { tn: Math.max(2, 7 - bs), auto: bs === 10, critOn, fail: false }
}

// ---- Rules that raise a characteristic ----

type BoostedValue = 'attacks' | 'strength' | 'damage' | 'ap' | 'other'

const BOOSTED_VALUES = new Map<string, BoostedValue>([
  ...['A', 'AM', 'FP'].map((word) => [word, 'attacks'] as const),
  ...['S', 'SM', 'RS', 'STRENGTH'].map((word) => [word, 'strength'] as const),
  ...['D', 'DAM'].map((word) => [word, 'damage'] as const),
  ['AP', 'ap'],
])

const boostedValuesOf = (mode: HH3WeaponMode, rule: string, active?: boolean): BoostedValue[] =>
  active ? specialCharacteristics(mode, rule).map((word) => BOOSTED_VALUES.get(word) ?? 'other') : []

/** Whether an ordnance weapon hits harder if its bearer stands still, instead of only shooting further. */
export const isStrongerIfStationary = (mode: HH3WeaponMode): boolean =>
  specialCharacteristics(mode, 'Ordnance').some((word) => BOOSTED_VALUES.has(word))

function boostsOf(mode: HH3WeaponMode, { stationary, charged, forceActive }: HH3AttackToggles) {
  const raised = [...boostedValuesOf(mode, 'Heavy', stationary), ...boostedValuesOf(mode, 'Impact', charged)]
  const doubled = [
    ...boostedValuesOf(mode, 'Force', forceActive),
    ...boostedValuesOf(mode, 'Ordnance', stationary),
  ]
  return {
    bonus: (lane: BoostedValue) => raised.filter((own) => own === lane).length,
    doubles: (lane: BoostedValue) => (doubled.includes(lane) ? 2 : 1),
  }
}

// ---- The attack ----

const UNCOUNTED_RULES: readonly [rule: string, effect: string][] = [
  ['Murderous Strike', trk('Instant Death on its trigger')],
  ['Aflame', trk('a Leadership modifier')],
  ['Phage', trk('a post-attack Characteristic reduction')],
  ['Pinning', trk('a Pinning Check')],
  ['Shock', trk('a Status on the target')],
  ['Stun', trk('a Status on the target')],
  ['Panic', trk('a Morale effect')],
  ['Suppressive', trk('a Suppression effect')],
  ['Precision', trk('wound allocation control')],
  ['Detonation', trk('a Vehicles-and-immobile-only restriction')],
  ['Barrage', trk('indirect fire and scatter')],
  ['Ordnance', trk('its firing restrictions')],
]

/**
 * The chances of each kind of hit for one attack. `special` hits wound without a roll, and include the `critical` ones.
 */
interface HitChances {
  normal: number
  special: number
  critical: number
}

interface Attack {
  attacker: HH3AttackerProfile
  mode: HH3WeaponMode
  defender: HH3DefenderProfile
  toggles: HH3AttackToggles
  /** Collects notes for the player, in order. */
  note: (text: string) => void
}

/** With this rule, melee attacks after a charge are critical hits on a 6. */
export const LIGHTNING_BLOWS = 'Lightning Blows'

function hitChances({ attacker, mode, defender, toggles, note }: Attack): HitChances {
  const vehicle = defender.kind === 'vehicle'
  const skill = (value = 4) => within(value, 1, 10) - 1
  const { tn, auto, critOn, fail } =
    mode.kind === 'melee'
      ? {
          tn: MELEE_HIT[skill(attacker.ws)]![skill(vehicle ? undefined : defender.ws)]!,
          auto: false,
          critOn: NEVER,
          fail: false,
        }
      : rangedHit(attacker.bs ?? 4, toggles.snapShots)
  if (fail) note(tr('Snap Shots at BS 1 automatically fail.'))
  const charging = toggles.charged && hasSpecial(mode, LIGHTNING_BLOWS) ? 6 : NEVER
  const critical = Math.min(critOn, charging, specialX(mode, 'Critical Hit') ?? NEVER)
  const rending = specialX(mode, 'Rending') ?? NEVER
  if (vehicle && (critical < NEVER || rending < NEVER)) {
    note(tr('Critical and Rending confer no benefit against Vehicles.'))
  }
  if (auto) return vehicle ? { normal: 1, special: 0, critical: 0 } : { normal: 0, special: 1, critical: 1 }
  const overload = specialX(mode, 'Overload') ?? 0
  const hitting = FACES.filter((face) => face >= tn && face > overload)
  const share = (from: number) => (vehicle ? 0 : hitting.filter((face) => face >= from).length / 6)
  const special = share(Math.min(critical, rending))
  return { normal: hitting.length / 6 - special, special, critical: share(critical) }
}

/** The number, Strength, Damage and AP of the attacks. */
function attackValuesOf({ attacker, mode, toggles, note }: Attack) {
  const { bonus, doubles } = boostsOf(mode, toggles)
  const melee = mode.kind === 'melee'
  if (bonus('other')) note(tr('A boost to Initiative does not change the expected damage.'))
  const base = melee ? bearerMod(mode.sm, attacker.s ?? 4) : averageRoll(mode.rs)
  const strength = within(Math.round(base), 1, 10) + bonus('strength')
  // No rule raises the Strength above 10, but some guns have more by themselves.
  const printed = Number(melee ? mode.sm : mode.rs) || 0
  const ap = parseSave(mode.ap)
  const attacksOf = () => {
    const own = melee ? bearerMod(mode.am, attacker.a ?? 1) : averageRoll(mode.fp)
    let each = (own + bonus('attacks')) * doubles('attacks')
    const reaping = melee && toggles.outnumbered ? specialX(mode, 'Reaping Blow') : undefined
    if (reaping !== undefined) {
      each += reaping
      note(
        tr('Reaping Blow ({reaping}): +{reaping} Attacks while outnumbered (never in a Challenge).', {
          reaping,
        }),
      )
    }
    return each * attacker.models
  }
  return {
    attacksOf,
    strength: Math.max(printed, Math.min(10, strength * doubles('strength'))),
    damage: (averageRoll(mode.d) + bonus('damage')) * doubles('damage'),
    ap: doubles('ap') === 2 ? 2 : ap && Math.max(2, ap - bonus('ap')),
  }
}

const NO_EFFECT: Omit<HH3AttackResult, 'attacks' | 'hits' | 'notes'> = {
  wounds: 0,
  unsaved: 0,
  damage: 0,
  slain: 0,
  glances: 0,
  penetrations: 0,
  hullPoints: 0,
}

export function resolveAttack(
  attacker: HH3AttackerProfile,
  mode: HH3WeaponMode,
  defender: HH3DefenderProfile,
  toggles: HH3AttackToggles = {},
): HH3AttackResult {
  const notes: string[] = []
  const note = (text: string) => {
    notes.push(text)
  }
  const attack: Attack = { attacker, mode, defender, toggles, note }
  const covered = modelsHitByTemplate(defender, toggles.modelsUnderTemplate)
  const force = attackValuesOf(attack)
  let attacks: number
  let chances: HitChances
  const several = covered > 1
  if (isTemplate(mode)) {
    if (several) {
      note(
        tr('Template: {covered} models under the template per firing model (adjust in the controls).', {
          covered,
        }),
      )
    }
    attacks = covered * attacker.models * Math.max(1, averageRoll(mode.fp))
    chances = { normal: 1, special: 0, critical: 0 }
  } else {
    attacks = force.attacksOf()
    chances = hitChances(attack)
    const blast = specialX(mode, 'Blast')
    if (blast !== undefined && several) {
      note(
        tr(
          'Blast ({blast}"): a hit covers {covered} models (adjust in the controls); scatter residue is not modelled.',
          { blast, covered },
        ),
      )
      const { normal, special, critical } = chances
      chances = { normal: normal * covered, special: special * covered, critical: critical * covered }
    }
  }
  for (const [rule, effect] of UNCOUNTED_RULES) {
    if (hasSpecial(mode, rule) && !(rule === 'Ordnance' && isStrongerIfStationary(mode))) {
      note(tr('{rule} ({effect}) does not change the expected numbers here.', { rule, effect: tr(effect) }))
    }
  }
  const overload = specialX(mode, 'Overload')
  if (overload !== undefined) {
    note(tr('Overload ({overload}): misfire self-hits are not modelled.', { overload }))
  }

  const hits = attacks * (chances.normal + chances.special)
  const outcome =
    defender.kind === 'vehicle'
      ? againstVehicle(hits, force, defender, attack)
      : againstModels(attacks, chances, force, defender, attack)
  return { ...NO_EFFECT, ...outcome, attacks, hits, notes }
}

type AttackValues = Pick<ReturnType<typeof attackValuesOf>, 'strength' | 'damage' | 'ap'>

/** The chance that the best of these saves fails. */
const fails = (...saves: (number | undefined)[]): number =>
  1 - rolls(Math.min(NEVER, ...saves.map((save) => save ?? NEVER)))

function againstVehicle(
  hits: number,
  { strength, damage }: AttackValues,
  { av, hp, inv, cover, superHeavyOrFlyer }: HH3VehicleTarget,
  { mode, toggles, note }: Attack,
) {
  const melts = Boolean(toggles.meltaRange) && specialX(mode, 'Melta') !== undefined
  const pierces = melts || hasSpecial(mode, 'Armourbane')
  const beyond = FACES.filter((face) => face + strength > av).length / 6
  const even = FACES.some((face) => face + strength === av) ? 1 / 6 : 0
  const unsaved = hits * fails(parseSave(inv), parseSave(cover))
  const glances = unsaved * (pierces ? 0 : even)
  const penetrations = unsaved * (beyond + (pierces ? even : 0))
  if (superHeavyOrFlyer) {
    note(tr('Super-heavies and Flyers never roll the damage table: a glance strips 1 Hull Point.'))
  } else if (even && !pierces) {
    note(tr('Glancing hits roll the damage table (a status); the repeat-strip hull point is not modelled.'))
  }
  const each = Math.min(hp, Math.max(0, damage) * (melts ? 2 : 1))
  const hullPoints = Math.min(hp, penetrations * each + (superHeavyOrFlyer ? glances : 0))
  return { glances, penetrations, hullPoints }
}

function againstModels(
  attacks: number,
  { normal, special, critical }: HitChances,
  { strength, damage, ap }: AttackValues,
  { t, w, sav, inv, cover, models = Number.POSITIVE_INFINITY }: HH3InfantryTarget,
  { mode, note }: Attack,
) {
  const woundOn = woundTarget(Math.min(10, strength), t)
  const breaching = specialX(mode, 'Breaching') ?? NEVER
  const shred = specialX(mode, 'Shred') ?? NEVER
  const poisoned = specialX(mode, 'Poisoned') ?? NEVER
  const armour = parseSave(sav)
  const others = [parseSave(inv), parseSave(cover)]
  const sum = { wounds: 0, unsaved: 0, damage: 0, slain: 0 }
  /** Adds the average result of `count` wounds. `face` is the wound roll, `more` the extra damage of a critical hit. */
  const wound = (count: number, face: number, more = 0) => {
    const pierces = face >= breaching ? 2 : ap
    const each = damage + (face >= shred ? 1 : 0) + more
    const unsaved =
      count * fails(pierces === undefined || pierces > (armour ?? 0) ? armour : undefined, ...others)
    sum.wounds += count
    sum.unsaved += unsaved
    sum.damage += unsaved * each
    sum.slain += unsaved * Math.min(each, w)
  }
  for (const face of FACES) if (face >= Math.min(woundOn, poisoned)) wound((attacks * normal) / 6, face)
  // Special hits wound without a roll, as if it had been a 6. Critical ones do 1 more damage.
  wound(attacks * (special - critical), 6)
  wound(attacks * critical, 6, 1)
  if (woundOn === NEVER && poisoned === NEVER && normal > 0) {
    note(tr('S{strength} cannot wound T{t}.', { strength, t }))
  }

  const deflagrate = specialX(mode, 'Deflagrate') ?? 0
  const follows = woundTarget(Math.min(deflagrate, 10), Math.min(t, 10))
  if (deflagrate && sum.unsaved && follows < NEVER) {
    note(
      tr('Deflagrate ({deflagrate}): {hits} follow-on hits resolved once.', {
        deflagrate,
        hits: withLocalDecimals(sum.unsaved.toFixed(2)),
      }),
    )
    const wounds = sum.unsaved * rolls(follows)
    const unsaved = wounds * fails(armour, ...others)
    sum.wounds += wounds
    sum.unsaved += unsaved
    sum.damage += unsaved
    sum.slain += unsaved * Math.min(1, w)
  }
  note(tr('Expected slain treats each unsaved wound as min(D, W); mid-model carryover is not modelled.'))
  return { ...sum, slain: Math.min(models, sum.slain / Math.max(1, w)) }
}
