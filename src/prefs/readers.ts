// Functions that parse the stored texts of preferences.

type Stored = string | null

export const isOn = (text: Stored): boolean => text === '1'
export const isNotOff = (text: Stored): boolean => text !== '0'

/** Any text but "1" and "0" leaves the preference as it is. */
export const onOrOff = (text: Stored): boolean | undefined =>
  text === '1' ? true : text === '0' ? false : undefined

export const oneOf =
  <const T extends string>(values: readonly T[]) =>
  (text: Stored): T | undefined =>
    values.find((value) => value === text)

export const validatedBy =
  <T extends string>(isValid: (text: unknown) => text is T) =>
  (text: Stored): T | undefined =>
    isValid(text) ? text : undefined

export function readObject(text: Stored): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(text || '{}')
    return stored && typeof stored === 'object' && !Array.isArray(stored)
      ? (stored as Record<string, unknown>)
      : {}
  } catch {
    return {}
  }
}

/** Which parts of a screen are folded. */
export type CollapsedSections = Readonly<Record<string, boolean | undefined>>

export const collapsedSectionsReader =
  (keys: readonly string[]) =>
  (text: Stored): CollapsedSections => {
    const stored = readObject(text)
    return Object.fromEntries(keys.filter((key) => stored[key] === true).map((key) => [key, true]))
  }
