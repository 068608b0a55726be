import type {
  DefenderInput,
  Distribution,
  ReRollToken,
  RerollMode,
  RollKind,
  SlotProfile,
  WeaponInput,
} from '../records'
import { ALWAYS_ZERO, mean } from './distributions'
import {
  fnpAgainst,
  hitRoll,
  mitigate,
  type RollOutcome,
  type RollOutcomes,
  rollOutcomes,
  savedChance,
  savesOfModel,
  valueForModel,
  woundRoll,
} from './rolls'

/** Consecutive models that have the same saves against a weapon. */
export interface ModelsWithSameSaves {
  count: number
  saved: number
  /** The chance to save a critical wound, which may have a better AP. */
  savedOnCrit: number
  /** The Feel No Pain roll; 7 means none. */
  fnp: number
  fnpVsMortals: number
  /** The saves of a model that has lost a wound, if they differ. */
  hurt?: ModelsWithSameSaves
}

/**
 * Decides which single-use re-roll is spent on a failed roll. Each list is indexed by the set of re-rolls that are
 * left, as a bit mask, and contains the index of the re-roll to spend, or -1 for none.
 */
interface Spending extends Record<RollKind, readonly number[]> {
  /** For each re-roll that can be used once: whether it turns the roll into a 6 instead of rolling again. */
  sixes: readonly boolean[]
}

/**
 * All that decides what a weapon does to its target. The engine reads nothing else, so that equal parameters mean equal
 * results, whatever changed the weapon or the target.
 */
export interface AttackParameters {
  count: number
  attacks: Distribution
  hit: RollOutcomes
  wound: RollOutcomes
  sustained: Distribution
  lethal: boolean
  devastating: boolean
  damage: Distribution
  /** Never empty, even if the target has no models left. */
  models: readonly ModelsWithSameSaves[]
  /** The chance that a hazard roll fails; 0 if none is made. */
  hazard: number
  spending: Spending | null
}

const NO_CHANCE: RollOutcome = { fail: 0, normal: 0, crit: 0 }
const HITS: RollOutcome = { fail: 0, normal: 1, crit: 0 }
const ALWAYS_HITS: RollOutcomes = { plain: HITS, unspent: HITS, spent: NO_CHANCE }

const sameProfile = (a: SlotProfile, b: SlotProfile): boolean =>
  a === b ||
  (a.save === b.save &&
    a.invuln === b.invuln &&
    a.frail === b.frail &&
    a.fnp === b.fnp &&
    a.fnpMortalsOnly === b.fnpMortalsOnly &&
    a.fnpVsMortals === b.fnpVsMortals)

function savingModels(weapon: WeaponInput, defender: DefenderInput): ModelsWithSameSaves[] {
  const betterAp = weapon.devastating ? 0 : (weapon.apOnCritWound ?? 0)
  const models: ModelsWithSameSaves[] = []
  let before: SlotProfile | undefined
  for (let slot = 0; slot < Math.max(1, defender.woundTrack.length); slot++) {
    const profile = savesOfModel(defender, slot)
    const alike =
      before !== undefined &&
      sameProfile(profile, before) &&
      valueForModel(weapon.defSaveMod, slot, 0) === valueForModel(weapon.defSaveMod, slot - 1, 0) &&
      valueForModel(weapon.fnpAgainst, slot, 7) === valueForModel(weapon.fnpAgainst, slot - 1, 7)
    before = profile
    if (alike) {
      models[models.length - 1]!.count++
      continue
    }
    const fnp = fnpAgainst(weapon, slot, profile)
    const fnpVsMortals = weapon.devastating ? fnp.mortals : 7
    const savingAs = (own: SlotProfile): ModelsWithSameSaves => {
      const saved = savedChance(weapon, defender, slot, own)
      const savedOnCrit = betterAp ? savedChance(weapon, defender, slot, own, betterAp) : saved
      return { count: 1, saved, savedOnCrit, fnp: fnp.damage, fnpVsMortals }
    }
    models.push({
      ...savingAs(profile),
      ...(profile.frail && { hurt: savingAs({ ...profile, invuln: null }) }),
    })
  }
  return models
}

/** Ids of the single-use re-rolls that the attacker has. */
export function rerollTokensOf(weapons: readonly WeaponInput[]): string[] {
  return [...new Set(weapons.flatMap((weapon) => (weapon.rerollOne ?? []).map((token) => token.id)))]
}

/** For each kind of roll: whether it can fail. `free`: whether another rule already re-rolls every failure. */
type Failing = Record<RollKind, { fails: boolean; free?: boolean }>

function spendingOf(
  own: readonly ReRollToken[],
  tokens: readonly string[],
  failing: Failing,
): Spending | null {
  const held = tokens.map((id) => own.find((token) => token.id === id))
  const tableOf = (kind: RollKind) => {
    const { fails, free } = failing[kind]
    // Spend the re-roll that fits the fewest kinds of roll first.
    const usable = held
      .map((token, at) => ({ at, six: token?.six, rolls: token?.rolls ?? [] }))
      .filter(({ six, rolls }) => fails && rolls.includes(kind) && (six || !free))
      .sort((a, b) => a.rolls.length - b.rolls.length || a.at - b.at)
    const sets = Array.from({ length: 2 ** tokens.length }, (_, set) => set)
    return sets.map((set) => usable.find(({ at }) => (set >> at) & 1)?.at ?? -1)
  }
  const tables = { hit: tableOf('hit'), wound: tableOf('wound'), damage: tableOf('damage') }
  const idle = Object.values(tables).every((table) => table.every((token) => token < 0))
  const sixes = held.map((token) => Boolean(token?.six))
  return idle ? null : { ...tables, sixes }
}

