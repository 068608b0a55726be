// Readers for data that is stored or comes from elsewhere: they return a value of the right type, or undefined.

export type UnknownRecord = Record<string, unknown>

/** Every field of a record, not yet checked. The compiler reports a forgotten one. */
export type UncheckedFields<T> = Record<keyof T, unknown>

export const asRecord = (value: unknown): UnknownRecord | undefined =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as UnknownRecord) : undefined

export const asText = (value: unknown): string | undefined =>
  typeof value === 'string' && value ? value : undefined

/** A whole number of 0 and more. */
export const asWholeNumber = (value: unknown): number | undefined =>
  Number.isSafeInteger(value) && (value as number) >= 0 ? (value as number) : undefined

export const asTrue = (value: unknown): true | undefined => (value === 1 || value === true ? true : undefined)

export const isTexts = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string')

export const asTexts = (value: unknown): string[] | undefined => (isTexts(value) ? value : undefined)

export const isMapOf =
  <T>(test: (value: unknown) => value is T) =>
  (value: unknown): value is Record<string, T> => {
    const record = asRecord(value)
    return record !== undefined && Object.values(record).every(test)
  }

export const isRecord = (value: unknown): value is object => asRecord(value) !== undefined
export const isRecords = (value: unknown): value is object[] => Array.isArray(value) && value.every(isRecord)

// ---- Fallbacks for invalid values ----

export const finiteNumber = (value: unknown, otherwise = 0): number =>
  Number.isFinite(value) ? (value as number) : otherwise

/** Rounds a number, and limits it to the range. If the value isn't a number, `otherwise` takes its place. */
export const within = (value: unknown, from: number, to: number, otherwise = from): number =>
  Math.min(to, Math.max(from, Math.round(finiteNumber(value, otherwise))))

/** The entries that pass the test. If all do, returns the same list, since undo steps compare by identity. */
export function validEntries<T>(value: unknown, test: (entry: unknown) => boolean): T[] {
  if (!Array.isArray(value)) return []
  return value.every(test) ? value : value.filter(test)
}

// ---- Checks for the rows of a log ----

export type ValueCheck = (value: unknown) => boolean

export const isText: ValueCheck = (value) => typeof value === 'string'
export const isNumber: ValueCheck = (value) => Number.isFinite(value)

export const optional =
  (check: ValueCheck): ValueCheck =>
  (value) =>
    value === undefined || value === null || check(value)

export const isListOf =
  (check: ValueCheck): ValueCheck =>
  (value) =>
    Array.isArray(value) && value.every(check)

export const isPairOf =
  (check: ValueCheck): ValueCheck =>
  (value) =>
    Array.isArray(value) && value.length === 2 && value.every(check)

/** A check for each field of a record. The compiler reports a forgotten one. */
export type FieldChecksOf<T> = { readonly [K in keyof T]-?: ValueCheck }

export const rowOf =
  <T extends object = UnknownRecord>(fields: FieldChecksOf<T>): ValueCheck =>
  (value) => {
    const row = asRecord(value)
    return row !== undefined && Object.entries<ValueCheck>(fields).every(([name, check]) => check(row[name]))
  }

/** A text that isn't blank, and no longer than allowed. */
export const isName = (value: unknown, longest: number): value is string =>
  typeof value === 'string' && value.trim() !== '' && value.length <= longest

export const isCount = (value: unknown, most: number): value is number =>
  Number.isInteger(value) && (value as number) >= 1 && (value as number) <= most
