/*
 * Works out what the cards of both sides show once the effects of an attack are known.
 * `displayWith` goes through the attacker's effects and then the defender's, changes a copy of the
 * weapon row, and remembers which characteristics moved so that their limits can be applied at the
 * end. `defenderStats` does the same for the defender's stat blocks and adds a note that names the
 * rules responsible. The inputs aren't mutated: a change builds a new object.
 */
import type { EditionId, StatKey, WeaponStatKey } from '@/w40k/data/records'
import { boostDir, boundCharacteristic, boundMoved, bump } from '@/w40k/lists/stats/characteristics'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'
import { type BuffedWeapon, bumpDice, type WeaponRowBuff, weaponBuffer } from '@/w40k/lists/stats/weaponBuffs'
import type { AttackProfile } from './attackers'
import { statBlocksOf } from './defenders'
import { appliesToWeaponKind, type OfferedEffect } from './offers'
import type { AttackOutline } from './outline'
import type { EffectSpec } from './records'
import type { ThreatSide } from './sides'

// Weapons and characteristics with the effects in force, for display only: the engine doesn't read them.

export interface EffectSpecWithSource {
  spec: EffectSpec
  source: string
}

/**
 * Reads leading digits only: "4+" gives 4 and "2D6" gives 2, while "D6" or "N/A" gives undefined.
 */
const numberIn = (text: string): number | undefined => {
  const value = Number.parseInt(text, 10)
  return Number.isNaN(value) ? undefined : value
}

/** How much of a skill bonus still counts. All bonuses together give 1 at most, and no skill gets better than 2+. */
function skillStep(wanted: number, now: string, printed: string): number {
  // With a printed 4+ and a wish of 1, a current 4+ gives 1. A current 3+ gives 0, as the one step
  // is used up, and 2+ gives 0 because of the limit. A skill already worsened to 5+ may win back
  // more than one step.
  const [skill, before] = [numberIn(now), numberIn(printed)]
  if (skill === undefined) return 0
  const gained = before === undefined ? 0 : before - skill
  return Math.min(Math.max(0, 1 - gained), skill - Math.max(2, skill - wanted))
}

export function displayWith(
  { display, input }: AttackProfile,
  attack: readonly EffectSpecWithSource[],
  defence: readonly EffectSpecWithSource[],
  edition: EditionId,
): BuffedWeapon {
  // Copies, because `put` writes to them and `display` must stay as it was.
  const boosts = { ...display.boosts }
  const sources = [...display.sources]
  const changed = new Set<WeaponStatKey>()
  let weapon = display.weapon
  // `step` only tells `boostDir` the direction, the new value is in `text`. If the text stays the
  // same, neither a boost nor a source is recorded.
  const put = (key: WeaponStatKey, text: string, step: number, source: string) => {
    if (text === weapon[key]) return
    weapon = { ...weapon, [key]: text }
    boosts[key] = boostDir(key, step)
    changed.add(key)
    if (!sources.includes(source)) sources.push(source)
  }
  // The order within a spec matters: a fixed Strength overrides its own delta, while a Damage
  // delta is added on top of a fixed Damage. Later effects start from what earlier ones left.
  for (const { spec, source } of attack) {
    const set = (key: WeaponStatKey, value: number | undefined, text = `${value}`) => {
      if (value !== undefined) put(key, text, value - (numberIn(weapon[key]) ?? 0), source)
    }
    if (spec.strengthDelta) put('s', bump(weapon.s, spec.strengthDelta), spec.strengthDelta, source)
    if (spec.attacksDelta) put('a', bumpDice(weapon.a, spec.attacksDelta), spec.attacksDelta, source)
    if (spec.attacksConst !== undefined) put('a', `${spec.attacksConst}`, 1, source)
    set('s', spec.strengthConst)
    set('d', spec.damageConst)
    // An absent `skillConst` makes the text "undefined+", but `set` drops it because the value is
    // undefined.
    set('skill', spec.skillConst, `${spec.skillConst}+`)
    if (spec.damageDelta) put('d', bumpDice(weapon.d, spec.damageDelta), spec.damageDelta, source)
    if (spec.improveAp) put('ap', bump(weapon.ap, -spec.improveAp), -spec.improveAp, source)
    // Measured against the unchanged `display.weapon`, so bonuses from several effects share one
    // allowance.
    const step = spec.skillImprove ? skillStep(spec.skillImprove, weapon.skill, display.weapon.skill) : 0
    if (step > 0) put('skill', bump(weapon.skill, -step), -step, source)
  }
  for (const { spec, source } of defence) {
    if (!spec.strengthDelta || !appliesToWeaponKind(spec, input.kind)) continue
    put('s', bump(weapon.s, spec.strengthDelta), spec.strengthDelta, source)
  }
  // The limits come after both loops, so a value may pass them on the way and come back.
  if (!changed.size) return display
  const { values } = boundMoved({ values: weapon, printed: display.weapon, changed, boosts, edition })
  return { weapon: values, boosts, sources }
}

const labelOf = ({ name }: OfferedEffect) => name

/** The blocks with one characteristic changed by `step`. */
function moved(blocks: readonly StatBlock[], key: StatKey, step: number, edition: EditionId): StatBlock[] {
  if (!step) return [...blocks]
  return blocks.map((block) => ({
    ...block,
    stats: { ...block.stats, [key]: boundCharacteristic(key, bump(block.stats[key], step), edition) },
    boosts: { ...block.boosts, [key]: boostDir(key, step) },
  }))
}

const noted = (blocks: readonly StatBlock[], note: string): StatBlock[] =>
  blocks.map((block) => ({ ...block, notes: [...block.notes, note] }))

const sumOf = (values: readonly (number | undefined)[]): number =>
  values.reduce<number>((sum, n) => sum + (n ?? 0), 0)

/** The defender's characteristics, changed by its own effects and by the attacker's. */
export function defenderStats({ defender, target, imposing }: AttackOutline): StatBlock[] {
  const { edition, units } = defender.view.force
  let blocks = statBlocksOf(units[0])
  // A Toughness that depends on the weapon, or that only part of the unit has, can't be shown for
  // the whole card.
  const own = target.defences.filter(
    ({ spec, reach }) => spec.toughnessDelta && !spec.weaponIf && reach.whole,
  )
  const tougher = sumOf(own.map(({ spec }) => spec.toughnessDelta))
  if (tougher) {
    const sources = [...new Set(own.map(({ effect }) => labelOf(effect)))].join(', ')
    blocks = noted(moved(blocks, 'T', tougher, edition), `${signedNumber(tougher)} T (${sources})`)
  }
  const general = imposing.filter(({ spec }) => !spec.weaponIf)
  const toughness = sumOf(general.map(({ spec }) => spec.targetToughnessDelta))
  const saves = sumOf(general.map(({ spec }) => spec.targetSaveMod))
  if (!toughness && !saves) return blocks
  const sources = [...new Set(general.map(({ effect }) => labelOf(effect)))].join(', ')
  // The sign flips: a save modifier of -1 is a step of +1, which turns 3+ into 4+.
  const after = moved(moved(blocks, 'T', toughness, edition), 'Sv', -saves, edition)
  return noted(after, `${sources} (attacker-imposed)`)
}

/** A side's stats as its card shows them before an attack has been calculated. */
export const sideStatBlocks = ({ force }: ThreatSide): StatBlock[] => statBlocksOf(force.units[0])
export const sideWeaponBuff = ({ force }: ThreatSide): WeaponRowBuff => weaponBuffer(force.units[0].sheet)

export const signedNumber = (value: number): string => (value > 0 ? `+${value}` : `${value}`)
