import type { WeaponToken } from '../parsedArmy'
import { gearKey, type KnownGear } from './carried'
import { bareWeaponKey, isProfileName, partsAtAnd, singularKey, weaponKey, withoutNumber } from './keys'

/** How much of what a list names, by key. */
export type Listed = ReadonlyMap<string, number>

/** Option names with commas reach us in up to so many pieces. */
const MOST_PIECES = 4

/** Puts names together again that were cut at their commas, counts or "and". */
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
      // "Deff rolla, 2 Kannon and lobba"
      const ways = [`${joined}, ${more}`, `${joined}, ${count} ${more}`]
      const whole = ways.find((text) => isKnown(weaponKey(text)))
      joined = whole ?? ways[count > 1 ? 1 : 0]!
      if (whole) {
        name = whole
        used = next
      }
    }
    // "2 Skorcha", "2x Inferno Pistols"
    const [plain, crossed] = [`${first.count} ${name}`, `${first.count}x ${name}`] as const
    const counted = isKnown(weaponKey(crossed)) ? crossed : plain
    const inName = singulars.has(singularKey(counted)) && (numbered || !singulars.has(singularKey(name)))
    const { bearers = 1, ...rest } = first
    const token = inName ? { ...rest, name: counted, count: bearers } : { ...first, name }
    // Readers that can't tell offer "A and B" beside "A" and "B".
    const parts = partsAtAnd(name)
    const offered =
      parts.length > 1 && parts.every((part, n) => tokens[at + 1 + n]?.name === withoutNumber(part))
    if (offered && !isKnown(weaponKey(name))) continue
    whole.push(token)
    at = offered ? at + parts.length : used
  }
  return whole
}

export interface ListedGear {
  listed: Listed
  /** Of which the list tells a number. */
  counted: ReadonlySet<string>
  /** How the list names each of them, but for what is told by a rule alone. */
  names: ReadonlyMap<string, string>
  /** What no model of the unit has. */
  unknown: readonly WeaponToken[]
}

/**
 * Counts the known wargear. A weapon that is listed once for each of its profiles, or of its parts, is one weapon.
 * With `forEach`, the number of an item goes for each model that is listed with it. With `numbered`, "2 Skorcha" is
 * rather the option of that name than two of the weapon.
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
          // "Melta" is no melta mine.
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
      // "Slugga and big choppa" is one option to some tools, and two weapons here. Below models, their wargear follows.
      const parts = (token.model ? [name] : partsAtAnd(name)).map((part) => ({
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
  // What has a rule of its own may stand among the wargear too.
  for (const [key, byName] of ruled) listed.set(key, Math.max(listed.get(key) ?? 0, ...byName.values()))
  return { listed, counted, names: said, unknown }
}
