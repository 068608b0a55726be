/*
 * Lists, sends, answers and withdraws suggestions about one club or one venue. Listing reads the
 * table and then looks up the authors' names in a second step, while every change goes through a
 * database procedure. Listing, sending and answering share no state here, so they can be called in
 * any order.
 */
import { backend } from '@/backend/client'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { CHANGE_REQUEST_MAX, CHANGE_REQUEST_MIN } from '../permissions'
import type { ChangeRequest } from '../records'
import { type CommunityResult, dataOrThrow, recordsOf, resultOrError } from './answers'
import { callProcedure, callProcedureForRow, playerNames } from './lookups'

// Changes that players suggest to whoever runs a club's or a venue's page.

export type SuggestionTarget =
  { clubId: string; venueId?: undefined } | { venueId: string; clubId?: undefined }

const COLUMNS = 'id, club_id, venue_id, author_id, message, status, created_at'

/** The open suggestions, oldest first. */
export const listChangeRequests = ({ clubId, venueId }: SuggestionTarget) =>
  resultOrError(async () => {
    // The type allows just one of the two ids, so a missing club id means that the venue is the
    // filter.
    const page = clubId ? { club_id: clubId } : { venue_id: venueId }
    const query = backend
      .from('change_requests')
      .select(COLUMNS)
      .match({ status: 'open', ...page })
    const requests = recordsOf<ChangeRequest>(await dataOrThrow(query.order('created_at')))
    const names = await playerNames(requests.map(({ authorId }) => authorId))
    return requests.map((request): ChangeRequest => {
      // An author without an entry in `names` still keeps the suggestion in the list; the spreads
      // below then add no name fields at all, rather than undefined ones.
      const { displayName, username } = names.get(request.authorId) ?? {}
      return {
        ...request,
        ...(displayName && { authorName: displayName }),
        ...(username && { authorHandle: username }),
      }
    })
  })

/** Sends a suggestion, or changes the player's earlier one if it is still open. */
export async function requestChange(
  { clubId, venueId }: SuggestionTarget,
  typed: string,
): Promise<CommunityResult<ChangeRequest>> {
  // Trimmed again because the cut can fall right after a space, and the minimum below must count
  // the text that is really sent.
  const message = cutText(typed.trim(), CHANGE_REQUEST_MAX).trim()
  if (message.length < CHANGE_REQUEST_MIN)
    return { data: null, error: tr('Say what should change, in a few words.') }
  return callProcedureForRow('request_change', {
    p_club: clubId ?? null,
    p_venue: venueId ?? null,
    p_message: message,
  })
}

export const answerChangeRequest = (id: string, status: 'done' | 'dismissed') =>
  callProcedure('answer_change_request', { p_id: id, p_status: status })

export const withdrawChangeRequest = (id: string) => callProcedure('withdraw_change_request', { p_id: id })
