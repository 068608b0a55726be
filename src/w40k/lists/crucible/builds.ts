import type { CrucibleArchetype } from '@/w40k/data/crucible'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { provideCrucible } from '@/w40k/data/registry'
import { type CrucibleBuild, encodeCrucibleId, isCrucibleId } from '../formats/crucibleIds'
import { defaultComp } from '../loadout/defaults'
import type { PickMap } from '../records'
import { crucibleBook } from './books'
import type { CrucibleContext } from './character'
import { type CrucibleEvaluation, evaluateCrucible } from './evaluate'
import { crucibleSheet } from './sheet'

// What most of the app needs of the characters that players build: archetypes, checked builds, ids and datasheets.

const SHEETS_KEPT = 400

export interface CrucibleBuildView {
  /** The valid picks. */
  picks: PickMap
  result: CrucibleEvaluation
  /** Names of the picks that were dropped as invalid. */
  dropped: string[]
}

export const crucibleArchetypes = (factionId: string): readonly CrucibleArchetype[] =>
  crucibleBook(factionId).archetypes

export const crucibleArchetype = (factionId: string, key: string): CrucibleArchetype | undefined =>
  crucibleArchetypes(factionId).find((archetype) => archetype.key === key)

function nameIn(archetype: CrucibleArchetype, key: string): string | undefined {
  if (archetype.key === key) return archetype.name
  for (const child of archetype.children) {
    const name = nameIn(child, key)
    if (name !== undefined) return name
  }
  return undefined
}

export function evaluateCrucibleBuild(
  factionId: string,
  build: Pick<CrucibleBuild, 'archetype' | 'picks'>,
  context: CrucibleContext = {},
): CrucibleBuildView | null {
  const archetype = crucibleArchetype(factionId, build.archetype)
  if (!archetype) return null
  const { picks, result } = evaluateCrucible(archetype, build.picks, context)
  const standing = new Set(Object.keys(picks))
  const dropped = Object.keys(build.picks)
    .filter((key) => !standing.has(key))
    .map((key) => nameIn(archetype, key) ?? key)
  return { picks, result, dropped }
}

export const crucibleIdFor = (archetype: string, { picks }: { picks: PickMap }, name: string): string =>
  encodeCrucibleId({ archetype, picks, name })

const sheets = new Map<string, Datasheet | undefined>()

/** The datasheet of a built character. Up to 400 are cached, so that the same id gives the same record. */
export function crucibleUnit(faction: Faction, id: string, factions: Faction[]): Datasheet | undefined {
  const key = `${faction.edition}|${faction.id}|${id}`
  if (sheets.has(key)) return sheets.get(key)
  const sheet = crucibleSheet(crucibleBook(faction.id), faction, id, factions)
  const [oldest] = sheets.keys()
  if (sheets.size >= SHEETS_KEPT && oldest !== undefined) sheets.delete(oldest)
  sheets.set(key, sheet)
  return sheet
}

/** The fields of the character's unit in a list. */
export const characterUnitFields = ({ id, name, points = 0, composition, pricing }: Datasheet) => ({
  unitId: id,
  name,
  tierIndex: 0,
  points,
  comp: composition && defaultComp(composition, pricing[0]?.models ?? 1),
})

provideCrucible({ isCrucibleId, crucibleUnit })
