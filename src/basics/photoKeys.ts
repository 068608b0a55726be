// Keys for the player's own pictures: a scope, ":" and the id of what the picture shows. A key that ends in "#" and a
// unit's uid is for that single unit in a list.

const BANNER_SCOPES = ['list', 'art', 'system', 'feature']
/** The Horus Heresy's army list that all legions share; each legion has its own pictures for it. */
const LEGIONS_SHARED_LIST = 'legiones-astartes'

/** Key of a picture, such as "orks:boyz" for a datasheet or "art:orks" for a faction. */
export const photoKey = (scope: string, id: string): string => `${scope}:${id}`

/** Key of the picture of a single unit in a list. */
export const copyPhotoKey = (factionId: string, unitId: string, uid: string): string =>
  `${photoKey(factionId, unitId)}#${uid}`

export const hh3PhotoKey = (factionId: string, unitId: string, legion?: string | null): string =>
  photoKey(`hh3.${factionId === LEGIONS_SHARED_LIST ? legion || factionId : factionId}`, unitId)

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

/** Key of the datasheet's picture, even if `key` is for a single unit. */
export const sheetKeyOf = (key: string): string => key.split('#', 1)[0]!
