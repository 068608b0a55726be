/**
 * Turns a stored JSON text into the set of folds that are switched on. A text that can't be
 * parsed, or that holds no plain object, counts as no folds. What was parsed is then reduced to a
 * fixed list of keys, so unknown entries are dropped.
 */
export const DATASHEET_FOLD_KEYS = ['ranged', 'melee'] as const

export const TRACKER_FOLD_KEYS = [
  'phase',
  'reactive',
  'primary',
  'secondary',
  'destroyed',
  'log',
  // Turns the board over; the others fold a panel.
  'mapFlip',
  'boards',
  'hh3Reactions',
  'hh3Remember',
  'hh3Objectives',
  'hh3Challenges',
  'hh3Statuses',
  'hh3Armies',
  'hh3Log',
] as const

export type Folds = Readonly<Record<string, boolean | undefined>>

export function readObject(text: string | null | undefined): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(text || '{}')
    // `typeof` gives 'object' for null and for arrays too, hence the extra checks.
    return stored && typeof stored === 'object' && !Array.isArray(stored)
      ? (stored as Record<string, unknown>)
      : {}
  } catch {
    return {}
  }
}

const readKnownFolds = (text: string | null | undefined, keys: readonly string[]): Folds => {
  const stored = readObject(text)
  // Nothing but a literal true counts: `{"melee":true,"ranged":1,"x":true}` gives `{ melee: true
  // }` for the datasheet keys.
  return Object.fromEntries(keys.filter((key) => stored[key] === true).map((key) => [key, true]))
}

export const readFolds = (text: string | null | undefined): Folds => readKnownFolds(text, DATASHEET_FOLD_KEYS)
export const readTrackerFolds = (text: string | null | undefined): Folds =>
  readKnownFolds(text, TRACKER_FOLD_KEYS)
