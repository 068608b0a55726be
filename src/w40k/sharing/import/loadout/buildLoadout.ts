import type { Composition, Datasheet } from '@/w40k/data/records'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import { setWeaponCount } from '@/w40k/lists/loadout/edit'
import { wargearCost } from '@/w40k/lists/loadout/kitCost'
import { costKey, optKey } from '@/w40k/lists/loadout/nameKeys'
import type { UnitComp } from '@/w40k/lists/records'
import type { ParsedUnit, WeaponToken } from '../parsedArmy'
import { type KnownGear, loadoutNamesOf } from './carried'
import { type BestLoadoutFit, fitLoadout, missingFromLoadout, withUsualItemCounts } from './fitLoadout'
import { singularKey, weaponKey, withoutNumber } from './keys'
import { listedGear } from './listedGear'
import { modelCountsByWeapons } from './modelCountsByWeapons'

export interface BuiltLoadout {
  comp: UnitComp
  wargearPoints: number
  /** How much the loadout differs from the list; 0 if it has exactly what is listed. */
  distance: number
  /** Listed items that the loadout lacks, and how many of each. */
  missing: readonly { name: string; n: number }[]
  /** Listed items that no model of the unit can have. Some may not be wargear at all. */
  unknown: readonly WeaponToken[]
}

type Described = Omit<BuiltLoadout, 'wargearPoints'>

/** The loadout that a unit's listed wargear describes, or the default one if no wargear is listed. */
export function buildLoadout(
  datasheet: Datasheet,
  unit: Pick<ParsedUnit, 'weapons'>,
  size: number,
  composition: Composition | null | undefined = datasheet.composition,
): BuiltLoadout | undefined {
  if (!composition) return undefined
  const described = withPlurals(composition, size, unit.weapons ?? [])
  return { ...described, wargearPoints: wargearCost(composition, described.comp, datasheet.wargear) }
}

/** The default loadout, with options that cost points replaced by free ones. Undefined if it still costs points. */
export function zeroCostLoadout(
  { wargear = [] }: Datasheet,
  { composition, size }: { composition?: Composition | null; size: number },
): BuiltLoadout | undefined {
  if (!composition) return undefined
  const priced = new Set(wargear.map(({ name }) => costKey(name)))
  const isFree = ({ name }: { name: string }) => !priced.has(costKey(name))
  let comp = defaultComp(composition, size)
  for (const { name: model, weaponGroups } of composition.models) {
    for (const group of weaponGroups) {
      const free = group.options.find(isFree)
      if (!free || isFree(group.options[0]!)) continue
      const place = { model, group, key: optKey(free) }
      comp = setWeaponCount({ composition, size, comp }, place, comp.counts[model] ?? 0)
    }
  }
  if (wargearCost(composition, comp, wargear)) return undefined
  return { comp, wargearPoints: 0, distance: 0, missing: [], unknown: [] }
}

/**
 * Possible readings of the numbers, the likeliest first: in "2 with 2x Plasma rifle", each model may have two rifles or
 * one, and "2 Skorcha" may be an option's name.
 */
function readings(tokens: readonly WeaponToken[], { singulars }: KnownGear) {
  const isShared = tokens.some(({ bearers }) => bearers)
  const isEach = tokens.some(({ each }) => each)
  const isName = tokens.some(({ name, count }) => count > 1 && singulars.has(singularKey(`${count} ${name}`)))
  const ways = isShared ? [isEach, !isEach] : [false]
  return (isName ? [false, true] : [false]).flatMap((numbered) =>
    ways.map((forEach) => ({ forEach, numbered })),
  )
}

/**
 * Reads an option's name such as "2 inferno pistols" as two inferno pistols, since some lists name weapons instead of
 * options.
 */
function spelledOut(tokens: readonly WeaponToken[]): WeaponToken[][] {
  const weapons = tokens.map((token) => {
    const name = withoutNumber(token.name)
    return name === token.name
      ? token
      : { ...token, name, count: token.count * (Number.parseInt(token.name, 10) || 1) }
  })
  return weapons.some((token, at) => token !== tokens[at]) ? [weapons] : []
}

