import type { Datasheet, Detachment, Faction } from '@/w40k/data/records'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import { knownNames } from './knownNames'
import { wargearNames } from './language/nameIndex'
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

/**
 * The last note after a name. "Crown (Aura) (+25 pts)", "Crown [25 pts]", "Crown +25" and "Crown upgrade" all mean
 * "Crown".
 */
const NOTE = /\s*(?:\([^()]*\)|\[[^[\]]*\]|\s(?:upgrade|enhancement|\+\d+(?: pts)?))$/i
/** Matches a name that is all in brackets: "(Crown +25)". */
const IN_BRACKETS = /^[([]([^()[\]]+)[)\]]$/

/** The name as written, then with one note after another removed from its end. */
function namesWithoutNotes(text: string): string[] {
  const names: string[] = []
  const whole = text.trim().replace(IN_BRACKETS, '$1')
  for (let name = whole; name && !names.includes(name); name = name.replace(NOTE, '')) names.push(name)
  return names
}

export const nameWithoutNotes = (text: string): string => namesWithoutNotes(text).at(-1) ?? ''

function enhancementNamed(name: string, detachments: readonly Detachment[]): FoundEnhancement | undefined {
  const picks = picksOf(detachments)
  for (const bare of namesWithoutNotes(name)) {
    const key = nameKey(bare)
    const found =
      key &&
      (picks.find((pick) => nameKey(pick.name) === key) ??
        picks.find((pick) => nameKey(nameWithoutNotes(pick.name)) === key))
    if (found) return found
  }
  return undefined
}

/** Whether the faction has an Enhancement or Upgrade of that name. */
export const isEnhancementName = (
  name: string,
  faction: Faction,
  detachmentNames: readonly string[],
): boolean => detachmentsFor(faction, detachmentNames).some((rows) => enhancementNamed(name, rows))

function misspeltEnhancement(name: string, detachments: readonly Detachment[]): FoundEnhancement | undefined {
  const known = knownNames(picksOf(detachments).map((pick) => [nameWithoutNotes(pick.name), pick] as const))
  return known.same(nameWithoutNotes(name)) ?? known.misspelt(nameWithoutNotes(name))
}

/** The unit's Enhancement or Upgrade, and its other wargear: some tools list Enhancements among the wargear. */
export function enhancementOf(
  unit: ParsedUnit,
  datasheet: Datasheet,
  faction: Faction,
  detachmentNames: readonly string[],
): { found?: FoundEnhancement; weapons?: WeaponToken[] } {
  const { enhancement = '', weapons } = unit
  const [chosen = [], offered = []] = detachmentsFor(faction, detachmentNames)
  // Try the whole text first, since some names contain commas.
  const names = [enhancement, ...enhancement.split(',')].flatMap((name) => name.trim() || [])
  for (const find of [enhancementNamed, misspeltEnhancement]) {
    for (const name of names) {
      const found = find(name, chosen) ?? find(name, offered)
      if (found) return { found, weapons: weapons?.filter((token) => token.name !== enhancement) }
    }
  }
  // Skip the unit's own wargear, which may share its name with an Enhancement or Upgrade.
  const own = new Set(wargearNames(datasheet).map(bareWeaponKey))
  for (const [at, token] of (weapons ?? []).entries()) {
    if (token.model || token.rule || own.has(bareWeaponKey(token.name))) continue
    const next = weapons?.[at + 1]
    const cut = next?.line === token.line && next ? [token, next] : []
    for (const pieces of [cut, [token]]) {
      const name = pieces.map((piece) => piece.name).join(', ')
      const found =
        (detachmentNames.length ? enhancementNamed(name, chosen) : undefined) ??
        (pieces.some(({ points }) => points !== undefined) ? enhancementNamed(name, offered) : undefined)
      if (found) return { found, weapons: weapons?.filter((other) => !pieces.includes(other)) }
    }
  }
  return { weapons }
}
