import type { PickMap } from '../records'

const CRUCIBLE_ID_PREFIX = 'crucible:'
/** Prefix of the loadout line that names a character's archetype; imported lists are recognised by it. */
export const CRUCIBLE_MARK = 'Crucible of Champions: '
export const CRUCIBLE_MAX_PER_ARMY = 3
/**
 * The most copies of one option that are read from a character's id or an imported list. Without this limit, a list
 * from another phone could slow the app down.
 */
export const MAX_PICK_COUNT = 99

let order: Intl.Collator | undefined
/**
 * Sorts alike in every language, so that a build has the same id on every phone. The collator is created only when
 * needed.
 */
const compare = (a: string, b: string): number => {
  order ??= new Intl.Collator('en')
  return order.compare(a, b)
}

const HALF_EMOJI = /[\uD800-\uDBFF](?![\uDC00-\uDFFF])|(?<![\uD800-\uDBFF])[\uDC00-\uDFFF]/g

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

/** An id that contains the whole build: "crucible:archetype:pick+pick*2:name". */
export function encodeCrucibleId({ archetype, picks, name }: CrucibleBuild): string {
  const picked = Object.entries(picks)
    .filter(([, count]) => count > 0)
    .sort(([a], [b]) => compare(a, b))
    .map(([key, count]) => (count > 1 ? `${key}*${count}` : key))
  // Replace half emojis, which can't be encoded.
  const wholeName = name.trim().replace(HALF_EMOJI, '\uFFFD')
  return `${CRUCIBLE_ID_PREFIX}${archetype}:${picked.join('+')}:${encodeURIComponent(wholeName)}`
}

export function decodeCrucibleId(unitId: string): CrucibleBuild | null {
  if (!isCrucibleId(unitId)) return null
  const [archetype = '', picked = '', ...name] = unitId.slice(CRUCIBLE_ID_PREFIX.length).split(':')
  if (!archetype) return null
  const picks = new Map<string, number>()
  for (const piece of picked.split('+').filter(Boolean)) {
    const [, key = piece, count = '1'] = /^(.*)\*(\d+)$/.exec(piece) ?? []
    picks.set(key, Math.min(MAX_PICK_COUNT, (picks.get(key) ?? 0) + Number(count)))
  }
  return { archetype, picks: Object.fromEntries(picks), name: decodeName(name.join(':')) }
}
