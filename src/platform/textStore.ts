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
  /** All changes or none; null removes a key. */
  setMany(entries: readonly (readonly [key: string, value: string | null])[]): Promise<void>
  keys(prefix: string): Promise<string[]>
}
