import { backend } from '@/backend/client'
import { cutText } from '@/i18n/cutText'
import type { CommunitySettings, HomeBase, ProfileExtras, Venue } from '../records'
import {
  changedRow,
  dataOrThrow,
  isDuplicateKeyError,
  recordOf,
  recordsOf,
  resultOrError,
  retried,
} from './answers'
import { textOrNull } from './venues'

// The player's profile, what others may see of it, and their home bases.

export const BIO_MAX = 280

/** The user's own row in a table; null if there is none yet. */
const ownRow = (table: string, columns: string, key: string, userId: string) =>
  dataOrThrow<object | null>(backend.from(table).select(columns).eq(key, userId).maybeSingle())

const EXTRAS = 'bio, home_city, share_games, discoverable, faction_id'

export const getMyProfileExtras = (userId: string) =>
  resultOrError(async (): Promise<ProfileExtras> => {
    const row = await ownRow('my_profile', EXTRAS, 'id', userId)
    return { shareGames: 'none', discoverable: true, ...(row && recordOf<ProfileExtras>(row)) }
  })

export type ProfilePatch = { [Field in keyof ProfileExtras]?: ProfileExtras[Field] | null }

function profileColumns(patch: ProfilePatch): Record<string, unknown> {
  const columns: Record<string, unknown> = {}
  if ('bio' in patch) columns.bio = textOrNull(cutText(patch.bio?.trim() ?? '', BIO_MAX))
  if ('homeCity' in patch) columns.home_city = textOrNull(patch.homeCity)
  if (patch.shareGames) columns.share_games = patch.shareGames
  if (typeof patch.discoverable === 'boolean') columns.discoverable = patch.discoverable
  if ('factionId' in patch) columns.faction_id = patch.factionId || null
  return columns
}

/** Updates the profile's extras and returns all of them. Creates the row if the account has none. */
export const updateMyProfileExtras = (userId: string, patch: ProfilePatch) =>
  resultOrError(() => {
    const row = { id: userId, ...profileColumns(patch) }
    return changedRow<ProfileExtras>(
      retried(() => backend.from('my_profile').upsert(row, { onConflict: 'id' }).select(EXTRAS).single()),
    )
  })

// ---- Settings ----

const SETTINGS = 'friends_see_events, share_each_game'

export const getCommunitySettings = (userId: string) =>
  resultOrError(async (): Promise<CommunitySettings> => {
    const row = await ownRow('community_settings', SETTINGS, 'user_id', userId)
    const { friendsSeeEvents, shareEachGame } = recordOf<Partial<CommunitySettings>>(row ?? {})
    return { friendsSeeEvents: friendsSeeEvents === true, shareEachGame: shareEachGame === true }
  })

export const updateCommunitySettings = (userId: string, settings: Partial<CommunitySettings>) =>
  resultOrError(() => {
    const row = {
      user_id: userId,
      friends_see_events: settings.friendsSeeEvents,
      share_each_game: settings.shareEachGame,
    }
    return changedRow<CommunitySettings>(
      retried(() =>
        backend.from('community_settings').upsert(row, { onConflict: 'user_id' }).select(SETTINGS).single(),
      ),
    )
  })

/**
 * Whether the player shares every game automatically; undefined if that can't be read. Call it before each share:
 * another device may have changed the setting.
 */
export const shareEachGameOn = async (userId: string): Promise<boolean | undefined> =>
  (await getCommunitySettings(userId)).data?.shareEachGame

// ---- Venues and clubs that the player has chosen as home bases ----

export type HomeBaseRef = Pick<HomeBase, 'venueId' | 'clubId'>

async function namesIn(table: 'venues' | 'clubs', ids: (string | undefined)[]): Promise<Map<string, string>> {
  const known = ids.filter((id) => id !== undefined)
  if (!known.length) return new Map()
  const { data } = await backend.from(table).select('id, name').in('id', known)
  return new Map((data ?? []).map(({ id, name }) => [id, name]))
}

export const listHomes = (userId: string) =>
  resultOrError(async () => {
    const query = backend.from('profile_homes').select('venue_id, club_id, position').eq('user_id', userId)
    const homes = recordsOf<HomeBaseRef>(await dataOrThrow(query.order('position')))
    const [venues, clubs] = await Promise.all([
      namesIn(
        'venues',
        homes.map(({ venueId }) => venueId),
      ),
      namesIn(
        'clubs',
        homes.map(({ clubId }) => clubId),
      ),
    ])
    return homes.map(({ venueId, clubId }): HomeBase => {
      if (venueId) return { venueId, venueName: venues.get(venueId) }
      return { clubId, clubName: clubs.get(clubId ?? '') }
    })
  })

export const addHome = (userId: string, { venueId, clubId }: HomeBaseRef, position = 0) =>
  resultOrError(async () => {
    const row = { user_id: userId, venue_id: venueId || null, club_id: clubId || null, position }
    const { error } = await backend.from('profile_homes').insert(row)
    if (error && !isDuplicateKeyError(error)) throw error
    return true as const
  })

/** Removes a home base. Succeeds even if it is already gone. */
export const removeHome = (userId: string, { venueId, clubId }: HomeBaseRef) =>
  resultOrError(async () => {
    const target = venueId ? { venue_id: venueId } : { club_id: clubId ?? '' }
    await dataOrThrow(
      backend
        .from('profile_homes')
        .delete()
        .match({ user_id: userId, ...target }),
    )
    return true as const
  })

/** The venues that the player has chosen as home bases, in the player's order. Leaves out clubs. */
export const listHomeVenues = (userId: string) =>
  resultOrError(async () => {
    const query = backend.from('profile_homes').select('venue_id').eq('user_id', userId)
    const homes = await dataOrThrow<{ venue_id: string }[]>(
      query.not('venue_id', 'is', null).order('position'),
    )
    const ids = homes.map((home) => home.venue_id)
    if (!ids.length) return []
    const venues = recordsOf<Venue>(await dataOrThrow(backend.from('venues').select('*').in('id', ids)))
    return ids.flatMap((id) => venues.find((venue) => venue.id === id) ?? [])
  })
