/** The last user known to the device; undefined until the stored session has been read. */
export type CachedId = string | null | undefined

/** Under whose name the device keeps its data; null while that is not known yet. */
export function resolveIdentity(cachedId: CachedId, userId: string | null | undefined): string | null {
  if (cachedId === undefined) return null
  return userId ?? cachedId ?? 'anon'
}

/** Only an explicit sign-out forgets the user: a session that cannot be refreshed does not. */
export function nextCachedId(previous: CachedId, event: string, userId: string | null | undefined): CachedId {
  return userId ?? (event === 'SIGNED_OUT' ? null : previous)
}
