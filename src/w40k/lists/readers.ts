import type { EditionId } from '@/w40k/data/records'
import { getEdition } from '@/w40k/data/registry'
import type { PickMap, UnitComp } from './records'

/** Readers for what other phones send: a value of the right type, or nothing. */

export type Fields = Record<string, unknown>

export const asRecord = (value: unknown): Fields | undefined =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : undefined

export const asText = (value: unknown): string | undefined =>
  typeof value === 'string' && value ? value : undefined

export const asEdition = (value: unknown): EditionId | undefined => getEdition(asText(value) ?? '')?.id

/** A whole number of 0 and more. */
export const asWhole = (value: unknown): number | undefined =>
  Number.isSafeInteger(value) && (value as number) >= 0 ? (value as number) : undefined

export const asFlag = (value: unknown): true | undefined => (value === 1 || value === true ? true : undefined)

const isTexts = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string')

export const asTexts = (value: unknown): string[] | undefined => (isTexts(value) ? value : undefined)

const isMapOf =
  <T>(test: (value: unknown) => value is T) =>
  (value: unknown): value is Record<string, T> => {
    const record = asRecord(value)
    return record !== undefined && Object.values(record).every(test)
  }

const isPicks = isMapOf((value): value is number => asWhole(value) !== undefined)
const isWeapons = isMapOf<PickMap>(isPicks)
const isInstances = isMapOf((value): value is PickMap[] => Array.isArray(value) && value.every(isPicks))
const isNames = isMapOf(isTexts)

export const asTextLists = (value: unknown): Record<string, string[]> | undefined =>
  isNames(value) && Object.keys(value).length ? value : undefined

export function asUnitComp(value: unknown): UnitComp | undefined {
  const { counts, weapons, inst } = asRecord(value) ?? {}
  if (!isPicks(counts) || !isWeapons(weapons) || (inst != null && !isInstances(inst))) return undefined
  return { counts, weapons, ...(inst != null && { inst }) }
}

const isRecord = (value: unknown): value is object => asRecord(value) !== undefined
export const isRecords = (value: unknown): value is object[] => Array.isArray(value) && value.every(isRecord)

/** Whether a loadout stored here has the form that all its readers rely on; its numbers are left to the datasheet. */
export function isComp(value: unknown): value is UnitComp {
  const { counts, weapons, inst } = asRecord(value) ?? {}
  return isRecord(counts) && isMapOf(isRecord)(weapons) && (inst == null || isMapOf(isRecords)(inst))
}
