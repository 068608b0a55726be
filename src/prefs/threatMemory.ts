import { exhaustiveRecord } from '@/basics/fields'
import {
  asRecord,
  asText,
  asWholeNumber,
  finiteNumber,
  isMapOf,
  isRecord,
  isRecords,
  validEntries,
} from '@/basics/readers'
import { pref } from './pref'
import { readObject } from './readers'

export const MAX_FAVOURITE_TARGETS = 5

interface Loadout {
  counts: Record<string, number>
  weapons: Record<string, Record<string, number>>
  inst?: Record<string, Record<string, number>[]>
}

/** The player's setup for one side of the simulator. */
export interface SideSetup {
  /** A plain datasheet, or a unit of one of the player's lists. */
  source: 'build' | 'roster'
  rosterId?: string
  unitUid?: string
  factionId?: string
  unitId?: string
  tierIndex?: number
  comp?: Loadout
  detachmentNames?: string[]
  /** Name of an Enhancement or Upgrade. An empty text means none, even if the unit has one in the list. */
  enhancementName?: string
  enhancementDetachment?: string
  /**
   * Names of the rules, abilities and Stratagems that are switched on. Here and in `enabledWeapons`, the latest is
   * last.
   */
  activeStrats: string[]
  disabledWeapons: string[]
  enabledWeapons: string[]
  customFx: string[]
  showLoadout: boolean
}

export const SITUATION_FLAGS = [
  'halfRange',
  'stationary',
  'advanced',
  'fellBack',
  'charged',
  'engaged',
  'noLineOfSight',
  'indirectSpotter',
  'beyond12',
  'overwatch',
  'defenderInCover',
] as const

export type ThreatSituation = Partial<Record<(typeof SITUATION_FLAGS)[number], boolean>>

export interface AttackerSlot {
  ui: SideSetup
  /**
   * Circumstances of this attacker alone, such as having charged. The target's cover is the same for all attackers, so
   * `ThreatState` holds it.
   */
  situation: ThreatSituation
}

export interface ThreatState {
  /** The attacker that is being edited. */
  attacker: SideSetup
  defender: SideSetup
  phase: 'shooting' | 'fight'
  situation: ThreatSituation
  /** The attackers that aren't being edited, in display order. */
  others: AttackerSlot[]
  /** Position of the edited attacker among all of them. */
  attackerAt: number
}

export interface FavouriteTarget {
  ui: SideSetup
  label: string
  at: string
  size?: number
}

export interface ThreatMemory {
  favourites: readonly FavouriteTarget[]
  last?: ThreatState
}

export const rememberThreatState = (last: ThreatState): void =>
  threatMemory.set((memory) => ({ ...memory, last }))

/**
 * A key that two sides share if they are the same target: the unit with its size and loadout, whatever is switched on
 * for it.
 */
export function targetKey(side: SideSetup): string {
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

export function toggleFavouriteTarget(ui: SideSetup, label: string, size?: number): void {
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

/** Sets missing unit fields to `undefined`, so that merging `side` into another one replaces the whole unit. */
export const wholeSide = (side: SideSetup) => ({ ...NO_UNIT, ...side })

const isLoadout = (value: unknown): value is Loadout => {
  const { counts, weapons, inst } = asRecord(value) ?? {}
  return isRecord(counts) && isMapOf(isRecord)(weapons) && (inst == null || isMapOf(isRecords)(inst))
}

const texts = (value: unknown): string[] => validEntries(value, (entry) => typeof entry === 'string')

/**
 * Reads one side's setup from storage, without any damaged fields; undefined if `source` is neither "build" nor
 * "roster".
 */
function readSide(value: unknown): SideSetup | undefined {
  const side = asRecord(value)
  if (!side || (side.source !== 'roster' && side.source !== 'build')) return undefined
  const { comp, enhancementName: picked, detachmentNames: detachments } = side
  return exhaustiveRecord<SideSetup>({
    source: side.source,
    rosterId: asText(side.rosterId),
    unitUid: asText(side.unitUid),
    factionId: asText(side.factionId),
    unitId: asText(side.unitId),
    tierIndex: asWholeNumber(side.tierIndex),
    comp: isLoadout(comp) ? comp : undefined,
    detachmentNames: Array.isArray(detachments) ? texts(detachments) : undefined,
    enhancementName: typeof picked === 'string' ? picked : undefined,
    enhancementDetachment: asText(side.enhancementDetachment),
    activeStrats: texts(side.activeStrats),
    disabledWeapons: texts(side.disabledWeapons),
    enabledWeapons: texts(side.enabledWeapons),
    customFx: texts(side.customFx),
    showLoadout: side.showLoadout === true,
  })
}

function readSituation(value: unknown): ThreatSituation {
  const situation = asRecord(value) ?? {}
  return Object.fromEntries(
    SITUATION_FLAGS.filter((flag) => situation[flag] === true).map((flag) => [flag, true]),
  )
}

function readSlot(value: unknown): AttackerSlot[] {
  const slot = asRecord(value)
  const ui = readSide(slot?.ui)
  return ui ? [{ ui, situation: readSituation(slot?.situation) }] : []
}

function readLast(value: unknown): ThreatState | undefined {
  const last = asRecord(value)
  const attacker = readSide(last?.attacker)
  const defender = readSide(last?.defender)
  if (!last || !attacker || !defender) return undefined
  if (last.phase !== 'shooting' && last.phase !== 'fight') return undefined
  return exhaustiveRecord<ThreatState>({
    attacker,
    defender,
    phase: last.phase,
    situation: readSituation(last.situation),
    others: Array.isArray(last.others) ? last.others.flatMap(readSlot) : [],
    attackerAt: finiteNumber(last.attackerAt),
  })
}

function readFavourite(value: unknown): FavouriteTarget[] {
  const favourite = asRecord(value)
  const ui = readSide(favourite?.ui)
  if (!favourite || !ui || typeof favourite.label !== 'string') return []
  const { label, at, size } = favourite
  return [
    exhaustiveRecord<FavouriteTarget>({
      ui,
      label,
      at: typeof at === 'string' ? at : '',
      size: typeof size === 'number' && size > 0 ? size : undefined,
    }),
  ]
}

export function readThreatMemory(text: string | null): ThreatMemory {
  const stored = readObject(text)
  const last = readLast(stored.last)
  const favourites = Array.isArray(stored.favourites) ? stored.favourites.flatMap(readFavourite) : []
  return { favourites: favourites.slice(0, MAX_FAVOURITE_TARGETS), ...(last && { last }) }
}

// Declared last, since it calls the functions above at once if the stored text has already been read.
export const threatMemory = pref({
  key: 'threatRange',
  first: { favourites: [] },
  read: readThreatMemory,
  synced: true,
})
