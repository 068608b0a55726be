import type { ParsedUnit, WeaponToken } from './parsedArmy'

/** More of one thing is a slip of the keyboard. */
const MAX_COUNT = 999

const tokenOf = (item: string, count: number, line: number): WeaponToken => {
  const [, digits, name] = /^(\d+)x?\s+(.*)$/.exec(item) ?? []
  if (!digits) return { name: item, count, line }
  const own = Math.min(MAX_COUNT, Number(digits))
  return { name: name!.trim(), count: own, line, ...(count > 1 && { bearers: count }) }
}

/** An item with "and" may be one thing or several: both are offered. */
const withParts = (item: string): string[] => {
  const parts = item.split(/\sand\s/i)
  return parts.length > 1 ? [item, ...parts] : parts
}

interface ItemOptions {
  /** For items that name no count. */
  count?: number
  splitAtAnd?: boolean
}

/** Adds the wargear that a line lists. */
export function addWeaponTokens(
  unit: ParsedUnit,
  text: string,
  { count = 1, splitAtAnd = false }: ItemOptions = {},
): void {
  unit.weapons ??= []
  const line = 1 + unit.weapons.reduce((last, token) => Math.max(last, token.line ?? 0), 0)
  const items = text.split(',').flatMap((item) => (splitAtAnd ? withParts(item) : [item]))
  for (const item of items) {
    const token = tokenOf(item.trim(), count, line)
    if (token.name) unit.weapons.push(token)
  }
}

/**
 * Some layouts write "4x Intercessor" as a bullet and the models' wargear under it with hollow bullets. The tracker
 * marks such a line once it sees what follows.
 */
export function modelLineTracker() {
  let last: { unit: ParsedUnit; token: WeaponToken | undefined } | undefined
  return (unit: ParsedUnit, line: string, add: () => void): void => {
    const hollow = /^\s*◦/.test(line)
    if (hollow && last?.unit === unit && last.token) last.token.model = true
    const before = unit.weapons?.length ?? 0
    add()
    const added = unit.weapons?.slice(before) ?? []
    if (!hollow) last = { unit, token: added.length === 1 ? added[0] : undefined }
  }
}
