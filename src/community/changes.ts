/** What the player has changed in a form. The rest is not sent: somebody else may have changed that meanwhile. */
export const changesOf = <T extends object>(form: T, before: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(form).filter(([key, value]) => before[key as keyof T] !== value),
  ) as Partial<T>

export const isEmpty = (changes: object): boolean => Object.keys(changes).length === 0
