import type { PickMap } from '../records'

export const CRUCIBLE_ID_PREFIX = 'crucible:'
/** Opens the loadout line that names a character's archetype; imported lists are recognised by it. */
export const CRUCIBLE_MARK = 'Crucible of Champions: '
export const CRUCIBLE_MAX_PER_ARMY = 3

export const isCrucibleId = (unitId: string | undefined): boolean =>
  Boolean(unitId?.startsWith(CRUCIBLE_ID_PREFIX))

export interface CrucibleBuild {
  archetype: string
  picks: PickMap
  name: string
}

function decodeName(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** "crucible:archetype:pick+pick*2:name" */
export function decodeCrucibleId(unitId: string): CrucibleBuild | null {
  if (!isCrucibleId(unitId)) return null
  const [archetype = '', picked = '', ...name] = unitId.slice(CRUCIBLE_ID_PREFIX.length).split(':')
  if (!archetype) return null
  const picks = new Map<string, number>()
  for (const piece of picked.split('+').filter(Boolean)) {
    const [, key = piece, count = '1'] = /^(.*)\*(\d+)$/.exec(piece) ?? []
    picks.set(key, (picks.get(key) ?? 0) + Number(count))
  }
  return { archetype, picks: Object.fromEntries(picks), name: decodeName(name.join(':')) }
}