const rerollsAllFailures = (reroll: RerollMode | undefined): boolean =>
  reroll === 'failed' || reroll === 'noncrit'

/** The chance that a hazard roll fails: on a 1 or 2, unless modified. */
function hazardFailureChance({ hazardous, hazardMod = 0, rerollHazard }: WeaponInput): number {
  const chance = hazardous ? Math.min(6, Math.max(0, 2 - hazardMod)) / 6 : 0
  return rerollHazard ? chance * chance : chance
}

const varies = (damage: Distribution): boolean => damage.filter((p) => p > 0).length > 1

export function attackParametersOf(
  weapon: WeaponInput,
  defender: DefenderInput,
  tokens: readonly string[] = [],
): AttackParameters {
  const { devastating = false, rerollOne = [] } = weapon
  const needed = hitRoll(weapon, defender)
  const hit = needed ? rollOutcomes(needed) : ALWAYS_HITS
  const wound = rollOutcomes(woundRoll(weapon, defender))
  const damage = mitigate(weapon.damage, defender)
  const failing = {
    hit: { fails: hit.plain.fail > 0, free: rerollsAllFailures(weapon.rerollHit) },
    wound: { fails: wound.plain.fail > 0, free: rerollsAllFailures(weapon.rerollWound) },
    damage: { fails: varies(damage) },
  }
  return {
    count: weapon.count,
    attacks: weapon.attacks,
    hit,
    wound,
    sustained: (needed && weapon.sustained) || ALWAYS_ZERO,
    lethal: Boolean(needed && weapon.lethal),
    devastating,
    damage,
    models: savingModels(weapon, defender),
    hazard: hazardFailureChance(weapon),
    spending: rerollOne.length && tokens.length ? spendingOf(rerollOne, tokens, failing) : null,
  }
}

const sameNumbers = (a: readonly number[], b: readonly number[]): boolean =>
  a === b || (a.length === b.length && a.every((value, i) => value === b[i]))

const sameOutcome = (a: RollOutcome, b: RollOutcome): boolean =>
  a.fail === b.fail && a.normal === b.normal && a.crit === b.crit

const sameModels = (a: ModelsWithSameSaves, b: ModelsWithSameSaves | undefined): boolean =>
  b !== undefined &&
  (a.hurt ? sameModels(a.hurt, b.hurt) : !b.hurt) &&
  a.count === b.count &&
  a.saved === b.saved &&
  a.savedOnCrit === b.savedOnCrit &&
  a.fnp === b.fnp &&
  a.fnpVsMortals === b.fnpVsMortals

function sameSpending(a: Spending | null, b: Spending | null): boolean {
  if (!a || !b) return a === b
  return (
    sameNumbers(a.hit, b.hit) &&
    sameNumbers(a.wound, b.wound) &&
    sameNumbers(a.damage, b.damage) &&
    a.sixes.every((six, token) => six === b.sixes[token])
  )
}

export const sameAttackParameters = (a: AttackParameters, b: AttackParameters): boolean =>
  a.count === b.count &&
  a.lethal === b.lethal &&
  a.devastating === b.devastating &&
  a.hazard === b.hazard &&
  sameOutcome(a.hit.plain, b.hit.plain) &&
  sameOutcome(a.wound.plain, b.wound.plain) &&
  sameNumbers(a.attacks, b.attacks) &&
  sameNumbers(a.damage, b.damage) &&
  sameNumbers(a.sustained, b.sustained) &&
  a.models.length === b.models.length &&
  a.models.every((models, i) => sameModels(models, b.models[i])) &&
  sameSpending(a.spending, b.spending) &&
  (!a.spending || (sameOutcome(a.hit.spent, b.hit.spent) && sameOutcome(a.wound.spent, b.wound.spent)))

/** The chance that Feel No Pain doesn't prevent a point of damage. */
export const chancePastFnp = (fnp: number): number => (fnp >= 7 ? 1 : (fnp - 1) / 6)

/** The average damage of all attacks of a weapon, including damage beyond a model's wounds. */
export function expectedRawDamage({ hit, wound, ...figures }: AttackParameters): number {
  const { lethal, devastating, damage, models, sustained } = figures
  const { saved, savedOnCrit, fnp, fnpVsMortals } = models[0]!
  const ordinary = mean(damage) * chancePastFnp(fnp)
  const critical = devastating ? mean(damage) * chancePastFnp(fnpVsMortals) : (1 - savedOnCrit) * ordinary
  const perHit = wound.plain.normal * (1 - saved) * ordinary + wound.plain.crit * critical
  const { normal, crit } = hit.plain
  const rolled = normal + crit * ((lethal ? 0 : 1) + mean(sustained))
  const perAttack = rolled * perHit + (lethal ? crit * (1 - saved) * ordinary : 0)
  return figures.count * mean(figures.attacks) * perAttack
}
