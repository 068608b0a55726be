import { asRecord, asText, asWholeNumber, isMapOf, isRecord, isRecords, isTexts } from '@/basics/readers'
import type { EditionId } from '@/w40k/data/records'
import { getEdition } from '@/w40k/data/registry'
import type { PickMap, UnitComp } from './records'

// Validate the fields of a list sent by another phone: each returns a value of the right type, or undefined.

export const asEdition = (value: unknown): EditionId | undefined => getEdition(asText(value) ?? '')?.id

const isPicks = isMapOf((value): value is number => asWholeNumber(value) !== undefined)
const isWeapons = isMapOf<PickMap>(isPicks)
const isInstances = isMapOf((value): value is PickMap[] => Array.isArray(value) && value.every(isPicks))
const isNames = isMapOf(isTexts)

export const asModelNames = (value: unknown): Record<string, string[]> | undefined =>
  isNames(value) && Object.keys(value).length ? value : undefined

export function asUnitComp(value: unknown): UnitComp | undefined {
  const { counts, weapons, inst } = asRecord(value) ?? {}
  if (!isPicks(counts) || !isWeapons(weapons) || (inst != null && !isInstances(inst))) return undefined
  return { counts, weapons, ...(inst != null && { inst }) }
}

/** Whether a stored loadout has the right structure. Its numbers aren't checked until it is used with its datasheet. */
export function isUnitComp(value: unknown): value is UnitComp {
  const { counts, weapons, inst } = asRecord(value) ?? {}
  return isRecord(counts) && isMapOf(isRecord)(weapons) && (inst == null || isMapOf(isRecords)(inst))
}
