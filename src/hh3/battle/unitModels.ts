import { memoize } from '@/basics/memoize'
import type { HH3Characteristics, HH3Model, HH3Unit } from '../data/records'

// What the battle rules need to know about a unit's models, including those of its sub-units.

export const modelsOf = memoize((unit: HH3Unit): readonly HH3Model[] => [
  ...unit.models,
  ...(unit.subUnits ?? []).flatMap((sub) => sub.models),
])

/**
 * Splits the text in brackets into its parts. Also splits at "(", which the source data sometimes has instead of a
 * comma.
 */
const inBrackets = (type: string): string[] =>
  (/\((.*?)\)/.exec(type)?.[1] ?? '')
    .split(/[,(]/)
    .map((part) => part.trim())
    .filter(Boolean)

/** Splits a type such as "Infantry (Sergeant, Heavy)" into the type itself and its traits. */
export function typeAndTraitsOf({ Type = '' }: HH3Characteristics): { type: string; traits: string[] } {
  return { type: Type.split('(')[0]!.trim(), traits: inBrackets(Type) }
}

/** Whether a model is of one of these types or has one of these traits. */
export function hasAnyType({ statline = {} }: HH3Model, names: readonly string[]): boolean {
  const { type, traits } = typeAndTraitsOf(statline)
  return [type, ...traits].some((name) => names.includes(name))
}

/** Types and traits of the models that may fight a challenge. */
export const CHAMPION_TYPES = ['Paragon', 'Command', 'Champion']

export interface ModelStat {
  model: HH3Model
  value: number
}

/**
 * Each model's value of a characteristic such as Leadership. Gun carriages are left out: 2D6 can't roll their value of
 * 1.
 */
export const statOfEachModel = (unit: HH3Unit, stat: string): ModelStat[] =>
  modelsOf(unit).flatMap((model) => {
    const value = Number(model.statline?.[stat]?.trim())
    return value > 1 ? [{ model, value }] : []
  })

/** Types of models whose Leadership, Cool or Willpower the whole unit may use for its checks. */
const LEADERS = ['Paragon', 'Command', 'Sergeant']

/** The value that a unit rolls a check against: `led` by a leader, or the `lowest` once the leader is gone. */
export function rollTargetsOf(unit: HH3Unit, stat: string): { led: number; lowest: number } | undefined {
  const models = statOfEachModel(unit, stat)
  if (!models.length) return
  const lowest = Math.min(...models.map(({ value }) => value))
  const leaders = models.filter(({ model }) => hasAnyType(model, LEADERS))
  return { led: Math.max(lowest, ...leaders.map(({ value }) => value)), lowest }
}

/** Titans have characteristics only for each of their parts, so this takes those of the first one. */
const vehicleCells = ({ vehicle, blocks }: HH3Model): HH3Characteristics | undefined =>
  vehicle ?? blocks?.[0]?.cells

export const isVehicleUnit = (unit: HH3Unit): boolean =>
  unit.models.length > 0 && unit.models.every(vehicleCells)

/** In lower case, in the order in which they first occur. */
export const vehicleSubTypes = memoize((unit: HH3Unit): readonly string[] => [
  ...new Set(
    unit.models.flatMap((model) =>
      typeAndTraitsOf(vehicleCells(model) ?? {}).traits.map((trait) => trait.toLowerCase()),
    ),
  ),
])

export const isFlyerUnit = (unit: HH3Unit): boolean =>
  isVehicleUnit(unit) && vehicleSubTypes(unit).includes('flyer')
