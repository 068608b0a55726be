import type { WeaponToken } from '../parsedArmy'
import type { KnownGear } from './carried'
import { bareWeaponKey, isProfileName, weaponKey } from './keys'

/** How much of what a list names, by key. */
export type Listed = ReadonlyMap<string, number>

/** Option names with commas reach us in up to so many pieces. */
const MOST_PIECES = 4

/** Puts names together again that were cut at their commas, counts or "and". */
function wholeNames(tokens: readonly WeaponToken[], isKnown: (key: string) => boolean): WeaponToken[] {
  const whole: WeaponToken[] = []
  for (let at = 0; at < tokens.length; at++) {
    const first = tokens[at]!
    let { name } = first
    let used = at
    let joined = name
    for (let next = at + 1; next < Math.min(tokens.length, at + MOST_PIECES); next++) {
      if (tokens[next]!.line !== first.line) break
      joined += `, ${tokens[next]!.name}`
      if (isKnown(weaponKey(joined))) {
        name = joined
        used = next
      }
    }
    const counted = [`${first.count} ${name}`, `${first.count}x ${name}`].find((text) =>
      isKnown(weaponKey(text)),
    )
    const inName = counted !== undefined && !isKnown(weaponKey(name))
    const token = inName ? { ...first, name: counted, count: first.bearers ?? 1 } : { ...first, name }
    // Readers that can't tell offer "A and B" beside "A" and "B".
    const parts = name.split(/\sand\s/i)
    const offered = parts.length > 1 && parts.every((part, n) => tokens[at + 1 + n]?.name === part.trim())
    if (offered && !isKnown(weaponKey(name))) continue
    whole.push(token)
    at = offered ? at + parts.length : used
  }
  return whole
}

/** Counts the known wargear. A weapon that is listed once for each of its profiles is one weapon. */
export function listedGear(tokens: readonly WeaponToken[], { keys, names }: KnownGear): Listed {
  const isKnown = (key: string) => keys.has(key)
  const listed = new Map<string, number>()
  const profiles = new Map<string, Map<string, number>>()
  const add = (map: Map<string, number>, key: string, n: number) => map.set(key, (map.get(key) ?? 0) + n)
  for (const { name, count, model } of wholeNames(tokens, isKnown)) {
    const full = weaponKey(name)
    const near = () => names.same(name) ?? names.misspelt(name)
    const key = [full, bareWeaponKey(name)].find(isKnown) ?? (model ? undefined : near())
    if (!key) continue
    if (!isProfileName(name)) add(listed, key, count)
    else {
      const byName = profiles.get(key) ?? new Map<string, number>()
      add(byName, name.toLowerCase(), count)
      profiles.set(key, byName)
    }
  }
  for (const [key, byName] of profiles) add(listed, key, Math.max(...byName.values()))
  return listed
}
