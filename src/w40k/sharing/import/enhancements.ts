import type { Datasheet, Faction } from '@/w40k/data/records'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import { bareWeaponKey } from './loadout/keys'
import { nameKey, type ParsedUnit, type WeaponToken } from './parsedArmy'

export interface FoundEnhancement {
  name: string
  points: number
  kind: 'enhancement' | 'upgrade'
}

/** Looks in the chosen detachments first, then, unless it may not, in all others of the faction. */
export function matchEnhancement(
  name: string,
  faction: Faction,
  detachmentNames: readonly string[],
  chosenOnly = false,
): FoundEnhancement | undefined {
  const key = nameKey(name)
  if (!key) return undefined
  const offered = offeredDetachments(faction, {})
  const chosen = offered.filter((row) => !detachmentNames.length || detachmentNames.includes(row.name))
  for (const detachments of chosenOnly ? [chosen] : [chosen, offered]) {
    for (const kind of ['enhancement', 'upgrade'] as const) {
      const items = detachments.flatMap((row) => (kind === 'upgrade' ? row.upgrades : row.enhancements) ?? [])
      const item = items.find((row) => nameKey(row.name) === key)
      if (item) return { name: item.name, points: item.points ?? 0, kind }
    }
  }
  return undefined
}

const withoutKind = (text: string): string => text.replace(/\((?:upgrade|enhancement)\)\s*$/i, '').trim()

/** "Crown (Enhancement) (+25 pts)" → "Crown" */
const bareName = (text: string): string =>
  withoutKind(withoutKind(text).replace(/\(\+?\s*\d+\s*(?:pts?|points?)?\s*\)$/i, ''))

/** The unit's Enhancement or Upgrade, and its wargear without it: some tools list it there. */
export function enhancementOf(
  unit: ParsedUnit,
  datasheet: Datasheet,
  faction: Faction,
  detachmentNames: readonly string[],
): { found?: FoundEnhancement; weapons?: WeaponToken[] } {
  const { enhancement = '', weapons } = unit
  // Some names have commas of their own.
  for (const name of [enhancement, ...enhancement.split(',')]) {
    const found = matchEnhancement(bareName(name), faction, detachmentNames)
    if (found) return { found, weapons }
  }
  if (!detachmentNames.length) return { weapons }
  // Some weapons share their name with an Enhancement.
  const own = new Set(datasheet.weapons.map(({ name }) => bareWeaponKey(name)))
  for (const token of weapons ?? []) {
    const found =
      token.model || own.has(bareWeaponKey(token.name))
        ? undefined
        : matchEnhancement(withoutKind(token.name), faction, detachmentNames, true)
    if (found) return { found, weapons: weapons?.filter((other) => other !== token) }
  }
  return { weapons }
}
