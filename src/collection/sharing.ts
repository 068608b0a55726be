import { backend } from '@/backend/client'
import { messageOf } from '@/backend/errors'
import { secretCode } from '@/basics/codes'
import { readLink } from '@/basics/links'
import { trk } from '@/i18n/tr'
import { webService } from '@/platform/webService'
import type { IconName } from '@/ui/icons'

// Manages the link under which others see the collection in its present state.

export type ShareScope = 'owned' | 'wishlist' | 'both'

interface ScopeRow {
  scope: ShareScope
  label: string
  blurb: string
  icon: IconName
}

export const SHARE_SCOPES: readonly ScopeRow[] = [
  {
    scope: 'owned',
    label: trk('What I own'),
    blurb: trk('Models you own, and how many are built and painted.'),
    icon: 'forces',
  },
  {
    scope: 'wishlist',
    label: trk('My wishlist'),
    blurb: trk('Only what you still want. Nothing about what you already have.'),
    icon: 'star',
  },
  {
    scope: 'both',
    label: trk('Both'),
    blurb: trk('What you own with its hobby progress, and what you still want.'),
    icon: 'share',
  },
]

export const showsOwned = (scope: ShareScope): boolean => scope !== 'wishlist'
export const showsWishlist = (scope: ShareScope): boolean => scope !== 'owned'

/** Ids of the chosen shelves; null for all of them. */
export type ShelfChoice = readonly string[] | null

export interface CollectionShare {
  token: string
  scope: ShareScope
  ownedFactions: ShelfChoice
  wishFactions: ShelfChoice
}

/** Adds a shelf to the choice, or removes it. The last one can't be removed: without any, the link would show all. */
export function withShelfToggled(
  chosen: ShelfChoice,
  offered: readonly string[],
  shelf: string,
): ShelfChoice {
  const known = offered.filter((id) => chosen?.includes(id) ?? true)
  const next = known.includes(shelf) ? known.filter((id) => id !== shelf) : [...known, shelf]
  if (!next.length) return chosen
  return next.length === offered.length ? null : next
}

export const sharedCollectionUrl = (token: string): string =>
  `${webService}/builder/#/collection/shared/${token}`

/** The token in a link or a typed text. */
export function parseShareToken(input: unknown): string | undefined {
  const text = typeof input === 'string' ? input.trim() : ''
  const link = readLink(text)
  const token = link?.kind === 'sharedCollection' ? link.parts[0]! : text
  return /^[a-z0-9]{6,16}$/i.test(token) ? token.toUpperCase() : undefined
}

// ---- The service ----

const TOKEN_LENGTH = 10
const COLUMNS = 'token, scope, owned_factions, wish_factions'

interface ShareRow {
  token: string
  scope: ShareScope
  owned_factions: string[] | null
  wish_factions: string[] | null
}

const shareOf = (row: ShareRow): CollectionShare => ({
  token: row.token,
  scope: row.scope,
  ownedFactions: row.owned_factions,
  wishFactions: row.wish_factions,
})

/** The user's live link; null if there is none, undefined if the request fails. */
export async function getMyShare(userId: string): Promise<CollectionShare | null | undefined> {
  try {
    const { data, error } = await backend
      .from('collection_shares')
      .select(COLUMNS)
      .eq('user_id', userId)
      .is('revoked_at', null)
      .maybeSingle()
    if (error) throw error
    return data && shareOf(data as ShareRow)
  } catch (error) {
    console.warn('reading the shared link failed', messageOf(error))
    return undefined
  }
}

/** Changes the live link. Throws if the service refuses. */
async function changeShare(
  userId: string,
  fields: Partial<ShareRow> | { revoked_at: string },
): Promise<void> {
  const { error } = await backend
    .from('collection_shares')
    .update(fields)
    .eq('user_id', userId)
    .is('revoked_at', null)
  if (error) throw error
}

export const setShareScope = (userId: string, scope: ShareScope): Promise<void> =>
  changeShare(userId, { scope })

export const setShareShelves = (
  userId: string,
  which: 'owned' | 'wish',
  shelves: ShelfChoice,
): Promise<void> =>
  changeShare(userId, { [`${which}_factions`]: shelves?.length ? [...new Set(shelves)].sort() : null })

export const revokeShare = (userId: string): Promise<void> =>
  changeShare(userId, { revoked_at: new Date().toISOString() })

/** Makes a new link, which ends the old one. */
export async function createShare(userId: string, scope: ShareScope): Promise<CollectionShare> {
  await revokeShare(userId)
  const { data, error } = await backend
    .from('collection_shares')
    .insert({ token: secretCode(TOKEN_LENGTH), user_id: userId, scope })
    .select(COLUMNS)
    .single()
  if (error) throw error
  return shareOf(data as ShareRow)
}
