import { pref } from './pref'
import { readObject } from './readers'

export const MAX_FAVOURITE_TARGETS = 5

/** One side of the threat-range calculator, as far as the memory reads it; further fields are kept as they are. */
export interface ThreatSide {
  source: 'roster' | 'build'
  rosterId?: string
  unitUid?: string
  factionId?: string
  unitId?: string
  tierIndex?: number
  comp?: object
  enhancementName?: string
  enhancementDetachment?: string
  detachmentNames?: string[]
  activeStrats: unknown[]
}

export interface ThreatState {
  attacker: ThreatSide
  defender: ThreatSide
  phase: 'shooting' | 'fight'
  situation: object
  others: unknown[]
  attackerAt: number
}

export interface FavouriteTarget {
  ui: ThreatSide
  label: string
  at: string
  size?: number
}

export interface ThreatMemory {
  favourites: readonly FavouriteTarget[]
  last?: ThreatState
}

export const threatMemory = pref({
  key: 'threatRange',
  first: { favourites: [] },
  read: readThreatMemory,
  synced: true,
})

export const rememberThreatState = (last: ThreatState): void =>
  threatMemory.set((memory) => ({ ...memory, last }))

/** What makes two sides the same target: the unit with its size and loadout, whatever is toggled on it. */
export function targetKey(side: ThreatSide): string {
  const listed = side.source === 'roster'
  return JSON.stringify([
    side.source,
    (listed ? side.rosterId : side.factionId) ?? '',
    (listed ? side.unitUid : side.unitId) ?? '',
    side.tierIndex ?? null,
    side.comp ?? null,
    side.enhancementName ?? null,
    [...(side.detachmentNames ?? [])].sort(),
  ])
}

export function toggleFavouriteTarget(ui: ThreatSide, label: string, size?: number): void {
  const key = targetKey(ui)
  const unit = ui.source === 'roster' ? ui.unitUid : ui.unitId
  const target = { ui, label, at: new Date().toISOString(), ...(size && { size }) }
  const adds = !threatMemory.get().favourites.some((favourite) => targetKey(favourite.ui) === key)
  threatMemory.set((memory) => {
    const favourites = memory.favourites.filter((favourite) => targetKey(favourite.ui) !== key)
    if (!adds) return { ...memory, favourites }
    if (!unit || favourites.length >= MAX_FAVOURITE_TARGETS) return memory
    return { ...memory, favourites: [...favourites, target] }
  })
}

const NO_UNIT = {
  rosterId: undefined,
  unitUid: undefined,
  factionId: undefined,
  unitId: undefined,
  tierIndex: undefined,
  comp: undefined,
  enhancementName: undefined,
  enhancementDetachment: undefined,
  detachmentNames: undefined,
}

/** A patch that puts this side in the place of another, without leaving that one's unit behind. */
export const wholeSide = (side: ThreatSide) => ({ ...NO_UNIT, ...side })

type Unknown<T> = { [K in keyof T]?: unknown } | null | undefined

function isSide(value: unknown): value is ThreatSide {
  const side = value as Unknown<ThreatSide>
  return (side?.source === 'roster' || side?.source === 'build') && Array.isArray(side.activeStrats)
}

function readLast(value: unknown): ThreatState | undefined {
  const last = value as Unknown<ThreatState>
  if (!last?.situation || !isSide(last.attacker) || !isSide(last.defender)) return undefined
  if (last.phase !== 'shooting' && last.phase !== 'fight') return undefined
  return {
    ...(last as ThreatState),
    others: Array.isArray(last.others) ? last.others : [],
    attackerAt: typeof last.attackerAt === 'number' ? last.attackerAt : 0,
  }
}

function readFavourite(value: unknown): FavouriteTarget[] {
  const { ui, label, at, size } = (value ?? {}) as NonNullable<Unknown<FavouriteTarget>>
  if (!isSide(ui) || typeof label !== 'string') return []
  const known = typeof size === 'number' && size > 0
  return [{ ui, label, at: typeof at === 'string' ? at : '', ...(known && { size }) }]
}

export function readThreatMemory(text: string | null): ThreatMemory {
  const stored = readObject(text)
  const last = readLast(stored.last)
  const favourites = Array.isArray(stored.favourites) ? stored.favourites.flatMap(readFavourite) : []
  return { favourites: favourites.slice(0, MAX_FAVOURITE_TARGETS), ...(last && { last }) }
}
