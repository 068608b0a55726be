/**
 * The fields that the player has changed in a form. Others aren't sent, since somebody else may have changed them in
 * the meantime.
 */
export const changedFields = <T extends object>(form: T, before: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(form).filter(([key, value]) => before[key as keyof T] !== value),
  ) as Partial<T>

export const isEmptyPatch = (changes: object): boolean => Object.keys(changes).length === 0
