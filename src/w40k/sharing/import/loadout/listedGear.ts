import type { WeaponToken } from '../parsedArmy'
import { gearKey, type KnownGear } from './carried'
import { bareWeaponKey, isProfileName, partsJoinedByAnd, singularKey, weaponKey, withoutNumber } from './keys'

/** Number of each listed item, by key. */
export type ListedAmounts = ReadonlyMap<string, number>

/** The most pieces into which an option's name with commas may have been split. */
const MOST_PIECES = 4

/** Joins names that were split at their commas, counts or "and". */
function wholeNames(
  tokens: readonly WeaponToken[],
  { keys, singulars }: KnownGear,
  numbered: boolean,
): WeaponToken[] {
  const isKnown = (key: string) => keys.has(key)
  const whole: WeaponToken[] = []
  for (let at = 0; at < tokens.length; at++) {
    const first = tokens[at]!
    let { name } = first
    let used = at
    let joined = name
    for (let next = at + 1; next < Math.min(tokens.length, at + MOST_PIECES); next++) {
      if (tokens[next]!.line !== first.line) break
      const { count, name: more } = tokens[next]!
      // A number within the name may have been read as a count: "Deff rolla, 2 Kannon and lobba".
      const ways = [`${joined}, ${more}`, `${joined}, ${count} ${more}`]
      const whole = ways.find((text) => isKnown(weaponKey(text)))
      joined = whole ?? ways[count > 1 ? 1 : 0]!
      if (whole) {
        name = whole
        used = next
      }
    }
    // The number may be part of an option's name: "2 Skorcha", "2x Inferno Pistols".
    const [plain, crossed] = [`${first.count} ${name}`, `${first.count}x ${name}`] as const
    const counted = isKnown(weaponKey(crossed)) ? crossed : plain
    const inName = singulars.has(singularKey(counted)) && (numbered || !singulars.has(singularKey(name)))
    const { bearers = 1, ...rest } = first
    const token = inName ? { ...rest, name: counted, count: bearers } : { ...first, name }
    // Parsers may list "A and B" as a whole, and then "A" and "B" again. Use the whole if the unit has an item of that
    // name, otherwise the parts.
    const parts = partsJoinedByAnd(name)
    const offered =
      parts.length > 1 && parts.every((part, n) => tokens[at + 1 + n]?.name === withoutNumber(part))
    if (offered && !isKnown(weaponKey(name))) continue
    whole.push(token)
    at = offered ? at + parts.length : used
  }
  return whole
}

export interface ListedGear {
  listed: ListedAmounts
  /** Keys of the items for which the list gives a number. */
  counted: ReadonlySet<string>
  /**
   * The items' names as written in the list, by key. Items that the list only mentions among a model's rules are left
   * out.
   */
  names: ReadonlyMap<string, string>
  /** Listed items that no model of the unit can have. */
  unknown: readonly WeaponToken[]
}

/**
 * Counts the listed wargear. `forEach`: in "2 with 2x Plasma rifle", each model has two rifles. `numbered`: "2 Skorcha"
 * is the name of one option, not two weapons.
 */
export function listedGear(
  tokens: readonly WeaponToken[],
  gear: KnownGear,
  { forEach = false, numbered = false } = {},
): ListedGear {
  const { keys, singulars, names, joined, renamed } = gear
  const isKnown = (key: string) => keys.has(key)
  const listed = new Map<string, number>()
  const counted = new Set<string>()
  const said = new Map<string, string>()
  const unknown: WeaponToken[] = []
  const profiles = new Map<string, Map<string, number>>()
  const ruled = new Map<string, Map<string, number>>()
  const add = (map: Map<string, number>, key: string, n: number) => map.set(key, (map.get(key) ?? 0) + n)
  const keyOf = ({ name, model, rule }: WeaponToken): string | undefined => {
    const sure = [weaponKey(name), bareWeaponKey(name), gearKey(name)].find(isKnown)
    return (
      sure ??
      joined.get(weaponKey(name)) ??
      (model || rule
        ? undefined
        : (singulars.get(singularKey(name)) ??
          // "Melta" is a meltagun, not a melta mine.
          singulars.get(`${singularKey(name)}gun`) ??
          names.same(name) ??
          names.misspelt(name)))
    )
  }
  const open = wholeNames(tokens, gear, numbered).flatMap((token) => {
    const today = renamed.get(weaponKey(token.name))
    return today?.length ? today.map((name) => ({ ...token, name })) : token
  })
  for (const token of open) {
    const { name, rule, bearers = 1 } = token
    const count = token.count * (forEach ? bearers : 1)
    const key = keyOf(token)
    if (!key) {
      // "Slugga and big choppa" may be one item in the list but two in the game data. The name of a model stays whole.
      const parts = (token.model ? [name] : partsJoinedByAnd(name)).map((part) => ({
        ...token,
        name: withoutNumber(part),
        count: Number.parseInt(part, 10) || token.count,
      }))
      if (parts.length > 1 && parts.some(keyOf)) open.push(...parts)
      else if (!renamed.has(weaponKey(name))) unknown.push(token)
      continue
    }
    if (token.counted) counted.add(key)
    if (!rule) said.set(key, said.get(key) ?? name)
    const isOneOfSeveral = isProfileName(name) || joined.has(weaponKey(name))
    const named = rule ? ruled : isOneOfSeveral ? profiles : undefined
    if (named) {
      const byName = named.get(key) ?? new Map<string, number>()
      add(byName, name.toLowerCase(), count)
      named.set(key, byName)
    } else add(listed, key, count)
  }
  for (const [key, byName] of profiles) add(listed, key, Math.max(...byName.values()))
  // Gear with a rule may also be listed as wargear, so don't count it twice.
  for (const [key, byName] of ruled) listed.set(key, Math.max(listed.get(key) ?? 0, ...byName.values()))
  return { listed, counted, names: said, unknown }
}
