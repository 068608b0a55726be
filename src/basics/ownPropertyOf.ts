/**
 * The value under a key in a record from an untrusted source. Inherited properties such as "constructor" don't count.
 */
export const ownPropertyOf = <T>(
  map: Readonly<Record<string, T>> | null | undefined,
  key: string,
): T | undefined => (map && Object.hasOwn(map, key) ? map[key] : undefined)
