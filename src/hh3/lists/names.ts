/**
 * The form in which names of options, models, upgrades and detachments are compared. Apostrophes stay as they are,
 * unlike in `lowerKey`, because the pack's hashes of former names are made from this form.
 */
export const comparableName = (name: string): string => name.toLowerCase().replace(/\s+/g, ' ').trim()

const VALUE_AT_END = /\s*\([^()]*\)\s*$/

/** The form in which rules are compared: "Officer of the Line (2)" becomes "officer of the line". */
export const ruleStem = (name: string): string =>
  comparableName(name.replace(VALUE_AT_END, '').replace(VALUE_AT_END, ''))

/**
 * Whether two rules differ only in their value, so that a unit has just one of them: "Fear (1)" and "Fear (2)". "Impact
 * (S)" and "Impact (I)" are different rules.
 */
export const sameRule = (a: string, b: string): boolean =>
  ruleStem(a) === ruleStem(b) && (/\d/.test(a + b) || !(a.includes('(') && b.includes('(')) || a === b)

const NUMBER = /\((\d+)(\+?)\)$/
/** Rules whose lowest value applies if a unit has several. */
const COUNTS_LEAST = /^(?:expendable|support unit) /i

/** Whether one value of a rule takes precedence over another on the same unit: "(4+)" over "(6+)", "(2)" over "(1)". */
export function overridesRule(name: string, other: string): boolean {
  const [, value, roll] = NUMBER.exec(name) ?? []
  const [, known] = NUMBER.exec(other) ?? []
  if (value === undefined || known === undefined || value === known) return false
  return roll || COUNTS_LEAST.test(name) ? Number(value) < Number(known) : Number(value) > Number(known)
}

/** Whether two names differ in letter case alone. */
export const isSameIgnoringCase = (a: string, b: string): boolean =>
  a === b || a.toLowerCase() === b.toLowerCase()
