import type { Datasheet, Detachment, Faction } from '@/w40k/data/records'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import { knownNames } from './knownNames'
import { bareWeaponKey } from './loadout/keys'
import { nameKey, type ParsedUnit, type WeaponToken } from './parsedArmy'

export interface FoundEnhancement {
  name: string
  points: number
  kind: 'enhancement' | 'upgrade'
}

/** The detachments in which Enhancements are looked for: the chosen ones first, then all of the faction. */
function detachmentsFor(faction: Faction, detachmentNames: readonly string[]): Detachment[][] {
  const offered = offeredDetachments(faction, {})
  return [offered.filter((row) => !detachmentNames.length || detachmentNames.includes(row.name)), offered]
}

function picksOf(detachments: readonly Detachment[]): FoundEnhancement[] {
  const kinds = { enhancement: 'enhancements', upgrade: 'upgrades' } as const
  return (['enhancement', 'upgrade'] as const).flatMap((kind) =>
    detachments.flatMap((row) =>
      (row[kinds[kind]] ?? []).map(({ name, points = 0 }) => ({ name, points, kind })),
    ),
  )
}

function enhancementNamed(name: string, detachments: readonly Detachment[]): FoundEnhancement | undefined {
  const key = nameKey(name)
  return key ? picksOf(detachments).find((pick) => nameKey(pick.name) === key) : undefined
}

function misspeltEnhancement(name: string, detachments: readonly Detachment[]): FoundEnhancement | undefined {
  const known = knownNames(picksOf(detachments).map((pick) => [pick.name, pick] as const))
  return known.same(name) ?? known.misspelt(name)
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
  const [chosen = [], offered = []] = detachmentsFor(faction, detachmentNames)
  // Some names have commas of their own.
  const names = [enhancement, ...enhancement.split(',')].flatMap((name) => bareName(name) || [])
  for (const find of [enhancementNamed, misspeltEnhancement]) {
    for (const name of names) {
      const found = find(name, chosen) ?? find(name, offered)
      if (found) return { found, weapons }
    }
  }
  if (!detachmentNames.length) return { weapons }
  // Some weapons share their name with an Enhancement.
  const own = new Set(datasheet.weapons.map(({ name }) => bareWeaponKey(name)))
  for (const token of weapons ?? []) {
    const found =
      token.model || own.has(bareWeaponKey(token.name))
        ? undefined
        : enhancementNamed(withoutKind(token.name), chosen)
    if (found) return { found, weapons: weapons?.filter((other) => other !== token) }
  }
  return { weapons }
}
