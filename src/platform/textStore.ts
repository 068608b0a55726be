/** Texts by their keys; null removes a key. */
export type TextChanges = readonly (readonly [key: string, value: string | null])[]

/**
 * The device's store of texts. A failed read throws, so that a caller can tell a failure from a missing value: nothing
 * may be written under a key that couldn't be read.
 */
export interface TextStore {
  get(key: string): Promise<string | null>
  set(key: string, value: string): Promise<void>
  remove(key: string): Promise<void>
  /** The values of all keys, read at the same moment. */
  getMany(keys: readonly string[]): Promise<(string | null)[]>
  /** All changes or none. */
  setMany(changes: TextChanges): Promise<void>
  /** Reads texts and writes the changes that follow from them in one step: no other window can write in between. */
  edit(keys: readonly string[], next: (texts: (string | null)[]) => TextChanges): Promise<void>
  keys(prefix: string): Promise<string[]>
}
