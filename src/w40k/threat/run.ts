/*
 * Turns two sides, a phase and a situation into an outline, applies the effects to each profile
 * that fires, and resolves these strikes as one group. The same path is then walked again with
 * each inactive switch that counts for the maths, and a comparison with the base run marks the
 * switches that change nothing. Cheap checks on attack parameters and average damage come before a
 * full resolve, and the base run and its variants share one cache. The switch lists must exist
 * before this probing, because it writes its findings into them. Finished runs can be joined into
 * one attack, built from the engine input that each run keeps.
 */
import type { ThreatSituation } from '@/prefs/threatMemory'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'
import type { BuffedWeapon } from '@/w40k/lists/stats/weaponBuffs'
import type { Attack, SideWithActiveEffects } from './activeEffects'
import { type AttackProfile, isMonsterOrVehicle } from './attackers'
import { customFxGroups, toggleCustomFx } from './customFx'
import type { DefenderProfile } from './defenders'
import {
  attackParametersOf,
  expectedRawDamage,
  rerollTokensOf,
  sameAttackParameters,
} from './dice/attackParameters'
import { mean } from './dice/distributions'
import { type AttackCache, averageDamages, resolveAttackGroups, sameWoundTrack } from './dice/engine'
import { defenderStats, displayWith, type EffectSpecWithSource, sideStatBlocks } from './display'
import { assumptionsOf, mathLine } from './explain'
import { attackAfterEffects, effectSpecsForProfile, type WeaponStrike } from './firing'
import { type EffectToggle, tapStratToggle, togglesWithActiveState } from './offers'
import { type AttackOutline, attackOutlineOf, firingProfiles } from './outline'
import type { AttackResult, DefenderInput, SideRole, ThreatPhase, WeaponInput } from './records'
import type { ThreatSide } from './sides'

// Calculates the attack of one unit on another, and everything that the simulator's screen shows about it.

export interface ShownProfile extends AttackProfile {
  enabled: boolean
  display: BuffedWeapon
}

export interface ThreatRun {
  /** Null while no weapon fires. The weapons that deal most come first. */
  result: AttackResult | null
  /**
   * Holds the outline's profiles, including those that don't fire, so its length can differ from
   * that of `trail` and `math`.
   */
  profiles: readonly ShownProfile[]
  defender: Pick<DefenderProfile, 'stealthCover' | 'notes'>
  defenderModels: number
  attackerStats: readonly StatBlock[]
  defenderStats: readonly StatBlock[]
  attackerToggles: readonly EffectToggle[]
  defenderToggles: readonly EffectToggle[]
  attackerCustom: readonly EffectToggle[]
  defenderCustom: readonly EffectToggle[]
  /** Whether cover affects a weapon that fires. `chargeAffects`: whether charging changes the figures. */
  coverAffects: boolean
  /**
   * Stays true in the fight phase if no weapon fires or the probe is skipped, because then nothing
   * has shown that charging is irrelevant.
   */
  chargeAffects: boolean
  assumptions: readonly string[]
  /**
   * One line for each strike in firing order, which can differ from the damage order of
   * `result.perWeapon`.
   */
  trail: readonly string[]
  /** The engine's input for each weapon that fires. */
  math: readonly { input: WeaponInput; psychic: boolean; defender: DefenderInput }[]
  /** The average damage to the attacker from failed hazard rolls. */
  expSelfDamage: number
}

interface RunOptions {
  /** Doesn't check which switches would change nothing. */
  skipToggleProbe?: boolean
}

// ---- Comparing runs ----

const failedHazards = ({ perWeapon }: AttackResult): number =>
  perWeapon.reduce((sum, { hazardFails }) => sum + (hazardFails ? mean(hazardFails) : 0), 0)

/** Each failed hazard roll costs 1 mortal wound, or 3 if all units are a MONSTER or VEHICLE. */
const selfDamage = (result: AttackResult, { force }: ThreatSide): number =>
  failedHazards(result) * (force.units.every(isMonsterOrVehicle) ? 3 : 1)

/**
 * Sorts a copy, because `sort` works in place and would otherwise reorder the array of the result
 * passed in.
 */
const byDealt = (result: AttackResult): AttackResult => ({
  ...result,
  perWeapon: [...result.perWeapon].sort((a, b) => b.expDealt - a.expDealt),
})

