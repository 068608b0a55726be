/** Texts by their keys; null removes a key. */
export type TextChanges = readonly (readonly [key: string, value: string | null])[]

/**
 * The device's store of texts. A read that fails throws, so that a caller can tell a failure from an absent
 * value: nothing may be written under a key that could not be read.
 */
export interface TextStore {
  get(key: string): Promise<string | null>
  set(key: string, value: string): Promise<void>
  remove(key: string): Promise<void>
  /** The values of all keys, as one consistent picture. */
  getMany(keys: readonly string[]): Promise<(string | null)[]>
  /** All changes or none. */
  setMany(changes: TextChanges): Promise<void>
  /** Reads texts and makes the changes that follow from them, in one step: no other window writes in between. */
  edit(keys: readonly string[], next: (texts: (string | null)[]) => TextChanges): Promise<void>
  keys(prefix: string): Promise<string[]>
}
