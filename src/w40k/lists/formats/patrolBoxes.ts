import type { PrimaryMission } from '@/w40k/data/missions'
import { packedDataFile } from '@/w40k/data/packedFactions'
import type { Datasheet, Detachment, EditionId } from '@/w40k/data/records'

/** One boxed force, played exactly as it comes. */
export interface CombatPatrol {
  /** Lower-case words joined by hyphens; part of the ids of the box's units. */
  id: string
  edition: EditionId
  name: string
  /** The box's name in other languages, to recognise it in pasted lists. */
  names?: Readonly<Record<string, string>>
  factionId: string
  keyword: string
  detachment: Detachment
  units: Datasheet[]
  /** The contents in order: `count` units of `models` models each. */
  box: readonly { unitId: string; count: number; models: number }[]
  warlord: string
  /** `rule` names an army rule of the faction; `text` is the wording of a rule that only the box still has. */
  factionAbilities: readonly { name: string; rule?: string; text?: string }[]
  /** Units that begin in reserve, and the battle round from which they may arrive. */
  reserves?: readonly { unitId: string; fromRound: number }[]
  mission: { name: string; info: PrimaryMission }
}

interface Packed {
  /** The faction of each box. */
  homes: Readonly<Record<string, string>>
  texts: string[]
}

let packed: Packed | undefined

function readPacked(): Packed {
  if (!packed) {
    const [homes = '{}', ...texts] = packedDataFile('combat-patrols')
    packed = { homes: JSON.parse(homes), texts }
  }
  return packed
}

const read = new Map<string, CombatPatrol>()

/** The boxes of a faction, or all of them. Each is parsed when it is first asked for. */
export function patrolBoxes(factionId?: string): CombatPatrol[] {
  const { homes, texts } = readPacked()
  return Object.entries(homes).flatMap(([id, home], place) => {
    if (factionId !== undefined && home !== factionId) return []
    const box = read.get(id) ?? (JSON.parse(texts[place]!) as CombatPatrol)
    read.set(id, box)
    return [box]
  })
}

/**
 * Discontinued boxes and their replacements. Lists saved with a discontinued box still open, and can be rebuilt from
 * its replacement.
 */
const REPLACED = new Map([
  ['silent-vigil', 'amonhotekhs-guard'],
  ['dusk-wardens', 'amonhotekhs-guard'],
  ['rustfang-mob', 'ardmob'],
])

export function patrolBox(id: string): CombatPatrol | undefined {
  const current = REPLACED.get(id) ?? id
  const home = new Map(Object.entries(readPacked().homes)).get(current)
  return home === undefined ? undefined : patrolBoxes(home).find((box) => box.id === current)
}
