/** Groups that were toggled away from their default state, each with that default (true: open). */
export type Folds = ReadonlyMap<string, boolean>

export const isFoldOpen = (folds: Folds, key: string, openByDefault = true): boolean =>
  folds.get(key) === openByDefault ? !openByDefault : openByDefault

export function toggleFold(folds: Folds, key: string, openByDefault = true): Folds {
  const next = new Map(folds)
  if (folds.get(key) === openByDefault) next.delete(key)
  else next.set(key, openByDefault)
  return next
}
