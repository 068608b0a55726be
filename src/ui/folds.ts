/** Groups that were toggled away from their default state, each with that default (true: open). */
export type ToggledGroups = ReadonlyMap<string, boolean>

export const isFoldOpen = (folds: ToggledGroups, key: string, openByDefault = true): boolean =>
  folds.get(key) === openByDefault ? !openByDefault : openByDefault

export function toggleFold(folds: ToggledGroups, key: string, openByDefault = true): ToggledGroups {
  const next = new Map(folds)
  if (folds.get(key) === openByDefault) next.delete(key)
  else next.set(key, openByDefault)
  return next
}
