// Keys for the player's own pictures, by what they show: a scope, ":" and an id. With "#" and a unit's uid, the key
// means a single copy in a list.

const BANNER_SCOPES = ['list', 'art', 'system', 'feature']
/** The Horus Heresy's list that all legions share; each legion has its own pictures for it. */
const SHARED_LIST = 'legiones-astartes'

/** For a datasheet: all its copies share the picture. */
export const photoKey = (scope: string, id: string): string => `${scope}:${id}`

/** For one copy of a unit in a list. */
export const copyPhotoKey = (factionId: string, unitId: string, uid: string): string =>
  `${photoKey(factionId, unitId)}#${uid}`

export const hh3PhotoKey = (factionId: string, unitId: string, legion?: string | null): string =>
  photoKey(`hh3.${factionId === SHARED_LIST ? legion || factionId : factionId}`, unitId)

export const listCoverKey = (listId: string): string => photoKey('list', listId)
export const factionArtKey = (factionId: string): string => photoKey('art', factionId)
export const systemArtKey = (systemId: string): string => photoKey('system', systemId)
export const featureArtKey = (feature: string): string => photoKey('feature', feature)

/** Null if the text isn't a key. */
export function parsePhotoKey(key: string): { factionId: string; unitId: string } | null {
  const at = key.indexOf(':')
  return at > 0 && at < key.length - 1 ? { factionId: key.slice(0, at), unitId: key.slice(at + 1) } : null
}

/** Banners are wide pictures; all others are square. */
export const isBannerKey = (key: string | null | undefined): boolean =>
  BANNER_SCOPES.some((scope) => key?.startsWith(`${scope}:`))

export const isCopyKey = (key: string): boolean => key.includes('#')

/** The key of the datasheet's picture, which all copies share. */
export const sheetKeyOf = (key: string): string => key.split('#', 1)[0]!
