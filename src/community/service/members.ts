/*
 * Manages who belongs to a club: its members and their roles, and the invitations that lead to a
 * membership. Lists are read straight from the tables, and the players' names are then merged in
 * from one lookup for the whole list. Joining, answering, inviting and changing roles go through
 * backend procedures. Leaving a club and taking an invitation back delete a row instead, and count
 * as failed if no row was deleted.
 */
import { backend } from '@/backend/client'
import { tr } from '@/i18n/tr'
import { isValidHandle, normalizeCode, normalizeHandle } from '../handles'
import type { ClubInvite, ClubMember, ClubRole, MyClubInvite } from '../records'
import { type CommunityResult, dataOrThrow, recordsOf, requireChangedRow, resultOrError } from './answers'
import { clubsById } from './clubs'
import { callProcedure, callProcedureForRow, nameForSorting, nameOf, playerNames } from './lookups'

// ---- Members ----

const RANK: Readonly<Record<ClubRole, number>> = { owner: 0, admin: 1, member: 2 }

/**
 * The club's members, sorted by role, then by name. Includes players who are waiting to join, if the reader may see
 * them.
 */
export const listClubMembers = (clubId: string) =>
  resultOrError(async () => {
    const query = backend.from('club_members').select('*').eq('club_id', clubId).order('joined_at')
    const members = recordsOf<ClubMember>(await dataOrThrow(query))
    const names = await playerNames(members.map(({ userId }) => userId))
    // Names have to be merged in before sorting, because they break ties. An owner (0) minus an
    // admin (1) is -1, so the owner comes first; two admins give 0, which is falsy and lets the
    // name decide.
    return members
      .map((member) => ({ ...member, ...names.get(member.userId) }))
      .sort((a, b) => RANK[a.role] - RANK[b.role] || nameForSorting(a).localeCompare(nameForSorting(b)))
  })

/** Joins a club. The new member is "pending" if an admin has to let them in. */
export const joinClub = (code: string) =>
  callProcedureForRow<ClubMember>('join_club', { p_code: normalizeCode(code) })

export const answerClubMember = (clubId: string, userId: string, accept: boolean) =>
  callProcedure('answer_club_member', { p_club: clubId, p_user: userId, p_accept: accept })

/**
 * The type leaves out 'owner': a club is handed over by a call of its own, not by setting a role.
 */
export const setClubRole = (clubId: string, userId: string, role: 'admin' | 'member') =>
  callProcedure('set_club_role', { p_club: clubId, p_user: userId, p_role: role })

/** Ends a membership, whether the player leaves or is removed. */
export const leaveClub = (clubId: string, userId: string) =>
  resultOrError(() =>
    requireChangedRow(
      backend.from('club_members').delete().match({ club_id: clubId, user_id: userId }).select('user_id'),
    ),
  )

// ---- Invitations ----

const COLUMNS = 'club_id, user_id, invited_by, status, created_at, answered_at'

const invitesWhere = async (filter: Record<string, string>) =>
  recordsOf<ClubInvite>(
    await dataOrThrow(
      backend.from('club_invites').select(COLUMNS).match(filter).order('created_at', { ascending: false }),
    ),
  )

/** The club's invitations, latest first, including those that were answered. */
export const listClubInvites = (clubId: string) =>
  resultOrError(async () => {
    const invites = await invitesWhere({ club_id: clubId })
    // Invited and inviting players share one lookup. A missing `invitedBy` does no harm, as
    // `playerNames` skips empty ids and removes duplicates.
    const names = await playerNames(invites.flatMap(({ userId, invitedBy }) => [userId, invitedBy]))
    return invites.map((invite): ClubInvite => {
      const invitedByName = nameOf(names.get(invite.invitedBy ?? ''))
      return { ...invite, ...names.get(invite.userId), ...(invitedByName && { invitedByName }) }
    })
  })

/** The invitations that wait for the player's answer, latest first. */
export const listMyClubInvites = (userId: string) =>
  resultOrError(async () => {
    const invites = await invitesWhere({ user_id: userId, status: 'open' })
    const [clubs, names] = await Promise.all([
      clubsById(invites.map(({ clubId }) => clubId)),
      playerNames(invites.map(({ invitedBy }) => invitedBy)),
    ])
    return invites.flatMap(({ clubId, invitedBy, createdAt }): MyClubInvite[] => {
      const club = clubs.get(clubId)
      const invitedByName = nameOf(names.get(invitedBy ?? ''))
      // An invitation whose club wasn't found is dropped, since there would be nothing to show. A
      // missing name of the inviter only leaves out that field.
      return club ? [{ club, createdAt, ...(invitedByName && { invitedByName }) }] : []
    })
  })

/** Whom to invite: a typed handle, or a known player. */
export type InviteTarget = { handle: string; userId?: undefined } | { userId: string; handle?: string }

export async function inviteToClub(
  clubId: string,
  { userId, handle: typed }: InviteTarget,
): Promise<CommunityResult<ClubInvite>> {
  const handle = normalizeHandle(typed ?? '')
  if (!userId && !isValidHandle(handle))
    return { data: null, error: tr('A handle is 3 to 24 letters, digits or underscores.') }
  // A known player's id wins over a handle: with both given, `p_handle` is null and the handle
  // serves only as context for a refusal. That is also why the handle is checked only when there
  // is no id.
  const target = { p_handle: userId ? null : handle, p_user: userId ?? null }
  return callProcedureForRow<ClubInvite>('invite_to_club', { p_club: clubId, ...target }, { handle })
}

/**
 * Matching on the status 'open' keeps answered invitations from being deleted. For those no row
 * comes back from the `select`, and `requireChangedRow` reports the message given here.
 */
export const takeBackClubInvite = (clubId: string, userId: string) =>
  resultOrError(() =>
    requireChangedRow(
      backend
        .from('club_invites')
        .delete()
        .match({ club_id: clubId, user_id: userId, status: 'open' })
        .select('user_id'),
      tr('That invite was already answered or taken back.'),
    ),
  )

export const answerClubInvite = (clubId: string, accept: boolean) =>
  callProcedure('answer_club_invite', { p_club: clubId, p_accept: accept })
