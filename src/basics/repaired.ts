import { withFields } from './fields'
import { asRecord, asText, type UnknownRecord, type ValueCheck } from './readers'

// Repairs stored records: a sound record stays the same object, and a damaged one loses only what is damaged.

export interface FieldRule {
  is: ValueCheck
  /** Replaces an invalid value; without it, the field is removed. */
  otherwise?: unknown
}

/**
 * One rule for each field, so that the compiler reports a forgotten one. `Otherwise` names the fields that need none.
 */
export type FieldRulesOf<T, Otherwise extends keyof T = never> = {
  readonly [K in Exclude<keyof T, Otherwise>]-?: FieldRule
}

export const optionalField = (is: ValueCheck): FieldRule => ({
  is: (value) => value === undefined || is(value),
})
export const requiredField = (is: ValueCheck, otherwise: unknown): FieldRule => ({ is, otherwise })
export const isOneOf =
  (...values: unknown[]): ValueCheck =>
  (value) =>
    values.includes(value)
export const isIdIn = (rows: readonly { id: string }[]): ValueCheck => isOneOf(...rows.map(({ id }) => id))

export function repairedRecord(record: UnknownRecord, rules: Record<string, FieldRule>): UnknownRecord {
  const wrong = Object.entries(rules).filter(([name, { is }]) => !is(record[name]))
  return wrong.length
    ? withFields(record, Object.fromEntries(wrong.map(([name, { otherwise }]) => [name, otherwise])))
    : record
}

/**
 * Returns a copy with these fields set, and those that are undefined removed. If nothing changes, returns the same
 * object.
 */
export const withChangedFields = <T extends object>(record: T, fields: Partial<T>): T =>
  Object.entries(fields).every(([name, value]) => record[name as keyof T] === value)
    ? record
    : withFields(record, fields)

/** The readable entries of a list; of several with the same key, only the first. */
export function repairedEntries(
  value: unknown,
  key: string,
  read: (entry: UnknownRecord) => UnknownRecord | undefined,
): UnknownRecord[] {
  if (!Array.isArray(value)) return []
  const keys = new Set<unknown>()
  const entries = value.flatMap<UnknownRecord>((entry) => {
    const record = asRecord(entry)
    const sound = record && asText(record[key]) && !keys.has(record[key]) ? read(record) : undefined
    if (sound) keys.add(sound[key])
    return sound ?? []
  })
  const same = entries.length === value.length && entries.every((entry, at) => entry === value[at])
  return same ? (value as UnknownRecord[]) : entries
}

/** The valid entries of a map, without the key "__proto__", which would change the map itself. */
export function repairedMap(value: unknown, is: ValueCheck): UnknownRecord {
  const record = asRecord(value) ?? {}
  const entries = Object.entries(record)
  const sound = entries.filter(([key, entry]) => key !== '__proto__' && is(entry))
  return sound.length === entries.length && record === value ? record : Object.fromEntries(sound)
}

/** The time given to a record that has none. */
export const LONG_AGO = new Date(0).toISOString()

/** A record's times; if one is missing, the other takes its place. */
export function repairedTimestamps({ createdAt, updatedAt }: UnknownRecord): {
  createdAt: string
  updatedAt: string
} {
  const changed = asText(updatedAt) ?? asText(createdAt) ?? LONG_AGO
  return { createdAt: asText(createdAt) ?? changed, updatedAt: changed }
}
