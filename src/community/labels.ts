import { trk } from '@/i18n/tr'
import type { ClubKind, ClubRole, JoinPolicy, PlayerNames, ShareGamesSetting, VenueKind } from './records'

// English texts of the stored values, in the order in which they are offered; shown with `tr`.

export const VENUE_KIND_LABEL: Readonly<Record<VenueKind, string>> = {
  store: trk('Game store'),
  club: trk('Club'),
  home: trk('Home'),
  hall: trk('Hall'),
  virtual: trk('Virtual'),
  other: trk('Other'),
}

export const CLUB_KIND_LABEL: Readonly<Record<ClubKind, string>> = {
  club: trk('Club'),
  store: trk('Store'),
  community: trk('Community'),
}

export const JOIN_POLICY_LABEL: Readonly<Record<JoinPolicy, string>> = {
  open: trk('Anyone with the code joins'),
  approval: trk('Requests need an admin'),
  invite: trk('Invite only'),
}

export const SHARE_GAMES_LABEL: Readonly<Record<ShareGamesSetting, string>> = {
  none: trk('Keep my games to myself'),
  friends: trk('Offer my games to friends'),
  public: trk('Offer my games to everyone'),
}

export const CLUB_ROLE_LABEL: Readonly<Record<ClubRole, string>> = {
  owner: trk('Owner'),
  admin: trk('Admin'),
  member: trk('Member'),
}

/** Whether and how a removed member can come back to the club. */
export const REMOVE_MEMBER_NOTE: Readonly<Record<JoinPolicy, string>> = {
  open: trk('They can join again from the club’s page.'),
  approval: trk('They can ask to join again, and an admin lets them in.'),
  invite: trk('The club is invite only, so they can’t come back on their own.'),
}

/** The name to show for a player. */
export const playerLabel = (
  { displayName, username }: PlayerNames,
  fallback: string = trk('A player'),
): string => displayName || (username ? `@${username}` : fallback)
