// Records of the community's service. A field is missing if its column is null.

export type ClubKind = 'club' | 'store' | 'community'
export type JoinPolicy = 'open' | 'approval' | 'invite'
export type ClubRole = 'owner' | 'admin' | 'member'
export type VenueKind = 'store' | 'club' | 'home' | 'hall' | 'virtual' | 'other'
export type Audience = 'public' | 'friends' | 'club'
export type ShareGamesSetting = 'none' | 'friends' | 'public'

export interface Club {
  id: string
  handle: string
  name: string
  kind: ClubKind
  description?: string
  website?: string
  discord?: string
  factionId?: string
  homeVenueId?: string
  joinPolicy: JoinPolicy
  joinCode?: string
  createdBy?: string
  handleChangedAt?: string
  createdAt: string
  /** The former handle under which the club was found. */
  movedFrom?: string
}

export interface Venue {
  id: string
  name: string
  kind: VenueKind
  address?: string
  city?: string
  country?: string
  lat?: number
  lng?: number
  website?: string
  visibility: 'public' | 'private'
  createdBy?: string
  /** The club that has claimed the venue, so that its admins can edit it. */
  claimedByClub?: string
  createdAt: string
}

/** A player's names. A name is missing if there is none, or if the reader may not see it. */
export interface PlayerNames {
  username?: string
  displayName?: string
}

export interface PlayerHit extends PlayerNames {
  id: string
  username: string
}

export interface ClubMember extends PlayerNames {
  clubId: string
  userId: string
  role: ClubRole
  status: 'active' | 'pending'
  joinedAt: string
}

export interface ClubInvite extends PlayerNames {
  clubId: string
  userId: string
  invitedBy?: string
  invitedByName?: string
  status: 'open' | 'declined'
  createdAt: string
  answeredAt?: string
}

/** An army list that a club keeps for everybody to open. It doesn't follow later changes to the original. */
export interface ClubRoster {
  id: string
  clubId: string
  addedBy: string
  addedByName?: string
  name: string
  factionId: string
  points: number
  /** Comes from another player's phone, so the game's own code has to read and check it. */
  list: unknown
  note?: string
  createdAt: string
}

/** A suggested change to the page of a club or a venue. */
export interface ChangeRequest {
  id: string
  clubId?: string
  venueId?: string
  authorId: string
  authorName?: string
  authorHandle?: string
  message: string
  status: 'open' | 'done' | 'dismissed'
  createdAt: string
}

export interface HostedEvent {
  id: string
  code: string
  name: string
  kind: string
  status: string
  startsOn?: string
  venueId?: string
  clubId?: string
}

export interface FriendEvent {
  eventId: string
  code: string
  name: string
  kind: string
  status: string
  startsOn?: string
  clubName?: string
  dropped: boolean
  iPlay: boolean
}

export interface Friendship {
  id: string
  requester: string
  addressee: string
  status: 'pending' | 'accepted'
  createdAt: string
  answeredAt?: string
}

export interface FriendEntry extends PlayerNames {
  friendshipId: string
  userId: string
  since: string
}

export interface FriendsOverview {
  friends: FriendEntry[]
  /** Friend requests, each with the names of the other player. */
  incoming: (Friendship & PlayerNames)[]
  outgoing: (Friendship & PlayerNames)[]
}

/** A venue or a club that a player has chosen as a home base. */
export interface HomeBase {
  venueId?: string
  venueName?: string
  clubId?: string
  clubName?: string
}

export interface ProfileExtras {
  bio?: string
  homeCity?: string
  shareGames: ShareGamesSetting
  discoverable: boolean
  factionId?: string
}

export interface CommunitySettings {
  friendsSeeEvents: boolean
  shareEachGame: boolean
}

export interface PublicProfile extends PlayerNames {
  id: string
  bio?: string
  homeCity?: string
  factionId?: string
  friends: number
  clubs: { id: string; handle: string; name: string; role: ClubRole }[]
  homes: HomeBase[]
}

export interface MyClub {
  club: Club
  role: ClubRole
  status: ClubMember['status']
}

export interface MyClubInvite {
  club: Club
  invitedByName?: string
  createdAt: string
}

export interface FeedItem {
  id: string
  authorId: string
  authorHandle?: string
  authorName?: string
  /** "game" for a shared game, whose payload `readGamePayload` reads. */
  kind: string
  visibility: Audience
  clubId?: string
  clubName?: string
  venueId?: string
  venueName?: string
  venueLat?: number
  venueLng?: number
  eventId?: string
  eventName?: string
  payload: Record<string, unknown>
  createdAt: string
}

/** The feed item with which the user has shared a game, and who can see it. */
export interface MyShare {
  id: string
  visibility: Audience
  clubId?: string
}

export interface NearbyPlace {
  kind: string
  id: string
  name: string
  /** City or location of a venue or event; "@" and the handle of a club. */
  sub?: string
  km: number
}
