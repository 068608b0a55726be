import {
  type AttackerSlots,
  addSlot,
  editSlot,
  insertEditedSlot,
  moveSlot,
  removeSlot,
} from '@/basics/attackerSlots'
import { LEGIONS_SHARED_LIST } from '../lists/pack'
import type { HH3AttackToggles } from './resolver'
import type { HH3Facing } from './weapons'

// The player's setup: up to ten attackers, which strike in turn, and their target.

export interface HH3UnitChoice {
  faction: string
  unitId?: string
  /** Provenances and oaths of the army from which the unit was opened. */
  provenances?: readonly string[]
  models: number
}

export interface HH3Attacker extends HH3UnitChoice {
  /** The unit's first weapon if absent. */
  weaponKey?: string
}

export interface HH3Defender extends HH3UnitChoice {
  modelName?: string
  facing: HH3Facing
  /** "-" for none. */
  cover: string
}

export interface HH3AttackerSlot {
  atk: HH3Attacker
  toggles: HH3AttackToggles
}

export interface HH3ThreatState extends HH3AttackerSlot {
  /** The attackers in their order, without the one being edited. `atkAt` is its position among them all. */
  others: readonly HH3AttackerSlot[]
  atkAt: number
  def: HH3Defender
}

export const BLANK_HH3_THREAT: HH3ThreatState = {
  atk: { faction: LEGIONS_SHARED_LIST, models: 1 },
  toggles: {},
  others: [],
  atkAt: 0,
  def: { faction: LEGIONS_SHARED_LIST, models: 10, facing: 'Front', cover: '-' },
}

const slotsOf = ({ atk, toggles, others, atkAt }: HH3ThreatState): AttackerSlots<HH3AttackerSlot> =>
  insertEditedSlot(others, { atk, toggles }, atkAt)

export const hh3AttackerSlots = (state: HH3ThreatState): readonly HH3AttackerSlot[] => slotsOf(state).slots

function changed(
  state: HH3ThreatState,
  change: (now: AttackerSlots<HH3AttackerSlot>) => AttackerSlots<HH3AttackerSlot>,
): HH3ThreatState {
  const now = slotsOf(state)
  const next = change(now)
  const slot = next.slots[next.at]
  if (!slot || next === now) return state
  return { ...state, ...slot, others: next.slots.filter((_, at) => at !== next.at), atkAt: next.at }
}

export const hh3EditAttacker = (state: HH3ThreatState, at: number) =>
  changed(state, (now) => editSlot(now, at))

/** Adds an attacker whose unit the player still has to choose. Its army list is that of the attacker being edited. */
export const hh3AddAttacker = (state: HH3ThreatState) =>
  changed(state, (now) => addSlot(now, { atk: { faction: state.atk.faction, models: 1 }, toggles: {} }))

export const hh3RemoveAttacker = (state: HH3ThreatState, at: number) =>
  changed(state, (now) => removeSlot(now, at))

export const hh3MoveAttacker = (state: HH3ThreatState, from: number, to: number) =>
  changed(state, (now) => moveSlot(now, from, to))

/** Makes this unit the only attacker, unless it is already being edited. */
export function hh3WithAttacker(
  state: HH3ThreatState,
  faction: string,
  unitId: string,
  provenances: readonly string[] = [],
): HH3ThreatState {
  const { atk } = state
  const isSame = atk.faction === faction && atk.unitId === unitId
  if (isSame && String(atk.provenances ?? []) === String(provenances)) return state
  const opened = { faction, unitId, models: atk.models, ...(provenances.length && { provenances }) }
  return { ...state, atk: opened, toggles: {}, others: [], atkAt: 0 }
}

export const hh3SwapSides = ({ atk, def, ...state }: HH3ThreatState): HH3ThreatState => ({
  ...state,
  atk: { faction: def.faction, unitId: def.unitId, provenances: def.provenances, models: atk.models },
  def: {
    ...def,
    faction: atk.faction,
    unitId: atk.unitId,
    provenances: atk.provenances,
    modelName: undefined,
  },
})