/**
 * Nine decimals hide floating-point noise: 0.1 + 0.2 and 0.3 both become "0.300000000", so sums
 * made in a different order still count as equal.
 */
const rounded = (value: number): string => value.toFixed(9)

/** Two runs with the same fingerprint show the same figures. */
export function attackResultFingerprint(result: AttackResult | null): string {
  // Can't collide with a real result, whose fingerprint always contains "|".
  if (!result) return 'none'
  const weapons = result.perWeapon.map(({ name, expRawDamage }) => `${name}:${rounded(expRawDamage)}`)
  return [
    rounded(result.expEffectiveDamage),
    rounded(result.expModelsSlain),
    rounded(result.pUnitDestroyed),
    rounded(failedHazards(result)),
    weapons.join(),
  ].join('|')
}

/** Identifies the switches that a side is offered, so that two offers can be compared. */
export const togglesKey = (toggles: readonly EffectToggle[]): string =>
  toggles.map(({ name, exclusiveMax }) => `${name}${exclusiveMax ? `#${exclusiveMax}` : ''}`).join('|')

const togglesOf = ({ offers, side }: SideWithActiveEffects): EffectToggle[] =>
  togglesWithActiveState(offers, side.activeStratagems)

/**
 * Resolves all strikes as one group. `weapons` and `defenders` run in parallel, so each weapon
 * meets the defender as its own effects left it, while the first strike's defender stands for the
 * group.
 */
const resolved = (strikes: readonly WeaponStrike[], memory: AttackCache): AttackResult | null => {
  const [first] = strikes
  if (!first) return null
  const group = {
    weapons: strikes.map(({ input }) => input),
    defender: first.defender,
    defenders: strikes.map(({ defender }) => defender),
  }
  return byDealt(resolveAttackGroups([group], memory))
}

interface Base {
  outline: AttackOutline
  strikes: readonly WeaponStrike[]
  result: AttackResult
  memory: AttackCache
}

/** Compares the attack with variants of it, such as one with another switch on. Calculates as little as possible. */
function comparison({ outline, strikes, result, memory }: Base) {
  const tokens = rerollTokensOf(strikes.map(({ input }) => input))
  // Kept in strike order, as is `raw`, because variants are compared with them by position.
  const figures = strikes.map(({ input, defender }) => attackParametersOf(input, defender, tokens))
  const raw = [...averageDamages(figures, tokens.length)].map(rounded)
  const print = attackResultFingerprint(result)
  const sides = [outline.attacker, outline.defender]
  // Counts the picks of a side that are switched on. `sameOffer` needs this beside the offers
  // themselves, since the same offers can come with different picks active.
  const openPicks = ({ offers: { picks }, side }: SideWithActiveEffects) =>
    picks.filter(({ toggle }) => side.activeStratagems.includes(toggle.name)).length
  const offerText = (own: readonly SideWithActiveEffects[]) =>
    own.map((side) => togglesKey(togglesOf(side))).join('|')

  /**
   * Whether these attacks give the same result as the current ones. Compares all weapons together, since they may share
   * re-rolls that can be used only once.
   */
  function sameTogether(theirs: readonly WeaponStrike[]): boolean {
    // The tokens are gathered anew from the variant's weapons, since an added effect may bring a
    // shared re-roll that the base attack lacks.
    const shared = rerollTokensOf(theirs.map(({ input }) => input))
    const own = theirs.map(({ input, defender }) => attackParametersOf(input, defender, shared))
    // The index is valid because `sameFigures` has already checked that both attacks fire the same
    // number of weapons with the same names in the same order.
    if (own.every((each, place) => sameAttackParameters(each, figures[place]!))) return true
    let at = 0
    for (const damage of averageDamages(own, shared.length)) if (rounded(damage) !== raw[at++]) return false
    // Equal averages don't prove equal results: a flat 2 damage and an even chance of 1 or 3 both
    // average 2, but against a model with 2 wounds left the first always slays and the second does
    // so half the time. Only the full resolve tells them apart.
    return attackResultFingerprint(resolved(theirs, memory)) === print
  }

  return {
    sameFigures(other: AttackOutline): boolean {
      const firing = firingProfiles(other)
      // A switch that adds or removes a firing weapon counts as a change at once, before any
      // damage is worked out.
      if (firing.length !== strikes.length) return false
      if (firing.some(({ input }, at) => input.name !== strikes[at]!.input.name)) return false
      const theirs: WeaponStrike[] = []
      let alike = true
      for (const profile of firing) {
        const strike = attackAfterEffects(profile, other)
        // `push` returns the new length, so one less is the index of this strike.
        const at = theirs.push(strike) - 1
        // With a shared re-roll in either attack, a weapon can't be judged alone. The strikes
        // worked out so far are reused, and only the remaining profiles still get their effects
        // applied.
        if (tokens.length || strike.input.rerollOne?.length) {
          return sameTogether([
            ...theirs,
            ...firing.slice(at + 1).map((next) => attackAfterEffects(next, other)),
          ])
        }
        const own = attackParametersOf(strike.input, strike.defender)
        if (sameAttackParameters(own, figures[at]!)) continue
        if (rounded(expectedRawDamage(own)) !== raw[at]) return false
        // The parameters differ but the average is the same, so this weapon leaves the question
        // open and the full resolve has to settle it.
        alike = false
      }
      // If each weapon had identical parameters, the result must be the same and the resolve is
      // skipped.
      return alike || attackResultFingerprint(resolved(theirs, memory)) === print
    },
    sameOffer(other: AttackOutline): boolean {
      const theirs = [other.attacker, other.defender]
      const same = theirs.every(
        (side, at) => side.offers === sides[at]!.offers && openPicks(side) === openPicks(sides[at]!),
      )
      // Offers that are different objects may still read the same, so the names and limits of the
      // switches decide. Whether a switch is active is not part of this text.
      return same || offerText(theirs) === offerText(sides)
    },
  }
}

// ---- The switches ----

function customToggles(side: SideRole, { customFx }: ThreatSide): EffectToggle[] {
  // The key of each change becomes the toggle's name, which is what `customFx` holds and what
  // `switchedOn` hands back to `toggleCustomFx`.
  return customFxGroups(side).flatMap(({ group, defs }) =>
    defs.map(({ key, label, exclusiveKey }) => ({
      name: key,
      cost: 0,
      when: group,
      effect: label,
      mathable: true,
      active: customFx.includes(key),
      assumes: [],
      rule: true as const,
      ...(exclusiveKey && { exclusiveKey }),
    })),
  )
}

/**
 * The key names carry meaning: `switchedOn` reads the side from their start and the kind of switch
 * from their end, and `runThreat` spreads them into its result. Renaming one must keep to this
 * pattern.
 */
type Switches = Record<
  'attackerToggles' | 'defenderToggles' | 'attackerCustom' | 'defenderCustom',
  EffectToggle[]
>

/** The attack as it would be with one more switch of the simulator on: a stratagem, a rule or a change by hand. */
function switchedOn(
  attack: Attack,
  list: keyof Switches,
  toggle: EffectToggle,
  toggles: EffectToggle[],
): Attack {
  // For example, "defenderCustom" changes the defender's `customFx`, and "attackerToggles" the
  // attacker's `activeStratagems`.
  const who = list.startsWith('attacker') ? 'attacker' : 'defender'
  const side = attack[who]
  const change = list.endsWith('Custom')
    ? { customFx: toggleCustomFx(side.customFx, toggle.name) }
    : { activeStratagems: tapStratToggle(side.activeStratagems, toggle, toggles) }
  // Builds new objects and leaves `attack` as it was, so that each probe starts from the same base
  // and switches don't pile up.
  return { ...attack, [who]: { ...side, ...change } }
}

// ---- The run ----

function shownProfiles({ attacker, profiles, target }: AttackOutline): ShownProfile[] {
  // Only effects of the target with a strength change other than zero are passed on to the weapon
  // displays, each with the name of its source.
  const weakening = target.defences
    .filter(({ spec }) => spec.strengthDelta)
    .map(({ spec, effect }) => ({ spec, source: effect.name }))
  // Changes made by hand are left out of the displayed characteristics, though they remain in the
  // outline.
  const printed = attacker.effects.filter(({ from }) => from !== 'custom')
  return profiles.map((profile) => {
    const changes = printed.flatMap((effect) =>
      effectSpecsForProfile(effect, profile).map(
        (spec): EffectSpecWithSource => ({ spec, source: effect.name }),
      ),
    )
    return { ...profile, display: displayWith(profile, changes, weakening, attacker.view.force.edition) }
  })
}

export function runThreat(
  attacker: ThreatSide,
  defender: ThreatSide,
  phase: ThreatPhase,
  situation: ThreatSituation,
  { skipToggleProbe = false }: RunOptions = {},
): ThreatRun {
  // A new cache for each call, shared by the base attack and the variants that need a full
  // resolve.
  const memory: AttackCache = []
  const outline = attackOutlineOf({ attacker, defender, phase, situation })
  const strikes = firingProfiles(outline).map((profile) => attackAfterEffects(profile, outline))
  const result = resolved(strikes, memory)
  const attack: Attack = {
    attacker: outline.attacker.side,
    defender: outline.defender.side,
    phase,
    situation,
  }
  const switches: Switches = {
    attackerToggles: togglesOf(outline.attacker),
    defenderToggles: togglesOf(outline.defender),
    attackerCustom: customToggles('attack', attacker),
    defenderCustom: customToggles('defense', defender),
  }
  let chargeAffects = phase === 'fight'
  if (result && !skipToggleProbe) {
    const base = comparison({ outline, strikes, result, memory })
    for (const list of Object.keys(switches) as (keyof Switches)[]) {
      for (const toggle of switches[list]) {
        // Skipped switches keep `noEffect` unset, so its absence doesn't mean that a switch was
        // found to matter.
        if (toggle.active || !toggle.mathable) continue
        const other = attackOutlineOf(switchedOn(attack, list, toggle, switches[list]), outline)
        // Both checks are needed: a switch that leaves the figures alone but changes which other
        // switches are offered isn't without effect. The mark is set on the very objects that are
        // returned below.
        if (base.sameOffer(other) && base.sameFigures(other)) toggle.noEffect = true
      }
    }
    if (chargeAffects) {
      const other = { ...attack, situation: { ...situation, charged: !situation.charged } }
      // Flips `charged` either way and compares only the figures; a change in the offered switches
      // doesn't count here.
      chargeAffects = !base.sameFigures(attackOutlineOf(other, outline))
    }
  }
  // Judges the weapons alone: one ranged weapon that has a skill value and ignores neither cover
  // nor debuffs is enough, whether or not the target is in cover now.
  const coverAffects = strikes.some(
    ({ input }) =>
      input.kind === 'ranged' && input.skill !== null && !input.ignoresCover && !input.ignoreDebuffs,
  )
  const toggles = [...switches.attackerToggles, ...switches.defenderToggles]
  return {
    result,
    profiles: shownProfiles(outline),
    defender: { stealthCover: outline.target.profile.stealthCover, notes: outline.notes },
    defenderModels: outline.target.profile.models.length,
    attackerStats: sideStatBlocks(attacker),
    defenderStats: defenderStats(outline),
    ...switches,
    coverAffects,
    chargeAffects,
    assumptions: assumptionsOf(situation, outline, coverAffects, toggles),
    trail: strikes.map(mathLine),
    math: strikes.map(({ input, profile, defender: met }) => ({
      input,
      psychic: profile.psychic,
      defender: met,
    })),
    expSelfDamage: result ? selfDamage(result, attacker) : 0,
  }
}

/**
 * Self-damage is summed over the runs that fire, while the number of models is taken from the
 * first of them.
 */
export type JointAttackResult = Pick<ThreatRun, 'defenderModels' | 'expSelfDamage'> & { result: AttackResult }

/** The result of several attackers that strike one after another; null if none attacks or their targets differ. */
export function runTogether(runs: readonly (ThreatRun | null)[]): JointAttackResult | null {
  // Drops missing runs and those without a firing weapon, so that `math[0]` exists for each run
  // that remains.
  const firing = runs.filter((run): run is ThreatRun => Boolean(run?.result && run.math.length))
  const groups = firing.map(({ math }) => ({
    weapons: math.map(({ input }) => input),
    defender: math[0]!.defender,
    defenders: math.map(({ defender }) => defender),
  }))
  const [first] = groups
  // Each target is compared with the first one. The groups keep the order of `runs`, which is the
  // order of striking.
  if (!first || groups.some(({ defender }) => !sameWoundTrack(defender, first.defender))) return null
  return {
    result: resolveAttackGroups(groups),
    defenderModels: firing[0]!.defenderModels,
    expSelfDamage: firing.reduce((sum, run) => sum + run.expSelfDamage, 0),
  }
}
