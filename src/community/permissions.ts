import type { Club, ClubInvite, ClubMember, Venue } from './records'

// Who may do what with a club and its venues. The service enforces it; these functions only decide which controls to
// show.

export const CLUB_ADMIN_CAP = 5
export const CLUB_INVITE_CAP = 100
export const CLUB_INVITE_COOLDOWN_DAYS = 30
export const CHANGE_REQUEST_MIN = 3
export const CHANGE_REQUEST_MAX = 500

const COOLDOWN_MS = CLUB_INVITE_COOLDOWN_DAYS * 86_400_000

/** Whether a member runs the club, as its owner or as an admin. */
export const runsClub = ({ role, status }: Pick<ClubMember, 'role' | 'status'>): boolean =>
  status === 'active' && role !== 'member'

/** How many people run the club. */
export const runningCount = (members: readonly ClubMember[]): number => members.filter(runsClub).length

export const atAdminCap = (running: number): boolean => running >= CLUB_ADMIN_CAP

export type MemberAction = 'makeAdmin' | 'makeMember' | 'handOver' | 'stepDown' | 'remove'

/** What the user (`me`) may do with a member, in the order shown. */
export function memberActions(
  me: ClubMember | undefined,
  target: ClubMember,
  running: number,
  supportsClubAdmins: boolean,
): MemberAction[] {
  if (me?.status !== 'active' || target.status !== 'active' || target.role === 'owner') return []
  const full = atAdminCap(running)
  if (me.role === 'owner') {
    if (target.role === 'admin')
      return supportsClubAdmins ? ['makeMember', 'handOver', 'remove'] : ['makeMember', 'remove']
    if (!supportsClubAdmins) return ['makeAdmin', 'remove']
    return full ? ['remove'] : ['makeAdmin', 'handOver', 'remove']
  }
  if (me.role !== 'admin') return []
  if (target.userId === me.userId) return supportsClubAdmins ? ['stepDown'] : []
  if (target.role === 'admin') return []
  return supportsClubAdmins && !full ? ['makeAdmin', 'remove'] : ['remove']
}

// ---- Invitations ----

/** Whether an invitation rules out another one: it is still open, or was answered only recently. */
export function inviteHolds({ status, answeredAt }: ClubInvite, now = new Date()): boolean {
  return status === 'open' || Date.parse(answeredAt ?? '') > now.getTime() - COOLDOWN_MS
}

export function invitablePlayers<T extends { userId: string }>(
  candidates: readonly T[],
  myId: string | undefined,
  members: readonly ClubMember[],
  invites: readonly ClubInvite[],
  now = new Date(),
): T[] {
  const held = invites.filter((invite) => inviteHolds(invite, now))
  const out = new Set([myId, ...[...members, ...held].map(({ userId }) => userId)])
  return candidates.filter(({ userId }) => !out.has(userId))
}

// ---- Venues ----

type MyId = string | null | undefined
type ClubIds = readonly Club['id'][]

const runsClaimingClub = ({ claimedByClub }: Venue, clubsIRun: ClubIds) =>
  claimedByClub !== undefined && clubsIRun.includes(claimedByClub)

export const mayEditVenue = (venue: Venue | null | undefined, myId: MyId, clubsIRun: ClubIds): boolean =>
  !!venue && !!myId && (venue.createdBy === myId || runsClaimingClub(venue, clubsIRun))

export function mayDeleteVenue(
  venue: Venue | null | undefined,
  myId: MyId,
  listedBy: ClubIds,
  clubsIRun: ClubIds,
): boolean {
  if (!venue || !myId) return false
  if (!venue.claimedByClub) return venue.createdBy === myId && listedBy.length === 0
  return runsClaimingClub(venue, clubsIRun) && listedBy.every((id) => id === venue.claimedByClub)
}

export const mayReleaseVenue = (venue: Venue | null | undefined, myId: MyId, clubsIRun: ClubIds): boolean =>
  !!venue?.claimedByClub && mayEditVenue(venue, myId, clubsIRun)

/** `runners`: user ids of the owner and the admins of the club that would claim the venue. */
export const mayClaimVenue = (venue: Venue, myId: MyId, runners: readonly string[]): boolean =>
  !!myId &&
  venue.visibility === 'public' &&
  !venue.claimedByClub &&
  (!venue.createdBy || venue.createdBy === myId || runners.includes(venue.createdBy))
