/** What a map from outside holds under a key: "constructor" is no entry of an empty one. */
export const ownValue = <T>(
  map: Readonly<Record<string, T>> | null | undefined,
  key: string,
): T | undefined => (map && Object.hasOwn(map, key) ? map[key] : undefined)