function describedLoadout(
  composition: Composition,
  size: number,
  tokens: readonly WeaponToken[],
  usual = defaultComp(composition, size),
): Described {
  const { byOption, byWeapon, gear } = loadoutNamesOf(composition)
  const shown = modelCountsByWeapons(composition, tokens)
  const guesses = [...(shown ? [{ ...usual, counts: { ...usual.counts, ...shown } }] : []), usual]
  let best: BestLoadoutFit | undefined
  const ways = [tokens, ...spelledOut(tokens)].flatMap((said) =>
    readings(said, gear).map((reading) => ({ said, reading })),
  )
  for (const { said, reading } of ways) {
    const gearListed = listedGear(said, gear, reading)
    const { listed, unknown } = gearListed
    if (!listed.size) return { comp: usual, distance: 0, missing: [], unknown }
    for (const guess of guesses) {
      for (const wording of [byOption, byWeapon]) {
        const fit = fitLoadout(composition, size, listed, wording, guess)
        if (!fit.distance) return { ...fit, missing: [], unknown }
        if (!best || fit.distance < best.distance) best = { ...fit, ...gearListed, wording, guess }
      }
    }
  }
  const { distance, listed, names, unknown } = best!
  const comp = withUsualItemCounts(composition, size, best!)
  const lacks = [byOption, byWeapon].map((wording) =>
    missingFromLoadout(composition, size, listed, wording, comp),
  )
  const missing = [...names].flatMap(([key, name]) => {
    // A list may name either options or the weapons that they give. An item is only missing if it is missing in both
    // readings, so take the smaller number.
    const n = Math.min(...lacks.map((lacking) => lacking.get(key) ?? 0))
    return n ? { name, n } : []
  })
  return { comp, distance, missing, unknown }
}

/** The most of one weapon that a single model is assumed to have. */
const MOST_ALIKE = 4

/** Builds a loadout with as many weapons as a plural can mean: a "Ravager with disintegrators" has three of them. */
function withPlurals(composition: Composition, size: number, tokens: readonly WeaponToken[]): Described {
  const { gear } = loadoutNamesOf(composition)
  const isMixed = tokens.some(({ count }) => count > 1)
  // Some plurals are a single weapon: a Hive Tyrant's "talons", or "Plasma exterminators" beside "2x Assault bolters".
  const isOne = (token: WeaponToken) =>
    size === 1
      ? [...listedGear([token], gear).listed.keys()].some((key) => key.endsWith('s'))
      : isMixed && gear.keys.has(weaponKey(token.name))
  const isPlural = (token: WeaponToken) => {
    const { name, count, counted, model, rule } = token
    return count === 1 && !counted && !model && !rule && /s$/i.test(name) && !isOne(token)
  }
  const plain = describedLoadout(composition, size, tokens)
  const plurals = new Set(tokens.filter(isPlural).map(({ name }) => name))
  for (let count = size > 1 ? size : MOST_ALIKE; plurals.size && count > 1; count--) {
    const counted = tokens.map((token) => (isPlural(token) ? { ...token, count } : token))
    const { comp, missing } = describedLoadout(composition, size, counted, plain.comp)
    // A weapon listed in the plural, such as "lascannons", is only missing if no model has it.
    const lacking = missing
      .map(({ name, n }) => ({ name, n: plurals.has(name) ? Math.floor(n / count) : n }))
      .filter(({ n }) => n > 0)
    // Whether the weapon is also missing if plurals such as "lascannons" count as one.
    const isLackedAnyway = ({ name, n }: (typeof lacking)[0]) =>
      plain.missing.some((other) => other.name === name && other.n >= n)
    if (lacking.every(isLackedAnyway)) return { ...plain, comp, missing: lacking }
  }
  return plain
}
