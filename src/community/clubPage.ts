import { isBackendMissing } from '@/backend/errors'
import { runsClub } from './permissions'
import type { ChangeRequest, Club, ClubInvite, ClubMember, ClubRoster, HostedEvent, Venue } from './records'
import type { CommunityResult, LookupResult } from './service/answers'
import { listClubRosters } from './service/clubRosters'
import { getClubByHandle, getClubById, listMyClubs, transferClubOwnership } from './service/clubs'
import { listClubEvents, listVenueEvents } from './service/hostedEvents'
import { clubAdminsAvailable, clubInvitesAvailable } from './service/lookups'
import { listClubInvites, listClubMembers, setClubRole } from './service/members'
import { listHomes } from './service/profiles'
import { listChangeRequests } from './service/suggestions'
import { getVenue, listClubsAtVenue, listClubVenues } from './service/venues'

// Loads everything that the pages of clubs and venues show.

interface HostPage {
  events: HostedEvent[]
  /** Changes that players suggest. */
  requests: ChangeRequest[]
  /** Whether the club or venue is one of the reader's home bases. */
  isHome: boolean
  /** Whether the service supports former handles, suggested changes and handing a club over. */
  administers: boolean
  /** Error text if a part of the page could not be loaded; that part keeps its earlier data. */
  incomplete?: string
}

export interface ClubPage extends HostPage {
  club: Club
  members: ClubMember[]
  venues: Venue[]
  armies: ClubRoster[]
  invites: ClubInvite[]
  invitesPlayers: boolean
}

export interface VenuePage extends HostPage {
  venue: Venue
  clubs: Club[]
  /** The club that keeps the venue, and whose admins edit it. */
  keeper?: Club
  /** Ids of the clubs that the signed-in user runs. */
  clubsIRun: string[]
}

const none = <T>(data: T): Promise<CommunityResult<T>> => Promise.resolve({ data, error: null })

/** Loads the parts of a page. A part that fails stays as it was; one that the service doesn't support stays empty. */
function partReader() {
  let incomplete: string | undefined
  return {
    async read<T>(part: Promise<CommunityResult<T>>, before: T): Promise<T> {
      const { data, error } = await part
      if (error === null) return data
      if (!isBackendMissing(error)) incomplete = error
      return before
    },
    told: () => (incomplete === undefined ? {} : { incomplete }),
  }
}

export async function readClubPage(
  handle: string,
  userId: string | undefined,
  last: ClubPage | null | undefined,
): Promise<LookupResult<ClubPage>> {
  const found = await getClubByHandle(handle)
  if (found.error !== null) return found
  const club = found.data
  const before = last?.club.id === club.id ? last : undefined
  const [administers, invitesPlayers] = await Promise.all([
    clubAdminsAvailable(),
    userId ? clubInvitesAvailable() : false,
  ])
  const { read, told } = partReader()
  const [members, venues, armies, events, requests, invites, homes] = await Promise.all([
    listClubMembers(club.id),
    read(listClubVenues(club.id), before?.venues ?? []),
    read(listClubRosters(club.id), before?.armies ?? []),
    read(listClubEvents(club.id), before?.events ?? []),
    read(administers && userId ? listChangeRequests({ clubId: club.id }) : none([]), before?.requests ?? []),
    read(invitesPlayers ? listClubInvites(club.id) : none([]), before?.invites ?? []),
    read(userId ? listHomes(userId) : none([]), before?.isHome ? [{ clubId: club.id }] : []),
  ])
  // If the members can't be loaded, the whole page fails, since what the reader may see depends on them.
  if (members.error !== null) return members
  const isHome = homes.some(({ clubId }) => clubId === club.id)
  const parts = { venues, armies, events, requests, invites, isHome, administers, invitesPlayers }
  return { data: { club, members: members.data, ...parts, ...told() }, error: null }
}

async function clubsRunBy(userId: string): Promise<CommunityResult<string[]>> {
  const mine = await listMyClubs(userId)
  if (mine.error !== null) return mine
  return { data: mine.data.filter(runsClub).map(({ club }) => club.id), error: null }
}

export async function readVenuePage(
  id: string,
  userId: string | undefined,
  last: VenuePage | null | undefined,
): Promise<LookupResult<VenuePage>> {
  const found = await getVenue(id)
  if (found.error !== null) return found
  const venue = found.data
  const keeperId = venue.claimedByClub
  const administers = await clubAdminsAvailable()
  const { read, told } = partReader()
  const [clubs, events, requests, keeper, homes, clubsIRun] = await Promise.all([
    read(listClubsAtVenue(id), last?.clubs ?? []),
    read(listVenueEvents(id), last?.events ?? []),
    read(administers && userId ? listChangeRequests({ venueId: id }) : none([]), last?.requests ?? []),
    keeperId ? getClubById(keeperId).then(({ data }) => data ?? undefined) : undefined,
    read(userId ? listHomes(userId) : none([]), last?.isHome ? [{ venueId: id }] : []),
    read(userId ? clubsRunBy(userId) : none([]), last?.clubsIRun ?? []),
  ])
  const isHome = homes.some(({ venueId }) => venueId === id)
  const parts = { clubs, events, requests, keeper, isHome, administers, clubsIRun }
  return { data: { venue, ...parts, ...told() }, error: null }
}

// ---- Membership and ownership of a club ----

export interface ClubMembership {
  /** The reader's membership, even if they are still waiting to be let in. */
  me?: ClubMember
  /** The signed-in user's open invitation to the club. */
  invite?: ClubInvite
  belongs: boolean
  runs: boolean
  owns: boolean
}

export function clubMembershipOf({ members, invites }: ClubPage, userId: string | undefined): ClubMembership {
  const me = userId ? members.find((member) => member.userId === userId) : undefined
  const invite = me ? undefined : invites.find((each) => each.userId === userId && each.status === 'open')
  const belongs = me?.status === 'active'
  return { me, invite, belongs, runs: !!me && runsClub(me), owns: belongs && me.role === 'owner' }
}

/** Hands the club over to a member. The service accepts only admins, so a plain member is made an admin first. */
export async function makeOwner(
  clubId: string,
  { userId, role }: Pick<ClubMember, 'userId' | 'role'>,
): Promise<CommunityResult<true>> {
  const made = role === 'admin' ? undefined : await setClubRole(clubId, userId, 'admin')
  return made && made.error !== null ? made : transferClubOwnership(clubId, userId)
}
