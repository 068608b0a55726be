import type { Profile } from '@/account/profile'
import { isBackendMissing } from '@/backend/errors'
import type { ClubMember } from '@/community/records'
import type { CommunityResult } from '@/community/service/answers'
import { tr } from '@/i18n/tr'

/** Shows what went wrong in a tab; undefined is ignored. `retry` repeats the request. */
export type TellProblem = (error: string | undefined, retry?: () => void) => void

export const backendMissingText = (): string =>
  tr('The community backend isn’t initialized yet. Check back shortly.')

/** The text to show for an error, in plain words if the service doesn't support the request. */
export const communityErrorText = (error: string): string =>
  isBackendMissing(error) ? backendMissingText() : error

export const notLocatedText = (): string =>
  tr('Couldn’t determine your location. Search by city, or pick a venue as your centre.')

/** Asks players without a username to pick one, since admins invite by username. */
export const inviteOnlyText = (profile: Profile | null): string =>
  profile && !profile.username
    ? tr(
        'This club adds its members itself. Pick a username on your account page, then ask an admin to invite you.',
      )
    : tr('This club adds its members itself. Ask an admin to add you.')

/** Tells the player whether they have joined the club or have to wait for an admin. */
export function clubJoinResultText({ data, error }: CommunityResult<ClubMember>): string {
  if (error !== null) return error
  return data.status === 'active'
    ? tr('You are in.')
    : tr('Request sent. An admin of the club will let you in.')
}
